import { migratePayments } from '../../server/migrations/migratePayments.ts';
import { Upgrade } from '../../server/model/upgrade.ts';

/** Runs the migration of payments again, as at the first start after an update. */
export async function upgradePayments(): Promise<void> {
  await Upgrade.destroy({ name: 'payments of sales' });
  await migratePayments();
}
