import { settings } from '../../../config/settings.ts';
import { below } from '../../../lib/model/conditions.ts';
import type { AnyModel } from '../../../lib/model/model.ts';
import * as analysisCaches from '../../../model/analysisCaches.ts';
import { formatBusinessDateTime } from '../../../utils/businessTime.ts';
import { type AnalysisScope, DAY } from './analysisSales.ts';

/** Where the results of an analysis are kept. */
export interface CachePlace {
  model: AnyModel;
  column: string;
}

/** The kept result, or none. Without its cache an analysis works all the same, and costs another question. */
export async function readKeptResult<Result>({ model, column }: CachePlace, cache_key: string) {
  if (!settings.aiReportCache.enabled) return undefined;
  try {
    const row = await model.findOne({ where: { cache_key } });
    if (!row || row.expires_at >= formatBusinessDateTime()) return row?.[column] as Result | undefined;
    await model.destroy({ cache_key });
  } catch (error) {
    console.error('Error fetching a cached analysis:', error);
  }
}

export async function keepResult(
  { model, column }: CachePlace,
  cache_key: string,
  { days, ...scope }: AnalysisScope,
  result: unknown,
) {
  const { enabled, ttl } = settings.aiReportCache;
  if (!enabled) return;
  const expires_at = formatBusinessDateTime(new Date(Date.now() + ttl * DAY));
  try {
    // Each table takes what it has a column for.
    const row = { ...scope, historical_days: days, analysis_days: days, expires_at, [column]: result };
    await model.upsert({ ...row, cache_key });
  } catch (error) {
    console.error('Error caching an analysis:', error);
  }
}

/** Lets go of the results that have expired, and that nobody has asked for since. */
export async function forgetOldResults(): Promise<void> {
  const isOld = { expires_at: below(formatBusinessDateTime()) };
  for (const model of Object.values<AnyModel>(analysisCaches)) await model.destroy(isOld);
}
