import { dateTime, integer, largeJson, text } from '../lib/model/columns.ts';
import { defineModel } from '../lib/model/model.ts';
import { belongsTo, type Relations } from '../lib/model/relations.ts';
import type { Columns } from '../lib/model/types.ts';

/** Keeps what an analysis has found, one row for each choice of its parameters, until it expires. */
function defineCache<P extends Columns, R extends Columns, Links extends Relations>(
  name: string,
  { table, parameters, result, relations }: { table: string; parameters: P; result: R; relations: Links },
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
    relations,
  });
}

/** What an analysis looks at. Without a location, product or category it is all of them. */
const scope = {
  company_id: integer().references('companies'),
  location_id: integer().nullable().references('locations'),
  product_id: integer().nullable().references('products'),
  category_id: integer().nullable().references('categories'),
};
const relations = {
  company: belongsTo('Company', 'company_id'),
  location: belongsTo('Location', 'location_id'),
  product: belongsTo('Product', 'product_id'),
  category: belongsTo('Category', 'category_id'),
};

export const ForecastCache = defineCache('ForecastCache', {
  table: 'forecast_cache',
  parameters: { ...scope, historical_days: integer().default(365).min(1).max(1095) },
  result: { forecast_data: largeJson() },
  relations,
});

export const PriceOptimizationCache = defineCache('PriceOptimizationCache', {
  table: 'price_optimization_cache',
  parameters: scope,
  result: { optimization_data: largeJson() },
  relations,
});

export const SlowMovingCache = defineCache('SlowMovingCache', {
  table: 'slow_moving_cache',
  parameters: { ...scope, analysis_days: integer().default(180) },
  result: { alert_data: largeJson() },
  relations,
});

export const StockoutImpactCache = defineCache('StockoutImpactCache', {
  table: 'stockout_impact_cache',
  parameters: { ...scope, analysis_days: integer().default(90).min(1).max(365) },
  result: { impact_data: largeJson() },
  relations,
});

export const CrossSellCache = defineCache('CrossSellCache', {
  table: 'cross_sell_cache',
  parameters: { ...scope, historical_days: integer().default(365) },
  result: { cross_sell_data: largeJson() },
  relations,
});

/** This analysis compares products, so it is never limited to one. */
const { company_id, location_id, category_id } = scope;
const { company, location, category } = relations;

export const ProductPerformanceCache = defineCache('ProductPerformanceCache', {
  table: 'product_performance_cache',
  parameters: {
    company_id,
    location_id,
    category_id,
    historical_days: integer().default(365).min(1).max(1095),
  },
  result: { performance_data: largeJson() },
  relations: { company, location, category },
});

export const analysisCaches = [
  ForecastCache,
  PriceOptimizationCache,
  SlowMovingCache,
  StockoutImpactCache,
  CrossSellCache,
  ProductPerformanceCache,
];
