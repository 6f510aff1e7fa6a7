import type { crossSell } from '../../../server/services/reports/analyses/crossSellService.ts';
import type { demandForecast } from '../../../server/services/reports/analyses/forecastService.ts';
import type { priceOptimization } from '../../../server/services/reports/analyses/priceOptimizationService.ts';
import type { productPerformance } from '../../../server/services/reports/analyses/productPerformanceService.ts';
import type { slowMoving } from '../../../server/services/reports/analyses/slowMovingService.ts';
import type { stockoutImpact } from '../../../server/services/reports/analyses/stockoutImpactService.ts';
import type { Served } from '../../shell/records/served.ts';

/** What an analysis answers. */
type ResultOf<Analysis extends { result: (...given: never[]) => unknown }> = Served<
  ReturnType<Analysis['result']>
> & { generated_at: string };

export type DemandForecast = ResultOf<typeof demandForecast>;
export type Forecast = DemandForecast['forecasts'][number];

export type PriceAdvice = ResultOf<typeof priceOptimization>;
export type Recommendation = PriceAdvice['recommendations'][number];

export type Performance = ResultOf<typeof productPerformance>;
export type RatedProduct = Performance['products'][number];

export type SlowStock = ResultOf<typeof slowMoving>;
export type SlowProduct = SlowStock['alerts'][number];

export type StockoutImpact = ResultOf<typeof stockoutImpact>;
export type Impact = StockoutImpact['impacts'][number];

export type CrossSell = ResultOf<typeof crossSell>;
export type Suggestion = CrossSell['suggestions'][number];
export type Bundle = CrossSell['bundles'][number];
