import type { Request, RequestHandler } from 'express';
import { type Failing, HttpError } from '../../lib/errors.ts';
import { type ActivitySubject, ActivityTrack } from '../../services/activityService.ts';
import { ModelError, type ModelTrouble } from '../../services/openaiService.ts';
import {
  type Analysis,
  type AnalysisChoices,
  analyse,
  FILTERS,
  refuse,
} from '../../services/reports/analyses/analysisService.ts';
import { readKey } from '../../utils/input.ts';
import { leadingInteger } from '../../utils/pagination.ts';
import { handler, requireCompany } from '../answer.ts';

interface Texts extends Failing {
  entityType: ActivitySubject;
  /** What was done, for the activity log. */
  activity: string;
  /** What is said of the language model; where nothing is, the analysis has just failed. */
  troubles?: Partial<Record<ModelTrouble, string>>;
}

const NO_COMPANY = 'Company ID is required.';

/** Answers an analysis for the company of the signed-in user. */
export const analysisHandler = <Found, Result>(
  analysis: Analysis<Found, Result>,
  texts: Texts,
): RequestHandler =>
  handler({ ...texts, statuses: { [NO_COMPANY]: 400 } }, async request => {
    const scope = readScope(request, analysis);
    const data = await analyse(analysis, scope).catch(error => explain(error, texts));
    const description = `${texts.activity} for company ${scope.company_id}`;
    await ActivityTrack.viewed(texts.entityType, null, { userId: request.user.user_id, description });
    return { message: `${texts.activity} successfully`, data };
  });

/** The same for the product that the address names, with what the analysis says of this one. */
export const productHandler = <Found, Result, Own>(
  analysis: Analysis<Found, Result>,
  texts: Texts & { found: string; ownPart: (result: Result, product: number) => Own },
): RequestHandler =>
  handler({ ...texts, statuses: { [NO_COMPANY]: 400 } }, async request => {
    const { params, query, user } = request;
    const company_id = requireCompany(request, NO_COMPANY);
    const product_id = readKey(params.productId);
    if (!product_id) throw new HttpError(400, 'Product ID and Company ID are required');
    const location_id = leadingInteger(query.location_id) || undefined;
    const scope = { company_id, location_id, product_id, days: analysis.days.usual };
    const result = await analyse(analysis, scope).catch(error => explain(error, texts));
    const data = { ...result, ...texts.ownPart(result, product_id) };
    const description = `${texts.activity} for product ${product_id}`;
    await ActivityTrack.viewed(texts.entityType, product_id, { userId: user.user_id, description });
    return { message: texts.found, data };
  });

/** A hundred years, beyond which no date is told. */
const MOST_DAYS = 36_500;

function readScope(request: Request, { filters = FILTERS, days, limits = [] }: AnalysisChoices) {
  const { query } = request;
  const narrowing = filters.map(filter => [filter, leadingInteger(query[filter]) || undefined]);
  const wanted = (days.name && leadingInteger(query[days.name])) || days.usual;
  const chosen = limits.map(limit =>
    query[limit] ? (leadingInteger(query[limit]) ?? Number.NaN) : undefined,
  );
  return {
    company_id: requireCompany(request, NO_COMPANY),
    ...Object.fromEntries(narrowing),
    days: Math.max(-MOST_DAYS, Math.min(wanted, MOST_DAYS)),
    limits: chosen.some(limit => limit !== undefined) ? chosen : undefined,
  };
}

/** The client learns what was wrong with the model: against a missing key only a new one helps. */
function explain(error: unknown, { log, message: failure, troubles = {} }: Texts): never {
  if (!(error instanceof ModelError)) throw error;
  const { trouble, message } = error;
  console.error(log, message);
  const told = troubles[trouble];
  return refuse(told ? 400 : 500, told ?? failure, trouble);
}
