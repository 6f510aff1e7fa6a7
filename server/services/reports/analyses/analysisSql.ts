import { formatBusinessDateTime } from '../../../utils/businessTime.ts';
import { pick } from '../../../utils/input.ts';
import { soldBetweenSql } from '../reportSql.ts';

// SQL fragments for paid sales, products and their stock, shared by all analyses.

export const DAY_MS = 24 * 60 * 60 * 1000;

/** Scope of an analysis. Without a location, product or category it covers all of them. */
export interface AnalysisScope {
  company_id: number;
  location_id?: number | undefined;
  product_id?: number | undefined;
  category_id?: number | undefined;
  /** Length of the analysed period, which ends now. */
  days: number;
  /** Thresholds of the request, in the order in which the analysis names them. */
  limits?: readonly (number | undefined)[] | undefined;
}

/** Parameters of all statements below. The period ends at the current time of the shop's time zone. */
export const analysisParameters = (scope: AnalysisScope) => ({
  ...scope,
  from: formatBusinessDateTime(new Date(Date.now() - scope.days * DAY_MS)),
  to: formatBusinessDateTime(),
});

/** Days between two business times, with fractions. */
export const daysBetween = (from: string, to: string) =>
  (Date.parse(`${to}Z`) - Date.parse(`${from}Z`)) / DAY_MS;

/** Condition for completed and paid sales in the scope. */
export const paidSalesSql = ({ location_id }: AnalysisScope) =>
  `sales.company_id = :company_id AND sales.status = 'COMPLETED' AND sales.payment_status = 'PAID'
   ${location_id ? 'AND sales.location_id = :location_id' : ''}`;

/** Tables and condition for the lines of paid sales in the period. */
export const paidLinesSql = (scope: AnalysisScope) => `
  pos_sales AS sales JOIN pos_sale_items AS items ON items.sale_id = sales.sale_id
  WHERE ${paidSalesSql(scope)} AND ${soldBetweenSql()} ${scope.product_id ? 'AND items.product_id = :product_id' : ''}`;

const availableSql = 'COALESCE(quantity, 0) - COALESCE(reserved_quantity, 0)';

/** Query for the stock of each product, at the location of the scope or at all locations together. */
export const productStockSql = ({ location_id }: AnalysisScope) => `
  SELECT product_id, SUM(quantity) AS on_hand, ROUND(SUM(${availableSql}), 6) AS available,
    SUM(CASE WHEN ${availableSql} <= 0 THEN 1 ELSE 0 END) AS empty_places
  FROM inventory WHERE product_id IN (SELECT product_id FROM products WHERE company_id = :company_id)
    ${location_id ? 'AND location_id = :location_id' : ''}
  GROUP BY product_id`;

export interface NamedProduct {
  product_id: number;
  product_name: string;
  sku: string | null;
  category: string | null;
  item_type: 'product' | 'service';
  selling_price: number | null;
  cost_price: number | null;
}

/** Members by which results identify a product. */
export const namesOfProduct = (product: NamedProduct) =>
  pick(product, ['product_id', 'product_name', 'sku', 'category']);

/**
 * Query that adds name, category and prices to the products of the subquery `found`. Further conditions can be
 * appended.
 */
export const productDetailsSql = (found: string, { product_id, category_id }: AnalysisScope) => `
  SELECT found.*, products.name AS product_name, products.sku, categories.name AS category,
    products.item_type, products.selling_price, products.cost_price
  FROM (${found}) AS found JOIN products ON products.product_id = found.product_id
    LEFT JOIN categories ON categories.category_id = products.category_id
  WHERE products.company_id = :company_id AND products.deleted_at IS NULL
    ${product_id ? 'AND products.product_id = :product_id' : ''}
    ${category_id ? 'AND products.category_id = :category_id' : ''}`;
