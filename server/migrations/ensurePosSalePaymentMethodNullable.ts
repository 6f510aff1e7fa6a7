import { db } from '../lib/database.ts';
import { rebuildTable } from '../lib/schema/rebuildTable.ts';

/** Makes the payment method of sales nullable, as sales on credit need it. Older SQLite files require a value. */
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
