import { db } from '../../lib/database.ts';
import { Inventory } from '../../model/inventory.ts';
import { formatBusinessDateTime } from '../../utils/businessTime.ts';

export interface StockPlace {
  product_id: number;
  location_id: number;
}

const TAKE = `UPDATE inventory SET quantity = ROUND(quantity - :quantity, 6), last_updated = :now
  WHERE product_id = :product_id AND location_id = :location_id AND ROUND(quantity - :quantity, 6) >= 0`;

/** Takes a quantity from the stock of a place, and tells whether there was enough. Reserved stock counts. */
export async function takeStock(place: StockPlace, quantity: number): Promise<boolean> {
  const { changes } = await db.run(TAKE, { ...place, quantity, now: formatBusinessDateTime() });
  return changes > 0;
}

/** Adds a quantity to the stock of a place, which may not have had the product yet. */
export async function addStock(place: StockPlace, quantity: number): Promise<void> {
  if (await takeStock(place, -quantity)) return;
  await Inventory.createMany([place], { skipExisting: true });
  await takeStock(place, -quantity);
}

/** What lies at a place; nothing when it never had the product. */
export async function findStock({ product_id, location_id }: StockPlace): Promise<number | undefined> {
  const row = await Inventory.findOne({ where: { product_id, location_id }, columns: ['quantity'] });
  return row && (row.quantity ?? 0);
}
