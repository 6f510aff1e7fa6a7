/*
 * Estimates what each supplier has delivered from what is in stock and what was sold, not from
 * records of deliveries. `findLines` combines the links between suppliers and products with the
 * quantities from `findSupplies`, and the exported function groups these lines by supplier and
 * sorts them. Quantities are known by product and location but not by supplier, so a product with
 * two suppliers counts in full for both.
 */
import { roundMoney } from '../../../shared/amounts.ts';
import { db } from '../../lib/database.ts';
import { Location } from '../../model/catalog/location.ts';
import { SupplierProduct } from '../../model/catalog/supplierProduct.ts';
import { businessDateTimeSql, businessInstant } from '../../utils/businessTime.ts';
import { lineUnitsSql } from './reportSql.ts';

/** Supplied quantity of each product by supplier and location: the stock plus the quantity sold. */
export async function getSupplierSupplyAnalysis(company_id: number, locationIds: readonly number[]) {
  const lines = await findLines(company_id, locationIds);
  // Objects are grouped by identity, so lines come together only if they hold the same supplier
  // object. A product has a line for each location, hence the set: 10 pieces at one location and 5
  // at another make one product, a total of 15 and two entries in `products`.
  return [...Map.groupBy(lines, line => line.supplier)]
    .map(([supplier, own]) => ({
      supplier,
      total_products: new Set(own.map(({ product }) => product.product_id)).size,
      total_quantity_supplied: roundMoney(own.reduce((sum, line) => sum + line.quantity, 0)),
      products: own
        .map(({ supplier: _, quantity, ...line }) => ({ ...line, total_supplied: roundMoney(quantity) }))
        .toSorted((a, b) => b.total_supplied - a.total_supplied),
    }))
    .toSorted((a, b) => b.total_quantity_supplied - a.total_quantity_supplied);
}

/** One line for each supplier, product and location that has or had stock of it. */
async function findLines(company_id: number, locationIds: readonly number[]) {
  // The order also decides ties in the report, because `toSorted` keeps the order of equal
  // quantities.
  const links = await SupplierProduct.findAll({
    where: { company_id },
    include: {
      supplier: { columns: ['supplier_id', 'name', 'contact_name', 'email', 'phone'] },
      product: { columns: ['product_id', 'name', 'sku', 'unit'] },
    },
    order: { supplier_product_id: 'asc' },
  });
  // Most companies record no suppliers, so their sales need not be read.
  if (links.length === 0) return [];
  // Restricts the requested ids to locations of this company. Only the ids found here go into the
  // query for quantities.
  const locations = await Location.findAll({
    where: { company_id, location_id: locationIds.length > 0 ? locationIds : undefined },
    columns: ['location_id', 'name', 'address'],
  });
  const places = new Map(locations.map(location => [location.location_id, location]));
  // The query adds stock to completed and paid sales, so 3 on the shelf and 7 sold give 10. Sums
  // of 0 or less are dropped there, so each line has a positive quantity.
  const supplies = Map.groupBy(await findSupplies(company_id, [...places.keys()]), row => row.product_id);
  // A link gives one line for each location with a quantity of its product, and none if there is
  // no such location.
  return links.flatMap(({ supplier, product }) => {
    if (!supplier || !product) return [];
    return (supplies.get(product.product_id) ?? []).flatMap(({ location_id, quantity, last_seen }) => {
      const location = places.get(location_id);
      // Stays null if neither the stock nor a sale has a date.
      const last_supply_date = last_seen && businessInstant(last_seen);
      return location ? { supplier, product, location, quantity, last_supply_date } : [];
    });
  });
}

/**
 * Limits both halves of the query in `findSupplies`, which has to bind `:companyId`. The half that
 * reads the stock has no company condition of its own and relies on this one and on the location
 * ids.
 */
const suppliedProductsSql = 'SELECT product_id FROM supplier_products WHERE company_id = :companyId';

/** Stock plus sold quantity of each supplied product by location, and the date of its last change or sale. */
const findSupplies = (companyId: number, locationIds: readonly number[]) =>
  db.select<Record<'product_id' | 'location_id' | 'quantity', number> & { last_seen: string | null }>(
    `SELECT product_id, location_id, SUM(units) AS quantity,
       MAX(${businessDateTimeSql('seen_at', db.dialect)}) AS last_seen
     FROM (
       SELECT product_id, location_id, COALESCE(quantity, 0) + COALESCE(reserved_quantity, 0) AS units,
         last_updated AS seen_at
       FROM inventory WHERE product_id IN (${suppliedProductsSql}) AND location_id IN (:locationIds)
       UNION ALL
       SELECT items.product_id, sales.location_id, SUM(${lineUnitsSql}), MAX(sales.sale_date)
       FROM pos_sale_items AS items JOIN pos_sales AS sales ON sales.sale_id = items.sale_id
       WHERE items.product_id IN (${suppliedProductsSql}) AND sales.company_id = :companyId
         AND sales.status = 'COMPLETED' AND sales.payment_status = 'PAID' AND sales.location_id IN (:locationIds)
       GROUP BY items.product_id, sales.location_id
     ) AS supplies GROUP BY product_id, location_id HAVING SUM(units) > 0`,
    { companyId, locationIds },
  );
