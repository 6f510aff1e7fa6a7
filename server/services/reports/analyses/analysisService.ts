import { db } from '../../../lib/database.ts';
import { HttpError } from '../../../lib/errors.ts';
import { FairSemaphore } from '../../../lib/fairSemaphore.ts';
import { chatCompletion, type LanguageModelTrouble } from '../../openaiService.ts';
import { type CacheColumn, cacheResult, readCachedResult } from './analysisCache.ts';
import type { AnalysisScope } from './analysisSql.ts';
import type { ModelAnswer } from './modelAnswer.ts';

/** Filters that nearly every analysis accepts. */
export const FILTERS = ['location_id', 'product_id', 'category_id'] as const;

/** Parameters of an analysis that a request can set. */
export interface AnalysisChoices {
  filters?: readonly (typeof FILTERS)[number][];
  /** Default length of the period, and the request parameter that changes it, if there is one. */
  days: { usual: number; name?: 'historical_days' | 'analysis_days' };
  /** Request parameters that set thresholds in days. */
  limits?: readonly string[];
}

/**
 * Definition of an analysis: the data it reads, the prompt for the language model, and the conversion of the answer.
 */
export interface Analysis<Found, Result> extends AnalysisChoices {
  /** Prefix of its keys in the cache. */
  name: string;
  cache: CacheColumn;
  find: (scope: AnalysisScope) => Promise<Found[]>;
  /** Refusal if no data was found, or an answer to use instead of that of the language model. */
  nothing: string | ModelAnswer;
  /** True if the result without data is cached as well. */
  keepsNothing?: boolean;
  question: (found: readonly Found[]) => string;
  temperature?: number;
  result: (answer: ModelAnswer, found: readonly Found[], scope: AnalysisScope) => Result;
}

/** Reason why an analysis has no result. */
export type AnalysisTrouble = LanguageModelTrouble | 'noData';

export function refuseAnalysis(status: number, message: string, trouble: AnalysisTrouble): never {
  throw new HttpError(status, message, { trouble });
}

/** Covers the wait for a slot, the database and the language model. */
const ANALYSIS_TIMEOUT_MS = 60_000;

/**
 * Lets one analysis read at a time. Each reads the sales of years, so two companies at once would block the dashboards.
 */
const reading = new FairSemaphore();

const runningAnalyses = new Map<string, Promise<unknown>>();

/** Cached or new result of an analysis. Simultaneous requests for the same result share one run. */
export function analyse<Found, Result>(analysis: Analysis<Found, Result>, scope: AnalysisScope) {
  const key = cacheKeyOf(analysis, scope);
  const run =
    runningAnalyses.get(key) ?? findResult(analysis, scope, key).finally(() => runningAnalyses.delete(key));
  runningAnalyses.set(key, run);
  return run as ReturnType<typeof findResult<Found, Result>>;
}

/** Cache key such as "forecast:7:all:all:all:365", followed by the thresholds of the request. */
function cacheKeyOf(analysis: AnalysisChoices & { name: string }, scope: AnalysisScope) {
  const { name, filters = FILTERS, days } = analysis;
  const narrowing = filters.map(filter => scope[filter] ?? 'all');
  const wanted = days.name ? [scope.days] : [];
  return [name, scope.company_id, ...narrowing, ...wanted, ...(scope.limits ?? [])].join(':');
}

async function findResult<Found, Result>(
  analysis: Analysis<Found, Result>,
  scope: AnalysisScope,
  key: string,
) {
  const kept = await readCachedResult<StoredResult<Result>>(analysis.cache, key);
  if (kept) return kept;
  const end = performance.now() + ANALYSIS_TIMEOUT_MS;
  // Ignores the abort signal of the request, because other requests may wait for the same result.
  const found = await reading.run(() => db.queueReads(() => analysis.find(scope)), ANALYSIS_TIMEOUT_MS);
  const { nothing, keepsNothing } = analysis;
  if (found.length === 0 && typeof nothing === 'string') refuseAnalysis(400, nothing, 'noData');
  const answer =
    found.length > 0
      ? await chatCompletion(scope.company_id, promptOf(found, analysis), end - performance.now())
      : (nothing as ModelAnswer);
  const made = {
    success: true,
    company_id: scope.company_id,
    generated_at: new Date().toISOString(),
    ...analysis.result(answer, found, scope),
  };
  if (found.length > 0 || keepsNothing) await cacheResult(analysis.cache, key, scope, made);
  return made;
}

type StoredResult<Result> = { success: boolean; company_id: number; generated_at: string } & Result;

const promptOf = <Found>(found: Found[], { question, temperature = 0.2 }: Analysis<Found, unknown>) => ({
  system: 'Return valid JSON only.',
  question: `${question(found)}\n\nWrite all texts in Spanish.`,
  temperature,
});
