import { db } from '../lib/database.ts';
import { rebuildTable } from '../lib/schema/rebuildTable.ts';

/** Lets sales have no payment method, as those on credit. Older SQLite files require one. */
export async function ensurePosSalePaymentMethodNullable(): Promise<void> {
  if (db.dialect !== 'sqlite') return;
  const [column] = await db.select<{ isRequired: number }>(
    `SELECT "notnull" AS isRequired FROM pragma_table_info('pos_sales') WHERE name = 'payment_method_id'`,
  );
  if (!column?.isRequired) return;
  await rebuildTable('pos_sales', definition =>
    definition.replace(/(\bpayment_method_id\b[^,]*?)\s+NOT\s+NULL/i, '$1'),
  );
}
