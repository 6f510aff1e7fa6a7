import { migratePayments } from '../../server/migrations/migratePayments.ts';
import { Upgrade } from '../../server/model/upgrade.ts';

/** What the first start of this version does with the payments of an earlier one. */
export async function upgradePayments(): Promise<void> {
  await Upgrade.destroy({ name: 'payments of sales' });
  await migratePayments();
}
