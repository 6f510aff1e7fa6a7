import { settings } from '../../../config/settings.ts';
import { below } from '../../../lib/model/conditions.ts';
import type { AnyModel } from '../../../lib/model/model.ts';
import * as analysisCaches from '../../../model/analysisCaches.ts';
import { formatBusinessDateTime } from '../../../utils/businessTime.ts';
import { type AnalysisScope, DAY_MS } from './analysisSql.ts';

/** Cache table of an analysis, and the column of its results. */
export interface CacheColumn {
  model: AnyModel;
  column: string;
}

/**
 * Cached result of an analysis, if there is a current one. An error of the cache is only logged: the analysis then runs
 * again, at the cost of another request to the language model.
 */
export async function readCachedResult<Result>({ model, column }: CacheColumn, cache_key: string) {
  if (!settings.aiReportCache.enabled) return undefined;
  try {
    const row = await model.findOne({ where: { cache_key } });
    if (!row || row.expires_at >= formatBusinessDateTime()) return row?.[column] as Result | undefined;
    await model.destroy({ cache_key });
  } catch (error) {
    console.error('Error fetching a cached analysis:', error);
  }
}

export async function cacheResult(
  { model, column }: CacheColumn,
  cache_key: string,
  { days, ...scope }: AnalysisScope,
  result: unknown,
) {
  const { enabled, ttl } = settings.aiReportCache;
  if (!enabled) return;
  const expires_at = formatBusinessDateTime(new Date(Date.now() + ttl * DAY_MS));
  try {
    // `upsert` ignores values for which the table has no column.
    const row = { ...scope, historical_days: days, analysis_days: days, expires_at, [column]: result };
    await model.upsert({ ...row, cache_key });
  } catch (error) {
    console.error('Error caching an analysis:', error);
  }
}

/** Deletes expired results, which are otherwise deleted only when the same analysis is requested again. */
export async function deleteExpiredResults(): Promise<void> {
  const isOld = { expires_at: below(formatBusinessDateTime()) };
  for (const model of Object.values<AnyModel>(analysisCaches)) await model.destroy(isOld);
}
