import { db } from '../lib/database.ts';
import { formatTimestamp } from '../lib/model/values.ts';
import { formatBusinessDateTime } from '../utils/businessTime.ts';

/**
 * Restores deleted records that sales, quotations and movements still refer to. Earlier versions removed their rows, so
 * the restored name consists of the key.
 */
export async function recreateDeletedRecords(added: ReadonlySet<string>): Promise<void> {
  if (added.has('clients.deleted_at')) await restore('clients', 'client_id', 'Cliente #');
  if (added.has('locations.deleted_at')) await restore('locations', 'location_id', 'Ubicación #');
  // Some versions that already had `products.deleted_at` still removed rows of products.
  if (added.has('roles.stands_for')) await restore('products', 'product_id', 'Producto #');
}

/** Tables that refer to deleted records, each joined with the table that has their company. */
const REFERRING_TABLES = {
  products: [
    'pos_sale_items AS named INNER JOIN pos_sales AS owner ON owner.sale_id = named.sale_id',
    'quotation_items AS named INNER JOIN quotations AS owner ON owner.quotation_id = named.quotation_id',
    'stock_movements AS named INNER JOIN locations AS owner ON owner.location_id = named.location_id',
  ],
  clients: ['pos_sales AS owner', 'quotations AS owner'],
  locations: ['stock_movements AS named INNER JOIN products AS owner ON owner.product_id = named.product_id'],
};

async function restore(table: keyof typeof REFERRING_TABLES, key: string, name: string) {
  const values = { name, now: formatBusinessDateTime(), instant: formatTimestamp(db.dialect) };
  for (const naming of REFERRING_TABLES[table]) {
    await db.run(
      `INSERT INTO ${table} (${key}, company_id, name, deleted_at, created_at, updated_at)
       SELECT ${key}, MIN(owner.company_id), CONCAT(:name, ${key}), :now, :instant, :instant
       FROM ${naming} WHERE ${key} IS NOT NULL AND ${key} NOT IN (SELECT ${key} FROM ${table}) GROUP BY ${key}`,
      values,
    );
  }
}
