/*
 * Sends prices, costs and monthly quantities of the leading products to the language model and
 * returns its recommended prices beside the current ones. `priceOf` supplies the current price for
 * both the prompt and the result, so the two agree. The period has no request parameter and is
 * therefore not part of the cache key: results cached before a change of its length would still be
 * found.
 */
import { PriceOptimizationCache } from '../../../model/analysisCaches.ts';
import { asJsonRecord } from '../../../utils/input.ts';
import type { Analysis } from './analysisService.ts';
import { namesOfProduct } from './analysisSql.ts';
import { amountIn, matchProducts, numberIn, textIn } from './modelAnswer.ts';
import { findLeadingProducts, type MonthlySales } from './monthlySales.ts';

/** Recommends prices for the products with the highest recent revenue. */
export const priceOptimization = {
  name: 'priceopt',
  days: { usual: 365 },
  cache: { model: PriceOptimizationCache, column: 'optimization_data' },
  // This text goes into ORDER BY, so it can use only the names `products` and `found` of the
  // surrounding query. Its price follows the same rule as `priceOf`.
  find: scope =>
    findLeadingProducts(
      scope,
      'COALESCE(NULLIF(products.selling_price, 0), found.avg_price) * found.recent_quantity',
    ),
  nothing: 'Insufficient historical data for price optimization',
  question: products => `Recommend selling prices that maximise profit without losing sales.
Data: ${JSON.stringify(products.map(toSnapshot))}
Return JSON only:
${ANSWER_FORMAT}`,
  result(answer, products) {
    // Neither part is required here, unlike in the forecast. Without a list of recommendations the
    // result is an empty list, which is cached too.
    const summary = asJsonRecord(answer.summary);
    return {
      recommendations: matchProducts(answer.recommendations, products).map(([product, advice]) => ({
        ...namesOfProduct(product),
        current_price: priceOf(product),
        recommended_price: amountIn(advice, 'recommended_price'),
        expected_revenue_change_pct: numberIn(advice, 'expected_revenue_change_pct'),
        elasticity_estimate: numberIn(advice, 'elasticity_estimate'),
        note: textIn(advice, 'note'),
      })),
      summary: {
        avg_change_pct: numberIn(summary, 'avg_change_pct'),
        underpriced_count: numberIn(summary, 'underpriced_count'),
      },
    };
  },
} satisfies Analysis<MonthlySales, unknown>;

const ANSWER_FORMAT = `{
  "recommendations": [{"product_id": number, "product_name": "string", "current_price": number, "recommended_price": number, "expected_revenue_change_pct": number, "elasticity_estimate": number, "note": "<=120 chars"}],
  "summary": {"avg_change_pct": number, "underpriced_count": number}
}`;

/**
 * Uses `||` because a price of 0 counts as missing, just like null; `??` would keep the 0.
 */
const priceOf = ({ selling_price, avg_price }: MonthlySales) => selling_price || avg_price;

/** Short member names keep the prompt small. */
const toSnapshot = (product: MonthlySales) => ({
  id: product.product_id,
  name: product.product_name,
  sku: product.sku,
  price: priceOf(product),
  cost: product.cost_price ?? 0,
  avg_price: product.avg_price,
  recent_price: product.recent_price,
  avg_qty_mo: product.total / product.months,
  recent_qty_mo: product.recent_quantity,
  margin: marginOf(product),
});

/** Margin per unit. Uses the average price of the sales if the selling price or the cost is missing. */
function marginOf({ selling_price, cost_price, avg_price }: MonthlySales) {
  // With a selling price of 10, a cost of 6 and an average of 9, the margin is 10 - 6 = 4. Without
  // a selling price it is 9 - 6 = 3, and without a cost it is the full 9.
  return (selling_price && cost_price ? selling_price : avg_price) - (cost_price ?? 0);
}
