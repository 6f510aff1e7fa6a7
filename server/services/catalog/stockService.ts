import { db } from '../../lib/database.ts';
import { above } from '../../lib/model/conditions.ts';
import { Inventory } from '../../model/catalog/inventory.ts';
import { Location } from '../../model/catalog/location.ts';
import { Product, productsOf } from '../../model/catalog/product.ts';
import { formatBusinessDateTime } from '../../utils/businessTime.ts';
import { requireOwn } from '../ownRecords.ts';

export type StockPlace = {
  product_id: number;
  location_id: number;
};

const CHANGED = 'ROUND(COALESCE(quantity, 0) + :change, 6)';
// What arrives is counted also where an old record holds less than nothing.
const CHANGE = `UPDATE inventory SET quantity = ${CHANGED}, last_updated = :now
  WHERE product_id = :product_id AND location_id = :location_id AND (:change > 0 OR ${CHANGED} >= 0)`;

/** Tells whether the place had the product, and enough of it. */
async function changeStock(place: StockPlace, change: number): Promise<boolean> {
  const { changes } = await db.run(CHANGE, { ...place, change, now: formatBusinessDateTime() });
  return changes > 0;
}

/** Takes a quantity from the stock of a place, and tells whether there was enough. Reserved stock counts. */
export const takeStock = (place: StockPlace, quantity: number) => changeStock(place, -quantity);

/** Adds a quantity to the stock of a place, which may not have had the product yet. */
export async function addStock(place: StockPlace, quantity: number): Promise<void> {
  if (await changeStock(place, quantity)) return;
  await Inventory.createMany([place], { skipExisting: true });
  await changeStock(place, quantity);
}

/** What lies at a place; nothing when it never had the product. */
export async function findStock({ product_id, location_id }: StockPlace): Promise<number | undefined> {
  const row = await Inventory.findOne({ where: { product_id, location_id }, columns: ['quantity'] });
  return row && (row.quantity ?? 0);
}

/**
 * Whether a product lies anywhere, or a location holds anything. What belongs to a service, or to a product or
 * location that was deleted, is out of everybody's reach and does not count.
 */
export async function isInStock(part: Partial<StockPlace>, companyId: number): Promise<boolean> {
  const stock = await Inventory.count({
    ...part,
    quantity: above(0),
    'product.and': [productsOf(companyId), { item_type: 'product' }],
    'location.company_id': companyId,
  });
  return stock > 0;
}

/** The place that a request names, if both its product and its location are the company's. */
export async function requirePlace(
  { product_id, location_id }: { [Key in keyof StockPlace]?: unknown },
  companyId: number,
): Promise<StockPlace> {
  const product = await requireOwn(Product, product_id, companyId, 'Product not found for this company');
  const location = await requireOwn(Location, location_id, companyId, 'Location not found for this company');
  return { product_id: product.product_id, location_id: location.location_id };
}

/** Few keys, with which a database finds the stock of a company without a look at that of others. */
export async function findLocationKeys(companyId: number): Promise<number[]> {
  const rows = await Location.findAll({ where: { company_id: companyId }, columns: ['location_id'] });
  return rows.map(({ location_id }) => location_id);
}
