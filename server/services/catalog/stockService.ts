import { roundingTolerance } from '../../../shared/packages.ts';
import { db } from '../../lib/database.ts';
import { above } from '../../lib/model/conditions.ts';
import { Inventory } from '../../model/catalog/inventory.ts';
import { Location } from '../../model/catalog/location.ts';
import { Product, productsCondition } from '../../model/catalog/product.ts';
import { formatBusinessDateTime } from '../../utils/businessTime.ts';
import { requireCompanyRecord } from '../companyRecords.ts';

export type StockPlace = {
  product_id: number;
  location_id: number;
};

const sumSql = 'COALESCE(quantity, 0) + :change';
// Whole numbers absorb rounding errors, which would otherwise add up from sale to sale.
const changedQuantitySql = `ROUND(${sumSql},
  CASE WHEN ABS(ROUND(${sumSql} - ROUND(${sumSql}), 6)) < :tolerance THEN 0 ELSE 6 END)`;
// Adding is also allowed when an old record is negative.
const changeStockSql = `UPDATE inventory SET quantity = ${changedQuantitySql}, last_updated = :now
  WHERE product_id = :product_id AND location_id = :location_id AND (:change > 0 OR ${changedQuantitySql} >= 0)`;

/** Changes the stock. False if there is no stock record, or too little stock. */
async function changeStock(place: StockPlace, change: number): Promise<boolean> {
  const now = formatBusinessDateTime();
  const tolerance = roundingTolerance(change);
  const { changes } = await db.run(changeStockSql, { ...place, change, tolerance, now });
  return changes > 0;
}

/** Removes a quantity from the stock. False if there is not enough. Reserved stock can be taken, too. */
export const takeStock = (place: StockPlace, quantity: number) => changeStock(place, -quantity);

/** Adds a quantity to the stock, and creates the stock record if necessary. */
export async function addStock(place: StockPlace, quantity: number): Promise<void> {
  if (await changeStock(place, quantity)) return;
  await Inventory.createMany([place], { skipExisting: true });
  await changeStock(place, quantity);
}

/** Quantity of a product at a location; undefined without a stock record. */
export async function findStock({ product_id, location_id }: StockPlace): Promise<number | undefined> {
  const row = await Inventory.findOne({ where: { product_id, location_id }, columns: ['quantity'] });
  return row && (row.quantity ?? 0);
}

/**
 * True if a product is in stock anywhere, or a location has any stock. Services, and deleted products and locations, do
 * not count, because their stock cannot be removed.
 */
export async function isInStock(part: Partial<StockPlace>, companyId: number): Promise<boolean> {
  const stock = await Inventory.count({
    ...part,
    quantity: above(0),
    'product.and': [productsCondition(companyId), { item_type: 'product' }],
    'location.company_id': companyId,
  });
  return stock > 0;
}

/** Reads product and location from a request. Both must belong to the company. */
export async function requireStockPlace(
  { product_id, location_id }: { [Key in keyof StockPlace]?: unknown },
  companyId: number,
): Promise<StockPlace> {
  const product = await requireCompanyRecord(
    Product,
    product_id,
    companyId,
    'Product not found for this company',
  );
  const location = await requireCompanyRecord(
    Location,
    location_id,
    companyId,
    'Location not found for this company',
  );
  return { product_id: product.product_id, location_id: location.location_id };
}

/** Location keys of a company. Conditions with these few keys let databases find its stock by index. */
export async function findLocationKeys(companyId: number): Promise<number[]> {
  const rows = await Location.findAll({ where: { company_id: companyId }, columns: ['location_id'] });
  return rows.map(({ location_id }) => location_id);
}
