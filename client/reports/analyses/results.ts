import type { crossSell } from '../../../server/services/reports/analyses/crossSellService.ts';
import type { demandForecast } from '../../../server/services/reports/analyses/forecastService.ts';
import type { priceOptimization } from '../../../server/services/reports/analyses/priceOptimizationService.ts';
import type { productPerformance } from '../../../server/services/reports/analyses/productPerformanceService.ts';
import type { slowMoving } from '../../../server/services/reports/analyses/slowMovingService.ts';
import type { stockoutImpact } from '../../../server/services/reports/analyses/stockoutImpactService.ts';
import type { Serialized } from '../../shell/records/apiTypes.ts';
import type { CrossSellOffer } from './crossSellOffers.ts';

type ResultOf<Analysis extends { result: (...given: never[]) => unknown }> = Serialized<
  ReturnType<Analysis['result']>
> & { generated_at: string };

/** Response of each analysis, under the key of its texts. */
export interface AnalysisResults {
  demandForecasting: ResultOf<typeof demandForecast>;
  stockOutImpact: ResultOf<typeof stockoutImpact>;
  priceOptimization: ResultOf<typeof priceOptimization>;
  productPerformance: ResultOf<typeof productPerformance>;
  slowMoving: ResultOf<typeof slowMoving>;
  crossSell: ResultOf<typeof crossSell>;
}

/** Table row of each analysis. */
export interface AnalysisRows {
  demandForecasting: AnalysisResults['demandForecasting']['forecasts'][number];
  stockOutImpact: AnalysisResults['stockOutImpact']['impacts'][number];
  priceOptimization: AnalysisResults['priceOptimization']['recommendations'][number];
  productPerformance: AnalysisResults['productPerformance']['products'][number];
  slowMoving: AnalysisResults['slowMoving']['alerts'][number];
  crossSell: CrossSellOffer;
}
