import { db } from '../../../lib/database.ts';
import { LINE_UNITS, saleTime } from '../reportSales.ts';
import {
  type AnalysisScope,
  type NamedProduct,
  paidLines,
  parametersOf,
  productsWith,
  stockOf,
} from './analysisSales.ts';

/** How a product sold, month by month, in units of its stock. Months without a sale do not count. */
export interface MonthlySales extends NamedProduct {
  months: number;
  total: number;
  /** The mean of its last three months. */
  recent_quantity: number;
  /** What one unit brought, as the mean of all months that had a price and of the last three. */
  avg_price: number;
  recent_price: number;
  on_hand: number | null;
  /** Without what is reserved. */
  available: number | null;
}

const RECENT_MONTHS = 3;

const monthlySales = (scope: AnalysisScope) => `
  SELECT product_id, COUNT(*) AS months, SUM(quantity) AS total,
    AVG(CASE WHEN age <= ${RECENT_MONTHS} THEN quantity END) AS recent_quantity,
    COALESCE(AVG(NULLIF(price, 0)), 0) AS avg_price,
    AVG(CASE WHEN age <= ${RECENT_MONTHS} THEN price END) AS recent_price
  FROM (
    SELECT months.*, ROW_NUMBER() OVER (PARTITION BY product_id ORDER BY month DESC) AS age FROM (
      SELECT items.product_id, SUBSTR(${saleTime()}, 1, 7) AS month, SUM(${LINE_UNITS}) AS quantity,
        AVG(items.unit_price / COALESCE(NULLIF(items.presentation_equivalence_units, 0), 1)) AS price
      FROM ${paidLines(scope)} GROUP BY items.product_id, month
    ) AS months
  ) AS aged GROUP BY product_id`;

/** The products that lead by a measure of their monthly sales: as many as the model gets to see. */
export function findLeadingProducts(scope: AnalysisScope, measure: string): Promise<MonthlySales[]> {
  const found = `SELECT sold.*, COALESCE(stock.on_hand, 0) AS on_hand, COALESCE(stock.available, 0) AS available
    FROM (${monthlySales(scope)}) AS sold LEFT JOIN (${stockOf(scope)}) AS stock ON stock.product_id = sold.product_id`;
  return db.select(
    `${productsWith(found, scope)} ORDER BY ${measure} DESC, found.product_id LIMIT 50`,
    parametersOf(scope),
  );
}

/** How the older months of a product went, as the mean of those before the recent ones. */
export const olderQuantity = ({ months, total, recent_quantity }: MonthlySales) =>
  months > RECENT_MONTHS ? (total - recent_quantity * RECENT_MONTHS) / (months - RECENT_MONTHS) : 0;
