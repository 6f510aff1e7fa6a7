import { roundMoney, roundQuantity } from '../../../shared/amounts.ts';
import { db } from '../../lib/database.ts';
import { businessInstant } from '../../utils/businessTime.ts';
import type { ReportScope } from './reportScope.ts';
import { lineUnitsSql } from './reportSql.ts';
import type { SqlFilter } from './sellingFilters.ts';
import { filteredLinesSql, type Query, readFilter } from './sellingReport.ts';

const MAX_PRODUCTS = 15;
const MAX_CUSTOMERS = 3;

/** Revenue and stock units of the lines: a tray of twelve eggs counts as twelve. */
const SUMS = `COALESCE(SUM(items.line_total), 0) AS revenue, COALESCE(SUM(${lineUnitsSql}), 0) AS units`;
/** A subquery, because `filteredLinesSql` joins no products. */
const PRODUCT_NAME = '(SELECT name FROM products WHERE products.product_id = items.product_id)';

type Sums = Record<'revenue' | 'units', number>;

const rounded = <Row extends Sums>(row: Row) => ({
  ...row,
  revenue: roundMoney(row.revenue),
  units: roundQuantity(row.units),
});

/**
 * Totals of all products sold, and the products with the highest revenue. The filters are those of the selling report,
 * without cancelled sales. Products with the same name are one.
 */
export async function getSoldProducts(companyId: number, scope: ReportScope, query: Query) {
  const { sql, values } = await readFilter(companyId, scope, query);
  const sold = { sql: `${sql} AND sales.status <> 'CANCELLED'`, values };
  const [totals, top] = await Promise.all([sumLines(sold), findTopProducts(sold)]);
  const customers = await findTopCustomers(sold, top);
  const products = top.map(({ last_sale, ...product }) => ({
    ...rounded(product),
    last_sale: businessInstant(last_sale),
    top_customers: customers.filter(({ product: name }) => name === product.name).map(({ name }) => name),
  }));
  return { totals, products };
}

async function sumLines(sold: SqlFilter) {
  const [row] = await db.select<Sums & Record<'products' | 'orders', number>>(
    `SELECT ${SUMS}, COUNT(DISTINCT items.product_id) AS products, COUNT(DISTINCT items.sale_id) AS orders
     FROM ${filteredLinesSql(sold)}`,
    sold.values,
  );
  return rounded(row as NonNullable<typeof row>);
}

const findTopProducts = (sold: SqlFilter) =>
  db.select<
    Sums & Record<'lines' | 'customers' | 'locations', number> & Record<'name' | 'last_sale', string>
  >(
    `SELECT ${PRODUCT_NAME} AS name, ${SUMS}, COUNT(*) AS \`lines\`, MAX(sales.sale_date) AS last_sale,
       COUNT(DISTINCT COALESCE(sales.client_id, 0)) AS customers, COUNT(DISTINCT sales.location_id) AS locations
     FROM ${filteredLinesSql(sold)} GROUP BY name ORDER BY revenue DESC, name LIMIT ${MAX_PRODUCTS}`,
    sold.values,
  );

/** The customers of each product with the highest revenue. Those without a name are one, whose name is null. */
async function findTopCustomers({ sql, values }: SqlFilter, products: readonly { name: string }[]) {
  if (products.length === 0) return [];
  const ofProducts = ` AND items.product_id IN (
    SELECT product_id FROM products WHERE company_id = :companyId AND name IN (:names))`;
  return db.select<{ product: string; name: string | null }>(
    `SELECT ranked.product, clients.name FROM (
       SELECT sums.*, ROW_NUMBER() OVER (PARTITION BY product ORDER BY revenue DESC) AS place FROM (
         SELECT ${PRODUCT_NAME} AS product, sales.client_id, SUM(items.line_total) AS revenue
         FROM ${filteredLinesSql({ sql: sql + ofProducts, values })} GROUP BY product, sales.client_id
       ) AS sums
     ) AS ranked LEFT JOIN clients ON clients.client_id = ranked.client_id
     WHERE ranked.place <= ${MAX_CUSTOMERS} ORDER BY ranked.place`,
    { ...values, names: products.map(({ name }) => name) },
  );
}
