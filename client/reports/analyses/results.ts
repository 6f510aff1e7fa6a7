import type { crossSell } from '../../../server/services/reports/analyses/crossSellService.ts';
import type { demandForecast } from '../../../server/services/reports/analyses/forecastService.ts';
import type { priceOptimization } from '../../../server/services/reports/analyses/priceOptimizationService.ts';
import type { productPerformance } from '../../../server/services/reports/analyses/productPerformanceService.ts';
import type { slowMoving } from '../../../server/services/reports/analyses/slowMovingService.ts';
import type { stockoutImpact } from '../../../server/services/reports/analyses/stockoutImpactService.ts';
import type { Served } from '../../shell/records/served.ts';
import type { Offer } from './offers.ts';

type ResultOf<Analysis extends { result: (...given: never[]) => unknown }> = Served<
  ReturnType<Analysis['result']>
> & { generated_at: string };

/** Response of each analysis, under the key of its texts. */
export interface Results {
  demandForecasting: ResultOf<typeof demandForecast>;
  stockOutImpact: ResultOf<typeof stockoutImpact>;
  priceOptimization: ResultOf<typeof priceOptimization>;
  productPerformance: ResultOf<typeof productPerformance>;
  slowMoving: ResultOf<typeof slowMoving>;
  crossSell: ResultOf<typeof crossSell>;
}

/** Table row of each analysis. */
export interface Rows {
  demandForecasting: Results['demandForecasting']['forecasts'][number];
  stockOutImpact: Results['stockOutImpact']['impacts'][number];
  priceOptimization: Results['priceOptimization']['recommendations'][number];
  productPerformance: Results['productPerformance']['products'][number];
  slowMoving: Results['slowMoving']['alerts'][number];
  crossSell: Offer;
}
