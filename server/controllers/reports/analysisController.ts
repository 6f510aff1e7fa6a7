/*
 * Builds the report endpoints that run an analysis for a company or for one product of it. The
 * controllers hold no request logic of their own: they pair an analysis service with texts and
 * hand both to `analysisHandler` or `productAnalysisHandler`, which read the scope, run the
 * analysis and record the view. The `troubles` tables decide how a language model failure is
 * answered: a cause with a text gives status 400 and that text, a cause without one gives 500 and
 * the general failure message. Product endpoints also supply `ownPart`, whose result is laid over
 * the full analysis result.
 */
import { HttpError } from '../../lib/errors.ts';
import { API_KEY_MISSING } from '../../services/openaiService.ts';
import { crossSell } from '../../services/reports/analyses/crossSellService.ts';
import { demandForecast } from '../../services/reports/analyses/forecastService.ts';
import { priceOptimization } from '../../services/reports/analyses/priceOptimizationService.ts';
import { productPerformance } from '../../services/reports/analyses/productPerformanceService.ts';
import { slowMoving } from '../../services/reports/analyses/slowMovingService.ts';
import { stockoutImpact } from '../../services/reports/analyses/stockoutImpactService.ts';
import { failureTexts } from '../handler.ts';
import { analysisHandler, productAnalysisHandler } from './analysisHandlers.ts';

/**
 * Covers the three causes that concern the request to the model. `keyMissing` and `unreadable`
 * stay without a text, so unless a caller adds them they end in status 500 with the general
 * message.
 */
const requestTroubleTexts = (text: string) => ({ keyRefused: text, switchedOff: text, unreachable: text });
/**
 * Gives all five causes the same text, so a caller that wants a separate one for `keyMissing` must
 * put it after this spread.
 */
const allTroubleTexts = (text: string) => ({
  ...requestTroubleTexts(text),
  keyMissing: text,
  unreadable: text,
});

/** The row of one product. The language model may have left it out. */
function requireProductRow<Row extends { product_id: number }>(rows: Row[], key: number, what: string): Row {
  // Runs on the finished analysis and before the view is recorded, so a product without a row
  // gives status 400 and leaves no entry in the activity log.
  const row = rows.find(({ product_id }) => product_id === key);
  if (row) return row;
  throw new HttpError(400, `Insufficient data to generate ${what} for this product`);
}

/**
 * Has no final period because callers complete the sentence, either with a period or with " in
 * settings.".
 */
const CHECK_KEY = 'Error connecting to AI service. Please check your OpenAI API key configuration';

/**
 * `keyMissing` follows the spread and so replaces the connection text for that one cause. The
 * product endpoint has no `troubles`, so a model failure there gives 500 with its general message.
 */
export const ForecastController = {
  generateForecast: analysisHandler(demandForecast, {
    entityType: 'forecast',
    activity: 'Demand forecast generated',
    ...failureTexts('generate forecast', 'generating forecast'),
    troubles: {
      ...allTroubleTexts(`${CHECK_KEY} in settings.`),
      keyMissing: `Error generating demand forecast: ${API_KEY_MISSING}`,
    },
  }),
  getProductForecast: productAnalysisHandler(demandForecast, {
    entityType: 'forecast',
    activity: 'Product forecast viewed',
    found: 'Product forecast retrieved successfully',
    ...failureTexts('get product forecast', 'retrieving product forecast'),
    // `forecast` is a new key, so the response carries this row beside the complete `forecasts`
    // list.
    ownPart: (result, key) => ({ forecast: requireProductRow(result.forecasts, key, 'forecast') }),
  }),
};

/**
 * A missing key gets the same connection text as the other causes here, since nothing overrides
 * the spread.
 */
export const PriceOptimizationController = {
  generateRecommendations: analysisHandler(priceOptimization, {
    entityType: 'price_optimization',
    activity: 'Price optimization generated',
    ...failureTexts('generate price optimization', 'generating price optimization'),
    troubles: allTroubleTexts('Error connecting to AI service. Check OpenAI API key in settings.'),
  }),
  getProductRecommendation: productAnalysisHandler(priceOptimization, {
    entityType: 'price_optimization_product',
    activity: 'Price recommendation viewed',
    found: 'Product price recommendation retrieved successfully',
    ...failureTexts('get product price recommendation', 'retrieving price recommendation'),
    // As with forecasts, the single `recommendation` is added and the full `recommendations` list
    // stays in the data.
    ownPart: (result, key) => ({
      recommendation: requireProductRow(result.recommendations, key, 'recommendation'),
    }),
  }),
};

/**
 * `keyMissing` shows the bare `API_KEY_MISSING` text, while an unreadable answer keeps the
 * connection text from the spread.
 */
export const CrossSellController = {
  generate: analysisHandler(crossSell, {
    entityType: 'cross_sell',
    activity: 'Cross-sell analysis generated',
    ...failureTexts('generate cross-sell', 'generating cross-sell analysis'),
    troubles: {
      ...allTroubleTexts('Error connecting to AI service. Check OpenAI API key.'),
      keyMissing: API_KEY_MISSING,
    },
  }),
  getProduct: productAnalysisHandler(crossSell, {
    entityType: 'cross_sell_product',
    activity: 'Cross-sell viewed',
    found: 'Cross-sell suggestions retrieved successfully',
    ...failureTexts('get product cross-sell', 'retrieving cross-sell suggestions'),
    // Uses the same key as the full result and therefore replaces the full list. For product 7,
    // the pairs 7-9 and 3-7 stay and 3-9 is dropped, because the product may stand on either side.
    // No match gives an empty list, not an error.
    ownPart: (result, key) => ({
      suggestions: result.suggestions.filter(offer => [offer.product_a, offer.product_b].includes(key)),
    }),
  }),
};

/**
 * `unreadable` has no text, so an answer that cannot be read gives 500 with the general message,
 * while the four other causes give 400.
 */
export const ProductPerformanceController = {
  generateAnalysis: analysisHandler(productPerformance, {
    entityType: 'product_performance',
    activity: 'Product performance analysis generated',
    ...failureTexts('generate analysis', 'generating analysis'),
    troubles: {
      ...requestTroubleTexts(`${CHECK_KEY}.`),
      keyMissing: `Error generating performance analysis: ${API_KEY_MISSING}`,
    },
  }),
};

/**
 * Without `troubles`, each model failure gives 500 and the message below, whatever its cause.
 */
export const SlowMovingController = {
  getAlerts: analysisHandler(slowMoving, {
    entityType: 'slow_moving',
    activity: 'Slow-moving alerts generated',
    log: 'Generate slow-moving alerts error:',
    message: 'Failed to generate slow-moving alerts',
  }),
};

/**
 * Treats causes like the product performance analysis: four with a text and status 400,
 * `unreadable` with the general message and 500.
 */
export const StockoutImpactController = {
  generateAnalysis: analysisHandler(stockoutImpact, {
    entityType: 'stockout_impact',
    activity: 'Stockout impact analysis generated',
    ...failureTexts('generate analysis', 'generating analysis'),
    troubles: {
      ...requestTroubleTexts(`${CHECK_KEY} in settings.`),
      keyMissing: `Error generating impact analysis: ${API_KEY_MISSING}`,
    },
  }),
};
