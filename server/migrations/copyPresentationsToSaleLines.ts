import { db } from '../lib/database.ts';

const WITHOUT_COPY = `presentation_id IS NOT NULL AND (presentation_name IS NULL
  OR presentation_equivalence_units IS NULL OR presentation_sale_price IS NULL)`;

/** Copies name, size and price of the presentation to sale lines of SQLite files that did not store them. */
export async function copyPresentationsToSaleLines(): Promise<void> {
  if (db.dialect !== 'sqlite') return;
  const present = (column: string) =>
    `(SELECT ${column} FROM product_presentations AS p WHERE p.presentation_id = pos_sale_items.presentation_id)`;
  // Partial index of exactly these lines, so that a server start does not read a million others.
  await db.run(
    `CREATE INDEX IF NOT EXISTS ix_pos_sale_items_without_snapshot ON pos_sale_items (item_id) WHERE ${WITHOUT_COPY}`,
  );
  await db.run(
    `UPDATE pos_sale_items SET
       presentation_name = COALESCE(presentation_name, ${present('name')}),
       presentation_equivalence_units = COALESCE(presentation_equivalence_units, ${present('equivalence_units')}),
       presentation_sale_price = COALESCE(presentation_sale_price, ${present('sale_price')})
     WHERE ${WITHOUT_COPY} AND ${present('1')}`,
  );
}
