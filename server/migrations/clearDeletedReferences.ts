import { db } from '../lib/database.ts';

/** Clears references to deleted records that earlier versions left behind, because they prevent saving. */
export async function clearDeletedReferences(added: ReadonlySet<string>): Promise<void> {
  if (added.has('products.deleted_at')) await clearDeletedCategories();
  if (added.has('users.deleted_at')) await clearDeletedLocations();
}

async function clearDeletedCategories() {
  await db.run(
    'UPDATE products SET category_id = NULL WHERE category_id NOT IN (SELECT category_id FROM categories)',
  );
}

/** Stock at a deleted location would be reported as missing. */
async function clearDeletedLocations() {
  const isGone = 'location_id NOT IN (SELECT location_id FROM locations WHERE deleted_at IS NULL)';
  await db.run(`UPDATE user_roles SET location_id = NULL WHERE ${isGone}`);
  await db.run(`DELETE FROM inventory WHERE ${isGone}`);
}
