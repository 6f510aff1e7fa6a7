/*
 * Builds three stock reports for one company: stock that runs low, totals for each location, and
 * the products that each location lacks. The first two let the database calculate, with a
 * condition from `stockCondition` whose SQL text and values must stay together. The third loads
 * locations, products and stock and matches them in memory, because a product that was never
 * stocked somewhere has no row to select. An empty list of locations means that the report is not
 * limited to some of them.
 */
import { roundQuantity } from '../../../shared/amounts.ts';
import { subtractStock } from '../../../shared/packages.ts';
import { db } from '../../lib/database.ts';
import { TooLongError } from '../../lib/errors.ts';
import { conditionOf } from '../../lib/model/conditions.ts';
import type { RecordOf } from '../../lib/model/types.ts';
import { Inventory } from '../../model/catalog/inventory.ts';
import { Location } from '../../model/catalog/location.ts';
import { Product, productsCondition } from '../../model/catalog/product.ts';
import { notDeleted } from '../deletedRecords.ts';

/**
 * Used both as an include and as options of a query. `getZeroQuantityAlerts` looks up stock by
 * `location_id`, so that column must stay.
 */
const LOCATION = { columns: ['location_id', 'name', 'address', 'phone'] } as const;
const PRODUCT = {
  columns: ['product_id', 'name', 'sku', 'unit', 'cost_price', 'selling_price'],
  include: { category: { columns: ['category_id', 'name'] } },
} as const;

/** Available quantity below which stock is critical. */
const CRITICAL_QUANTITY = 20;

/** Condition for the stock of a company at the given locations, or at all if the list is empty. */
const stockCondition = (company_id: number, locationIds: readonly number[]) =>
  conditionOf(Inventory, {
    location_id: locationIds.length > 0 ? locationIds : undefined,
    'location.company_id': company_id,
    'product.and': [productsCondition(company_id)],
  });

/** Stock that is critical or used up. */
export async function getCriticalStockLevels(companyId: number, locationIds: readonly number[]) {
  const { sql, values } = stockCondition(companyId, locationIds);
  // Reads only the keys, because the limit applies to a calculated difference; the records follow
  // by key. Null counts as 0. With 25 in stock and 6 reserved, 19 are available and the row is
  // listed; with 5 reserved, 20 are available and it is not. The limit is written into the text
  // and so takes no place among `values`.
  const keys = await db.selectArrays(
    `SELECT inventory_id FROM inventory
     WHERE COALESCE(quantity, 0) - COALESCE(reserved_quantity, 0) < ${CRITICAL_QUANTITY} AND ${sql}
     ORDER BY location_id, product_id`,
    values,
  );
  const rows = await Inventory.findByKeys(keys.flat(), { include: { location: LOCATION, product: PRODUCT } });
  return rows.map(({ inventory_id, location, product, last_updated, ...row }) => {
    const total_quantity = row.quantity ?? 0;
    const reserved_quantity = row.reserved_quantity ?? 0;
    const available_quantity = subtractStock(total_quantity, reserved_quantity);
    // Needs no upper limit, since the query has let through only stock below the critical
    // quantity. Exactly 0 is already out of stock.
    const status = available_quantity > 0 ? 'Critical' : 'Out of Stock';
    const quantities = { total_quantity, reserved_quantity, available_quantity };
    return { inventory_id, location, product, ...quantities, last_updated, status };
  });
}

/** Total stock at each location of a company. */
export async function getStockSummaryByLocation(companyId: number) {
  const { sql, values } = stockCondition(companyId, []);
  // Stock is summed in the subquery before the join, so that a location without stock still
  // appears, with zeros. In the outer WHERE the stock condition would drop it. The subquery comes
  // first in the text, so its values must precede `companyId`.
  const rows = await db.select<
    Record<'location_id' | 'total_products' | 'quantity' | 'reserved', number> &
      Record<'location_name' | 'location_address', string | null>
  >(
    `SELECT locations.location_id, name AS location_name, address AS location_address,
       COALESCE(products, 0) AS total_products, COALESCE(quantity, 0) AS quantity, COALESCE(reserved, 0) AS reserved
     FROM locations LEFT JOIN (
       SELECT location_id, COUNT(*) AS products, SUM(quantity) AS quantity, SUM(reserved_quantity) AS reserved
       FROM inventory WHERE ${sql} GROUP BY location_id
     ) AS stock ON stock.location_id = locations.location_id
     WHERE company_id = ? AND deleted_at IS NULL ORDER BY locations.location_id`,
    [...values, companyId],
  );
  // Subtracts the sums before rounding, so that the difference does not inherit two rounding
  // errors.
  return rows.map(({ quantity, reserved, ...location }) => ({
    ...location,
    total_quantity: roundQuantity(quantity),
    total_reserved: roundQuantity(reserved),
    available_quantity: roundQuantity(quantity - reserved),
  }));
}

/** Limits the memory: thousands of products at thousands of locations would give millions of alerts. */
const MAX_ALERTS = 300_000;

/** Products without stock at each location, sorted by location name. */
export async function getZeroQuantityAlerts(company_id: number, locationIds: readonly number[]) {
  const location_id = locationIds.length > 0 ? locationIds : undefined;
  const [locations, products, stock] = await Promise.all([
    Location.findAll({
      where: { company_id, location_id, ...notDeleted(Location) },
      ...LOCATION,
      order: { name: 'asc' },
    }),
    Product.findAll({ where: productsCondition(company_id), ...PRODUCT, order: { product_id: 'asc' } }),
    Inventory.findAll({ where: { location_id, 'location.company_id': company_id } }),
  ]);
  // Compares the highest possible number of alerts before any is built: 300 locations with 1000
  // products just pass, with 1001 they are refused, even if little is missing.
  if (locations.length * products.length > MAX_ALERTS) throw new TooLongError();
  const stockOf = Map.groupBy(stock, row => row.location_id);
  return locations.flatMap(location => {
    // A location without any stock row gets an empty map, so all products count as missing there.
    const rows = new Map(stockOf.get(location.location_id)?.map(row => [row.product_id, row]));
    // No row, a null quantity and 0 count alike. Reserved stock plays no part: 5 pieces that are
    // all reserved give no alert here, but are out of stock in `getCriticalStockLevels`.
    const missing = products
      .filter(({ product_id }) => !rows.get(product_id)?.quantity)
      .map(product => alertOf(product, rows.get(product.product_id)));
    // The empty array makes `flatMap` leave out a location that lacks nothing.
    return missing.length > 0 ? [{ location, products: missing, total_zero_products: missing.length }] : [];
  });
}

/**
 * The total is fixed at 0 because the caller passes only products without quantity. Without a
 * stock row, the key and the date are null.
 */
const alertOf = <Goods>(product: Goods, stock?: RecordOf<typeof Inventory>) => ({
  inventory_id: stock?.inventory_id ?? null,
  product,
  total_quantity: 0,
  reserved_quantity: stock?.reserved_quantity ?? 0,
  available_quantity: 0,
  last_updated: stock?.last_updated ?? null,
  status: 'Out of Stock',
});
