import { db } from '../../../lib/database.ts';
import { HttpError } from '../../../lib/errors.ts';
import { FairSemaphore } from '../../../lib/fairSemaphore.ts';
import { chatCompletion, type ModelTrouble } from '../../openaiService.ts';
import { type CachePlace, keepResult, readKeptResult } from './analysisCache.ts';
import type { AnalysisScope } from './analysisSales.ts';
import type { Answer } from './modelAnswer.ts';

/** By these nearly every analysis can be narrowed. */
export const FILTERS = ['location_id', 'product_id', 'category_id'] as const;

/** What a request can choose of an analysis. */
export interface AnalysisChoices {
  filters?: readonly (typeof FILTERS)[number][];
  /** How many days it usually looks back, and what a request calls them that wants others. */
  days: { usual: number; name?: 'historical_days' | 'analysis_days' };
  /** From which numbers of days on something is found. */
  limits?: readonly string[];
}

/** An analysis: what is read, what the model is asked about it, and how its answer is read. */
export interface Analysis<Found, Result> extends AnalysisChoices {
  /** Begins its keys in the cache. */
  name: string;
  cache: CachePlace;
  find: (scope: AnalysisScope) => Promise<Found[]>;
  /** Why it is refused when nothing was found, or what stands for the answer of the model. */
  nothing: string | Answer;
  /** Whether that result holds until it expires, like any other. */
  keepsNothing?: boolean;
  question: (found: readonly Found[]) => string;
  temperature?: number;
  result: (answer: Answer, found: readonly Found[], scope: AnalysisScope) => Result;
}

/** Why an analysis has no result. */
export type AnalysisTrouble = ModelTrouble | 'noData';

export function refuse(status: number, message: string, trouble: AnalysisTrouble): never {
  throw new HttpError(status, message, { trouble });
}

/** How long somebody waits for an analysis, in milliseconds. */
const PATIENCE = 60_000;

/** They read through the sales of years. Those of two companies at once would leave no place for a dashboard. */
const reading = new FairSemaphore();

const running = new Map<string, Promise<unknown>>();

/** The result of an analysis, kept or new. Whoever asks for the same at the same time gets the same. */
export function analyse<Found, Result>(analysis: Analysis<Found, Result>, scope: AnalysisScope) {
  const key = cacheKeyOf(analysis, scope);
  const run = running.get(key) ?? findResult(analysis, scope, key).finally(() => running.delete(key));
  running.set(key, run);
  return run as ReturnType<typeof findResult<Found, Result>>;
}

/** "forecast:7:all:all:all:365", and behind it the limits that were given. */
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
  const kept = await readKeptResult<Made<Result>>(analysis.cache, key);
  if (kept) return kept;
  const end = performance.now() + PATIENCE;
  // Without the signal of a request: the others that wait for it want it all the same.
  const found = await reading.run(() => db.aside(() => analysis.find(scope)), PATIENCE);
  const { nothing, keepsNothing } = analysis;
  if (found.length === 0 && typeof nothing === 'string') refuse(400, nothing, 'noData');
  const answer =
    found.length > 0
      ? await chatCompletion(scope.company_id, questionOn(found, analysis), end - performance.now())
      : (nothing as Answer);
  const made = {
    success: true,
    company_id: scope.company_id,
    generated_at: new Date().toISOString(),
    ...analysis.result(answer, found, scope),
  };
  if (found.length > 0 || keepsNothing) await keepResult(analysis.cache, key, scope, made);
  return made;
}

type Made<Result> = { success: boolean; company_id: number; generated_at: string } & Result;

const questionOn = <Found>(found: Found[], { question, temperature = 0.2 }: Analysis<Found, unknown>) => ({
  system: 'Return valid JSON only.',
  question: `${question(found)}\n\nWrite all texts in Spanish.`,
  temperature,
});
