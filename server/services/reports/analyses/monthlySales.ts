import { db } from '../../../lib/database.ts';
import { lineSizeSql, lineUnitsSql, saleTimeSql } from '../reportSql.ts';
import {
  type AnalysisScope,
  analysisParameters,
  type NamedProduct,
  paidLinesSql,
  productDetailsSql,
  productStockSql,
} from './analysisSql.ts';

/** Monthly sales of a product in stock units. Months without a sale do not count. */
export interface MonthlySales extends NamedProduct {
  months: number;
  total: number;
  /** Mean of the last three months with sales. */
  recent_quantity: number;
  /** Mean price of one unit, over all months with a price and over the last three months with sales. */
  avg_price: number;
  recent_price: number;
  on_hand: number | null;
  /** Stock without the reserved quantity. */
  available: number | null;
}

const RECENT_MONTHS = 3;

const monthlySalesSql = (scope: AnalysisScope) => `
  SELECT product_id, COUNT(*) AS months, SUM(quantity) AS total,
    AVG(CASE WHEN age <= ${RECENT_MONTHS} THEN quantity END) AS recent_quantity,
    COALESCE(AVG(NULLIF(price, 0)), 0) AS avg_price,
    AVG(CASE WHEN age <= ${RECENT_MONTHS} THEN price END) AS recent_price
  FROM (
    SELECT months.*, ROW_NUMBER() OVER (PARTITION BY product_id ORDER BY month DESC) AS age FROM (
      SELECT items.product_id, SUBSTR(${saleTimeSql()}, 1, 7) AS month, SUM(${lineUnitsSql}) AS quantity,
        AVG(1.0 * items.unit_price / ${lineSizeSql}) AS price
      FROM ${paidLinesSql(scope)} GROUP BY items.product_id, month
    ) AS months
  ) AS aged GROUP BY product_id`;

/** The top products by a measure of their monthly sales, limited to the number that is sent to the language model. */
export function findLeadingProducts(scope: AnalysisScope, measure: string): Promise<MonthlySales[]> {
  const found = `SELECT sold.*, COALESCE(stock.on_hand, 0) AS on_hand, COALESCE(stock.available, 0) AS available
    FROM (${monthlySalesSql(scope)}) AS sold LEFT JOIN (${productStockSql(scope)}) AS stock ON stock.product_id = sold.product_id`;
  return db.select(
    `${productDetailsSql(found, scope)} ORDER BY ${measure} DESC, found.product_id LIMIT 50`,
    analysisParameters(scope),
  );
}

/** Mean quantity of the months before the recent ones. */
export const olderQuantity = ({ months, total, recent_quantity }: MonthlySales) =>
  months > RECENT_MONTHS ? (total - recent_quantity * RECENT_MONTHS) / (months - RECENT_MONTHS) : 0;
