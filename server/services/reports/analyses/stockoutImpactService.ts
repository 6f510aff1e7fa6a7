/*
 * Finds products without stock at some location, estimates the revenue each loses from its latest
 * paid sales, and has a language model judge the impact. The rows of `findSoldOut` feed both
 * `question`, which puts them into the prompt, and `result`, which pairs them with the model's
 * answer, so both need the same list. The estimate only informs the prompt and its order; the
 * losses in the final report are read from the answer.
 */
import { roundTo } from '../../../../shared/amounts.ts';
import { db } from '../../../lib/database.ts';
import { StockoutImpactCache } from '../../../model/analysisCaches.ts';
import { asJsonRecord } from '../../../utils/input.ts';
import { lineUnitsSql, saleTimeSql } from '../reportSql.ts';
import type { Analysis } from './analysisService.ts';
import {
  type AnalysisScope,
  analysisParameters,
  daysBetween,
  type NamedProduct,
  namesOfProduct,
  paidSalesSql,
  productDetailsSql,
  productStockSql,
} from './analysisSql.ts';
import {
  amountIn,
  LEVELS,
  type ModelAnswer,
  matchProducts,
  numberIn,
  requirePart,
  textsIn,
  wordIn,
} from './modelAnswer.ts';

/** Estimates the revenue that is lost because products are out of stock. */
export const stockoutImpact = {
  name: 'stockout',
  days: { usual: 90, name: 'analysis_days' },
  cache: { model: StockoutImpactCache, column: 'impact_data' },
  find: findSoldOut,
  nothing: { impacts: [], summary: {} },
  // `ANSWER_FORMAT` and `toCandidate` are constants declared further down. They can be used here
  // because they are read when the function is called, after the module has loaded.
  question: products => `Analyze stockout impact for ${products.length} products.

Data: ${JSON.stringify(products.map(toCandidate))}

Return JSON:
${ANSWER_FORMAT}

Set recovery_actions based on impact: for HIGH impact suggest reorder, safety stock; for MEDIUM suggest restock monitoring.`,
  result(answer, products, { location_id = null, days }) {
    const impacts = matchProducts(requirePart(answer, 'impacts'), products).map(toImpact);
    const summary = asJsonRecord(requirePart(answer, 'summary'));
    // The first total counts the products handed in, which `findSoldOut` limits to 30, not the
    // impacts in the answer. The other figures are the model's own and are not added up from
    // `impacts`, so the two can differ.
    return {
      location_id,
      analysis_period_days: days,
      impacts,
      summary: {
        total_products_affected: products.length,
        total_lost_revenue: numberIn(summary, 'total_lost_revenue') ?? 0,
        critical_products_count: numberIn(summary, 'critical_product_count') ?? 0,
        high_urgency_count: numberIn(summary, 'urgency_high') ?? 0,
      },
    };
  },
} satisfies Analysis<SoldOut, unknown>;

/**
 * Sent as part of the prompt. The names must stay the same as those that `result` and `toImpact`
 * read, or the figures are no longer found in the answer.
 */
const ANSWER_FORMAT = `{
  "impacts": [
    {
      "product_id": number,
      "product_name": "string",
      "lost_revenue": number,
      "stockout_frequency": number,
      "customer_impact_score": "HIGH|MEDIUM|LOW",
      "recovery_actions": []
    }
  ],
  "summary": {
    "total_lost_revenue": number,
    "critical_product_count": number,
    "urgency_high": number
  }
}`;

/**
 * Applied after sorting by loss, so the products with the smallest estimates are the ones dropped.
 */
const MAX_SENT_PRODUCTS = 30;
/** Number of latest sale lines from which the sales per day are calculated. */
const MAX_LATEST_LINES = 50;
/** The start of a stockout is not recorded, so the loss is calculated for one day. */
const DAYS_SOLD_OUT = 1;

type SoldOut = Awaited<ReturnType<typeof findSoldOut>>[number];

/**
 * One row per product. `empty_places` is at least 1 because of the HAVING condition, and
 * `toCandidate` rates 1 as LOW, 2 as MEDIUM and 3 or more as HIGH.
 */
type LatestSales = NamedProduct & {
  /** Number of locations without stock. */
  empty_places: number;
  /**
   * Stock units in the latest lines only, at most 50 of them, not in the whole period.
   */
  quantity: number;
  /**
   * Time of the oldest line among those counted in `quantity`, so that units and days cover the
   * same stretch.
   */
  first_sale: string;
  last_sale: string;
};

/** Products without stock at a location, with the estimated loss, the highest first. */
async function findSoldOut(scope: AnalysisScope) {
  const rows = await db.select<LatestSales>(
    productDetailsSql(latestSalesSql(scope), scope),
    analysisParameters(scope),
  );
  return rows
    .map(({ quantity, first_sale, last_sale, ...product }) => {
      // Adding 1 keeps the divisor above zero when there is a single sale. For 2.4 days between
      // the sales this gives 3 + 1 = 4 days; 20 units at a price of 12 then lose 20 / 4 * 12 = 60.
      const days = Math.ceil(daysBetween(first_sale, last_sale)) + 1;
      // A product without a price gets a loss of 0, so it sorts last and is the first to be cut.
      const lost = (quantity / days) * DAYS_SOLD_OUT * (product.selling_price ?? 0);
      return { ...product, lost_revenue: roundTo(lost, 0) };
    })
    .toSorted((a, b) => b.lost_revenue - a.lost_revenue)
    .slice(0, MAX_SENT_PRODUCTS);
}

/** Query for the latest sales of products without stock at some location. Products that never sold are left out. */
const latestSalesSql = (scope: AnalysisScope) => `
  SELECT product_id, MAX(empty_places) AS empty_places, SUM(units) AS quantity,
    MIN(sold_at) AS first_sale, MAX(sold_at) AS last_sale
  FROM (
    SELECT items.product_id, stock.empty_places, ${lineUnitsSql} AS units, ${saleTimeSql()} AS sold_at,
      ROW_NUMBER() OVER (PARTITION BY items.product_id ORDER BY sales.sale_date DESC, items.item_id DESC) AS age
    FROM (${productStockSql(scope)} HAVING empty_places > 0) AS stock
      CROSS JOIN pos_sale_items AS items ON items.product_id = stock.product_id
      CROSS JOIN pos_sales AS sales ON sales.sale_id = items.sale_id
    WHERE ${paidSalesSql(scope)}
  ) AS latest WHERE age <= ${MAX_LATEST_LINES} GROUP BY product_id`;

/** Short member names keep the prompt small. */
const toCandidate = (product: SoldOut) => ({
  id: product.product_id,
  name: product.product_name,
  sku: product.sku,
  cat: product.category,
  stockouts: product.empty_places,
  days: DAYS_SOLD_OUT,
  lost_rev: product.lost_revenue,
  impact: ['LOW', 'MEDIUM'][product.empty_places - 1] ?? 'HIGH',
  price: product.selling_price ?? 0,
});

function toImpact([product, answer]: [SoldOut, ModelAnswer]) {
  // Also the base of the recovery percentage, which is 2 for each 1000 lost, up to 25: a loss of
  // 5000 gives 10, and from 12500 on it stays at 25. Without an amount the percentage is 0.
  const lost = amountIn(answer, 'lost_revenue');
  return {
    ...namesOfProduct(product),
    lost_revenue: lost,
    stockout_frequency: amountIn(answer, 'stockout_frequency'),
    stockout_days: DAYS_SOLD_OUT,
    customer_impact_score: wordIn(answer, 'customer_impact_score', LEVELS),
    recovery_actions: textsIn(answer, 'recovery_actions'),
    recovery_potential_percentage: Math.min(25, ((lost ?? 0) / 1000) * 2),
  };
}
