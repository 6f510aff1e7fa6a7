/*
 * Calculates revenue, profit, margin and velocity of the sold products and adds a rating from the
 * language model to each. `findPerformance` returns all products with revenue, sorted by it, and
 * the prompt takes the first ones from that list. `result` then goes through the full list again,
 * so the output keeps the order of the query and contains products without a rating as well. A
 * missing `performance` part is an error, whereas `insights` may be absent.
 */
import { roundMoney, roundTo } from '../../../../shared/amounts.ts';
import { db } from '../../../lib/database.ts';
import { ProductPerformanceCache } from '../../../model/analysisCaches.ts';
import { asJsonRecord } from '../../../utils/input.ts';
import { lineProfitSql, lineUnitsSql } from '../reportSql.ts';
import type { Analysis } from './analysisService.ts';
import {
  type AnalysisScope,
  analysisParameters,
  type NamedProduct,
  namesOfProduct,
  paidLinesSql,
  productDetailsSql,
} from './analysisSql.ts';
import { type ModelAnswer, matchProducts, numberIn, requirePart, textIn, wordIn } from './modelAnswer.ts';

/** Rates products by profit and sales velocity. */
export const productPerformance = {
  name: 'product_performance',
  filters: ['location_id', 'category_id'],
  days: { usual: 365, name: 'historical_days' },
  cache: { model: ProductPerformanceCache, column: 'performance_data' },
  find: findPerformance,
  nothing: 'Error generating performance analysis: Insufficient performance data for analysis',
  question:
    products => `Analyze product performance for ${products.slice(0, MAX_SENT_PRODUCTS).length} products.

Data: ${JSON.stringify(products.slice(0, MAX_SENT_PRODUCTS))}

Return JSON:
${ANSWER_FORMAT}

Classify: STAR (high profit+velocity), WINNER (high profit), AVERAGE (moderate), DUD (low profit+velocity).`,
  result(answer, products, { location_id = null, category_id = null, days }) {
    // The keys are the product objects themselves. The lookup below works because `matchProducts`
    // returns the same objects that it was given; copies would find no rating.
    const ratings = new Map(matchProducts(requirePart(answer, 'performance'), products));
    return {
      location_id,
      category_id,
      historical_period_days: days,
      products: products.map(product => {
        // A product that was not sent, or that the model skipped, gets an empty record and thus
        // the defaults: AVERAGE, 0, 0 and an empty text.
        const rating = ratings.get(product) ?? {};
        return {
          ...product,
          star_rating: wordIn(rating, 'star_rating', RATINGS) ?? 'AVERAGE',
          profit_contribution_pct: numberIn(rating, 'profit_contribution') ?? 0,
          roi_score: numberIn(rating, 'roi_score') ?? 0,
          recommendation: textIn(rating, 'recommendation') ?? '',
        };
      }),
      insights: answer.insights ? toInsights(asJsonRecord(answer.insights)) : undefined,
    };
  },
} satisfies Analysis<Performance, unknown>;

/** Number of products that the language model rates. The others are listed with a default rating. */
const MAX_SENT_PRODUCTS = 50;
const RATINGS = ['STAR', 'WINNER', 'AVERAGE', 'DUD'] as const;

/**
 * `profit_contribution` is returned as `profit_contribution_pct`, beside the `revenue_pct` that is
 * calculated here.
 */
const ANSWER_FORMAT = `{
  "performance": [
    {
      "product_id": number,
      "product_name": "string",
      "star_rating": "STAR|WINNER|AVERAGE|DUD",
      "profit_contribution": number,
      "roi_score": number,
      "recommendation": "string"
    }
  ],
  "insights": {
    "star_count": number,
    "dud_count": number,
    "top_profit_driver": "string",
    "resource_allocation_impact": "string"
  }
}`;

const toInsights = (insights: ModelAnswer) => ({
  star_count: numberIn(insights, 'star_count'),
  dud_count: numberIn(insights, 'dud_count'),
  top_profit_driver: textIn(insights, 'top_profit_driver'),
  resource_allocation_impact: textIn(insights, 'resource_allocation_impact'),
});

/**
 * Derived from the query function, so a member added there goes both into the prompt and into the
 * response.
 */
type Performance = Awaited<ReturnType<typeof findPerformance>>[number];

/**
 * Has to stay a function declaration, because `productPerformance` refers to it above, while the
 * module loads. A constant would not be initialised by then.
 */
async function findPerformance(scope: AnalysisScope) {
  const sold = `SELECT items.product_id, COUNT(DISTINCT items.sale_id) AS order_count,
      SUM(${lineUnitsSql}) AS quantity, SUM(items.line_total) AS revenue, SUM(${lineProfitSql}) AS profit,
      SUM(items.line_total - COALESCE(items.tax, 0)) AS revenue_before_tax
    FROM ${paidLinesSql(scope)} GROUP BY items.product_id`;
  const rows = await db.select<
    NamedProduct & Record<'order_count' | 'quantity' | 'revenue' | 'profit' | 'revenue_before_tax', number>
  >(
    `${productDetailsSql(sold, scope)} AND found.revenue > 0 ORDER BY found.revenue DESC, found.product_id`,
    analysisParameters(scope),
  );
  // Sum of the listed products only. With a category in the scope, `revenue_pct` is thus the share
  // within that category. It cannot be 0 if there are rows, because the query demands revenue
  // above 0.
  const total = rows.reduce((sum, { revenue }) => sum + revenue, 0);
  return rows.map(product => {
    const { order_count, quantity, revenue, profit, revenue_before_tax } = product;
    // For a revenue of 116, of which 100 is before tax, and a profit of 30, the margin is 30 %. If
    // all products together brought 464, `revenue_pct` is 25. A quantity of 73 in 365 days gives a
    // velocity of 0.2 a day.
    return {
      ...namesOfProduct(product),
      revenue,
      profit: roundMoney(profit),
      margin: revenue_before_tax ? roundTo((profit / revenue_before_tax) * 100, 2) : 0,
      quantity,
      order_count,
      revenue_pct: roundTo((revenue / total) * 100, 2),
      velocity: roundTo(quantity / scope.days, 2),
    };
  });
}
