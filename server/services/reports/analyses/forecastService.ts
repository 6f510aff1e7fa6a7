/*
 * Forecasts demand by sending the monthly sales of the leading products to the language model and
 * combining its quantities with the stock from the database. `find` supplies the products,
 * `toInput` shortens them for the prompt, and `toForecast` turns each matched entry of the answer
 * into a result. Reorder figures and days of inventory are calculated here from the 30-day
 * forecast, while risk, confidence and the summary counts come from the model. A null `available`
 * marks a service through all these steps.
 */
import { roundTo } from '../../../../shared/amounts.ts';
import { ForecastCache } from '../../../model/analysisCaches.ts';
import { asJsonRecord } from '../../../utils/input.ts';
import type { Analysis } from './analysisService.ts';
import { namesOfProduct } from './analysisSql.ts';
import {
  amountIn,
  LEVELS,
  type ModelAnswer,
  matchProducts,
  numberIn,
  requirePart,
  wordIn,
} from './modelAnswer.ts';
import { findLeadingProducts, type MonthlySales, olderQuantity } from './monthlySales.ts';

/** Forecasts the demand for the best-selling products and compares it with their stock. */
export const demandForecast = {
  name: 'forecast',
  days: { usual: 365, name: 'historical_days' },
  cache: { model: ForecastCache, column: 'forecast_data' },
  async find(scope) {
    const products = await findLeadingProducts(scope, 'found.total');
    // A service has no stock, so it neither runs out nor is reordered.
    const noStock = { on_hand: null, available: null };
    // The query reports 0 for a product without a stock row, so without this step a service would
    // look like a product that has run out. Null also removes `inv` from the prompt, since
    // `JSON.stringify` omits undefined members.
    return products.map(product => (product.item_type === 'service' ? { ...product, ...noStock } : product));
  },
  nothing: 'Error generating demand forecast: Insufficient historical data for demand forecasting',
  question: products => `Forecast demand for ${products.length} products from historical data.

Data: ${JSON.stringify(products.map(toInput))}

Return JSON:
${ANSWER_FORMAT}

Extrapolate from avg_monthly and trend. Risk: STOCKOUT when the forecast exceeds inv times 1.5, OVERSTOCK when inv exceeds the forecast times 3, else OK. Without inv it is a service: always OK.`,
  result(answer, products, { location_id = null, days }) {
    // An answer without this part throws, and so nothing is cached. Products that the model
    // skipped are missing from the forecasts and from `total_products_analyzed`.
    const forecasts = matchProducts(requirePart(answer, 'forecasts'), products).map(toForecast);
    const summary = asJsonRecord(requirePart(answer, 'summary'));
    return {
      location_id,
      historical_period_days: days,
      forecasts,
      summary: {
        total_products_analyzed: forecasts.length,
        products_with_stockout_risk: numberIn(summary, 'stockout_count') ?? 0,
        products_with_overstock_risk: numberIn(summary, 'overstock_count') ?? 0,
      },
    };
  },
} satisfies Analysis<MonthlySales, unknown>;

/**
 * The member names must match those read in `toForecast` and `result`. The returned `product_name`
 * is not used; names come from the database.
 */
const ANSWER_FORMAT = `{
  "forecasts": [{"product_id": number, "product_name": "string", "forecast_30": number, "forecast_60": number, "forecast_90": number, "confidence": "HIGH|MEDIUM|LOW", "risk": "STOCKOUT|OVERSTOCK|OK"}],
  "summary": {"stockout_count": number, "overstock_count": number}
}`;

/** Short member names keep the prompt small. */
const toInput = (product: MonthlySales) => ({
  id: product.product_id,
  name: product.product_name,
  sku: product.sku,
  cat: product.category,
  months: product.months,
  total: product.total,
  avg_monthly: product.total / product.months,
  recent_avg: product.recent_quantity,
  trend: trendOf(product),
  inv: product.available ?? undefined,
});

/**
 * Compares the recent mean with the earlier one, with a tolerance of 10 %. If the older mean is
 * 10, then 12 is UP, 10.5 is FLAT and 8 is DOWN. With three months of sales or fewer the older
 * mean is 0, so any positive recent quantity is UP.
 */
function trendOf(product: MonthlySales) {
  const older = olderQuantity(product);
  if (product.recent_quantity > older * 1.1) return 'UP';
  return product.recent_quantity < older * 0.9 ? 'DOWN' : 'FLAT';
}

/**
 * Leaves out OK, so that this answer becomes null and gives an empty list of risks.
 */
const RISKS = ['STOCKOUT', 'OVERSTOCK'] as const;

function toForecast([product, answer]: [MonthlySales, ModelAnswer]) {
  const next30Days = amountIn(answer, 'forecast_30');
  const { available } = product;
  const risk = available === null ? undefined : wordIn(answer, 'risk', RISKS);
  // Rounds before `Math.ceil`, because 25 * 1.2 is slightly more than 30 in floating point.
  const reorderPoint =
    available === null || next30Days === null ? null : Math.ceil(roundTo(next30Days * 1.2, 6));
  // For a 30-day forecast of 25 and 12 available, the reorder point is 30, the recommended
  // quantity 30 - 12 = 18, and the stock lasts 12 / (25 / 30) = 14.4, rounded to 14 days. With 40
  // available the quantity is 0 rather than -10.
  return {
    ...namesOfProduct(product),
    current_inventory: product.on_hand,
    available_inventory: available,
    forecast_30_days: during(30, next30Days),
    forecast_60_days: during(60, amountIn(answer, 'forecast_60')),
    forecast_90_days: during(90, amountIn(answer, 'forecast_90')),
    confidence: wordIn(answer, 'confidence', LEVELS),
    risk_indicators: risk ? [`${risk}_RISK` as const] : [],
    days_of_inventory:
      available !== null && next30Days && next30Days > 0 ? roundTo(available / (next30Days / 30), 0) : null,
    reorder_point: reorderPoint,
    recommended_reorder_quantity:
      available === null || reorderPoint === null ? null : Math.max(0, roundTo(reorderPoint - available, 6)),
    historical_avg_monthly_sales: product.total / product.months,
  };
}

/**
 * The quantity covers the whole span, not a month: 90 units in 60 days are 1.5 a day. A missing
 * forecast stays null instead of appearing as no demand.
 */
const during = (days: number, quantity: number | null) => ({
  predicted_quantity: quantity,
  daily_average: quantity === null ? null : quantity / days,
});
