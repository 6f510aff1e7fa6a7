import { db } from '../../lib/database.ts';
import { stamp } from '../../lib/model/values.ts';
import { formatBusinessDateTime } from '../../utils/businessTime.ts';
import { FIRST_ROLES } from '../access/firstRoles.ts';
import { assignFirstSessions } from './assignFirstSessions.ts';

/** Migration: fills the columns that this start has added, as far as older rows tell their values. */
export async function migrateRecords(added: ReadonlySet<string>): Promise<void> {
  if (added.has('logs.company_id')) await fillCompany('logs', 'user_id');
  if (added.has('files.company_id')) await fillCompany('files', 'uploaded_by');
  if (added.has('roles.company_id')) await fillMakers();
  if (added.has('pos_register_sessions.location_id')) await fillSessionPlaces();
  if (added.has('products.deleted_at')) await emptyDeletedCategories();
  if (added.has('clients.deleted_at')) await restoreDeleted('clients', 'client_id', 'Cliente #');
  if (added.has('locations.deleted_at')) await restoreDeleted('locations', 'location_id', 'Ubicación #');
  if (added.has('users.deleted_at')) await leaveDeletedLocations();
  // Some versions without that column have also lost products, or kept the gaps that others had left.
  if (added.has('roles.stands_for')) await restoreDeleted('products', 'product_id', 'Producto #');
  if (added.has('companies.dian_told')) await doubtUntoldStates();
  await assignFirstSessions();
}

/** Rows that are older than their company column belong to the company of their user. */
async function fillCompany(table: 'logs' | 'files', userColumn: string) {
  await db.run(
    `UPDATE ${table} SET company_id = (SELECT company_id FROM users WHERE users.user_id = ${table}.${userColumn})`,
  );
}

/** Registers were opened where they sold first, or else where their terminal stands, or has sold last before it went. */
async function fillSessionPlaces() {
  const soldBy = (sales: string) => `(SELECT location_id FROM pos_sales WHERE ${sales} LIMIT 1)`;
  await db.run(
    `UPDATE pos_register_sessions SET location_id = COALESCE(
       ${soldBy('register_session_id = pos_register_sessions.session_id ORDER BY sale_id')},
       (SELECT location_id FROM pos_terminals WHERE terminal_id = pos_register_sessions.terminal_id),
       ${soldBy(`company_id = pos_register_sessions.company_id
         AND terminal_id = pos_register_sessions.terminal_id ORDER BY sale_date DESC`)})`,
  );
}

/** One whose people are all of one company belongs to that company. */
async function fillMakers() {
  await db.run(
    `UPDATE roles SET company_id = (
       SELECT CASE WHEN MIN(users.company_id) = MAX(users.company_id) THEN MIN(users.company_id) END
       FROM user_roles INNER JOIN users ON users.user_id = user_roles.user_id
       WHERE user_roles.role_id = roles.role_id)
     WHERE name NOT IN (?)`,
    [FIRST_ROLES.map(({ name }) => name)],
  );
}

/** Earlier versions left the key of a deleted category in its products, which then could not be saved again. */
async function emptyDeletedCategories() {
  await db.run(
    'UPDATE products SET category_id = NULL WHERE category_id NOT IN (SELECT category_id FROM categories)',
  );
}

/**
 * Earlier versions left the key of a deleted location with its users, who then could not be saved again, and with its
 * empty shelves, which would be full of missing goods now.
 */
async function leaveDeletedLocations() {
  const isGone = 'location_id NOT IN (SELECT location_id FROM locations WHERE deleted_at IS NULL)';
  await db.run(`UPDATE user_roles SET location_id = NULL WHERE ${isGone}`);
  await db.run(`DELETE FROM inventory WHERE ${isGone}`);
}

/** Earlier versions took a document for sent when the billing service had not said what became of it. */
async function doubtUntoldStates() {
  await db.run(
    `UPDATE dian_documents SET status = 'ERROR' WHERE status = 'SENT' AND dian_response NOT LIKE '%"status"%'`,
  );
}

/** Where the keys of deleted records are still named, and by which company. */
const NAMING = {
  products: [
    'pos_sale_items AS named INNER JOIN pos_sales AS owner ON owner.sale_id = named.sale_id',
    'quotation_items AS named INNER JOIN quotations AS owner ON owner.quotation_id = named.quotation_id',
    'stock_movements AS named INNER JOIN locations AS owner ON owner.location_id = named.location_id',
  ],
  clients: ['pos_sales AS owner', 'quotations AS owner'],
  locations: ['stock_movements AS named INNER JOIN products AS owner ON owner.product_id = named.product_id'],
};

/** Earlier versions forgot what was deleted. For the records that name it, it stands there again by its number. */
async function restoreDeleted(table: keyof typeof NAMING, key: string, name: string) {
  const values = { name, now: formatBusinessDateTime(), instant: stamp(db.dialect) };
  for (const naming of NAMING[table]) {
    await db.run(
      `INSERT INTO ${table} (${key}, company_id, name, deleted_at, created_at, updated_at)
       SELECT ${key}, MIN(owner.company_id), CONCAT(:name, ${key}), :now, :instant, :instant
       FROM ${naming} WHERE ${key} IS NOT NULL AND ${key} NOT IN (SELECT ${key} FROM ${table}) GROUP BY ${key}`,
      values,
    );
  }
}
