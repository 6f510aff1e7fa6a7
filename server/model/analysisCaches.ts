import { dateTime, integer, largeJson, text } from '../lib/model/columns.ts';
import { defineModel } from '../lib/model/model.ts';
import type { Columns } from '../lib/model/types.ts';

/** Defines a cache table for the results of an analysis, with one row for each combination of its parameters. */
function defineCache<P extends Columns, R extends Columns>(
  name: string,
  { table, parameters, result }: { table: string; parameters: P; result: R },
) {
  return defineModel(name, {
    table,
    key: 'cache_id',
    columns: { ...parameters, ...result, cache_key: text(500), expires_at: dateTime() },
    unique: [['cache_key']],
    indexes: [
      ['company_id'],
      ['expires_at'],
      { name: `ix_${table}_parameters`, columns: Object.keys(parameters) },
    ],
  });
}

/** Scope of an analysis. Null for the location, product or category means all of them. */
const scope = {
  company_id: integer().references('Company'),
  location_id: integer().nullable().references('Location'),
  product_id: integer().nullable().references('Product'),
  category_id: integer().nullable().references('Category'),
};

export const ForecastCache = defineCache('aiReportCache', {
  table: 'forecast_cache',
  parameters: { ...scope, historical_days: integer().default(365).min(1).max(1095) },
  result: { forecast_data: largeJson() },
});

export const PriceOptimizationCache = defineCache('PriceOptimizationCache', {
  table: 'price_optimization_cache',
  parameters: scope,
  result: { optimization_data: largeJson() },
});

export const SlowMovingCache = defineCache('SlowMovingCache', {
  table: 'slow_moving_cache',
  parameters: { ...scope, analysis_days: integer().default(180) },
  result: { alert_data: largeJson() },
});

export const StockoutImpactCache = defineCache('StockoutImpactCache', {
  table: 'stockout_impact_cache',
  parameters: { ...scope, analysis_days: integer().default(90).min(1).max(365) },
  result: { impact_data: largeJson() },
});

export const CrossSellCache = defineCache('CrossSellCache', {
  table: 'cross_sell_cache',
  parameters: { ...scope, historical_days: integer().default(365) },
  result: { cross_sell_data: largeJson() },
});

/** This analysis compares products, so it is never limited to one. */
const { product_id: _, ...scopeOfMany } = scope;

export const ProductPerformanceCache = defineCache('ProductPerformanceCache', {
  table: 'product_performance_cache',
  parameters: { ...scopeOfMany, historical_days: integer().default(365).min(1).max(1095) },
  result: { performance_data: largeJson() },
});
