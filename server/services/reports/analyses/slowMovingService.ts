/*
 * Selects products whose available stock lasts too long or that have not sold lately, and has the
 * language model choose alerts and actions for them. `findSlowProducts` joins stock with sales,
 * calculates the days in `toSlowProduct` and filters by the thresholds of the request. The
 * calculated values then replace whatever is unusable in the answer. If nothing is slow, the fixed
 * empty answer passes through the same `result` without a call to the model, and this result is
 * cached too.
 */
import { roundMoney, roundTo } from '../../../../shared/amounts.ts';
import { db } from '../../../lib/database.ts';
import { SlowMovingCache } from '../../../model/analysisCaches.ts';
import { lineUnitsSql, saleTimeSql } from '../reportSql.ts';
import type { Analysis } from './analysisService.ts';
import {
  type AnalysisScope,
  analysisParameters,
  daysBetween,
  type NamedProduct,
  namesOfProduct,
  paidLinesSql,
  productDetailsSql,
  productStockSql,
} from './analysisSql.ts';
import { amountIn, matchProducts, textIn, wordIn } from './modelAnswer.ts';

/** Finds stock that sells slowly or not at all, and suggests clearance actions. */
export const slowMoving = {
  name: 'slow_moving',
  days: { usual: 180, name: 'analysis_days' },
  limits: ['threshold_days_of_inventory', 'threshold_days_since_sale'],
  cache: { model: SlowMovingCache, column: 'alert_data' },
  find: findSlowProducts,
  nothing: { alerts: [] },
  keepsNothing: true,
  // Removes `cost_price` from the prompt; `result` still has it in the products.
  question: products => `Identify slow-moving inventory and clearance actions.
Data:${JSON.stringify(products.map(({ cost_price, ...product }) => product))}
Return JSON:{"alerts":[{"product_id":n,"product_name":"s","risk":"SLOW|DEAD","days_of_inventory":n,"days_since_last_sale":n,"action":"markdown"}],"summary":{"count":n,"capital_locked":n}}`,
  temperature: 0.1,
  result(answer, products, scope) {
    const [mostDays] = thresholdsOf(scope);
    // The model decides which candidates become alerts. Those it leaves out are missing from the
    // count and the locked capital too.
    const found = matchProducts(answer.alerts, products);
    return {
      location_id: scope.location_id ?? null,
      analysis_days: scope.days,
      alerts: found.map(([{ cost_price, daily_velocity, ...product }, alert]) => ({
        ...product,
        days_of_inventory: amountIn(alert, 'days_of_inventory') ?? product.days_of_inventory,
        days_since_last_sale: amountIn(alert, 'days_since_last_sale') ?? product.days_since_last_sale,
        risk: wordIn(alert, 'risk', RISKS) ?? (product.days_of_inventory >= 2 * mostDays ? 'DEAD' : 'SLOW'),
        action: textIn(alert, 'action') ?? 'Discount 20-40%, bundle, promote clearance.',
      })),
      summary: {
        count: found.length,
        // Calculated here, because the prompt contains no prices.
        capital_locked: roundMoney(
          found.reduce((sum, [{ available, cost_price }]) => sum + available * (cost_price ?? 0), 0),
        ),
      },
    };
  },
} satisfies Analysis<SlowProduct, unknown>;

const RISKS = ['SLOW', 'DEAD'] as const;
/**
 * Applies after the filter and the sort, so it keeps the products with the largest available
 * quantity, not the highest value.
 */
const MAX_SENT_PRODUCTS = 50;
/** Days of inventory for a product without sales. */
const UNLIMITED_DAYS = 9999;

/** Thresholds: the days that the stock may last, and the days since the last sale. */
const thresholdsOf = ({ limits: [stock = 120, sale = 60] = [] }: AnalysisScope) => [stock, sale] as const;

type SlowProduct = ReturnType<typeof toSlowProduct>;

type StockedProduct = NamedProduct & {
  /**
   * Above 0 in each row, because the query excludes products without available stock.
   */
  available: number;
  /** Null if nothing was sold in the period. */
  quantity: number | null;
  last_sale: string | null;
};

async function findSlowProducts(scope: AnalysisScope): Promise<SlowProduct[]> {
  // Calculated once, so that the days since the last sale are measured to the same moment at which
  // the period of the query ends.
  const parameters = analysisParameters(scope);
  const rows = await db.select<StockedProduct>(productDetailsSql(stockAndSalesSql(scope), scope), parameters);
  const [mostDays, mostDaysSinceSale] = thresholdsOf(scope);
  // One condition is enough. `daily_velocity` is already rounded to two decimals, so one unit in
  // 365 days (0.0027) counts as 0 here.
  return rows
    .map(row => toSlowProduct(row, scope.days, parameters.to))
    .filter(
      ({ days_of_inventory, days_since_last_sale, daily_velocity }) =>
        days_of_inventory >= mostDays || days_since_last_sale >= mostDaysSinceSale || daily_velocity === 0,
    )
    .toSorted((a, b) => b.available - a.available)
    .slice(0, MAX_SENT_PRODUCTS);
}

/**
 * HAVING can be appended because `productStockSql` ends with its GROUP BY. The left join keeps
 * products without sales, which would otherwise vanish from the analysis.
 */
const stockAndSalesSql = (scope: AnalysisScope) => `
  SELECT stock.product_id, stock.available, sold.quantity, sold.last_sale
  FROM (${productStockSql(scope)} HAVING available > 0) AS stock LEFT JOIN (
    SELECT items.product_id, SUM(${lineUnitsSql}) AS quantity, MAX(${saleTimeSql()}) AS last_sale
    FROM ${paidLinesSql(scope)} GROUP BY items.product_id
  ) AS sold ON sold.product_id = stock.product_id`;

/**
 * With 90 units sold in 180 days and 100 available, the velocity is 0.5 and the stock lasts 200
 * days. The division uses the unrounded velocity. Without a sale in the period the stock lasts
 * 9999 days, and the days since the last sale are the length of the period, since earlier sales
 * are not read.
 */
function toSlowProduct(row: StockedProduct, days: number, now: string) {
  const velocity = days > 0 ? (row.quantity ?? 0) / days : 0;
  return {
    ...namesOfProduct(row),
    available: row.available,
    daily_velocity: roundTo(velocity, 2),
    days_of_inventory: velocity > 0 ? roundTo(row.available / velocity, 0) : UNLIMITED_DAYS,
    days_since_last_sale: row.last_sale ? Math.ceil(daysBetween(row.last_sale, now)) : days,
    cost_price: row.cost_price,
  };
}
