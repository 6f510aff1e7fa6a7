import type { Request, RequestHandler } from 'express';
import { type FailureResponse, HttpError } from '../../lib/errors.ts';
import { type ActivitySubject, ActivityTrack } from '../../services/activityService.ts';
import { LanguageModelError, type LanguageModelTrouble } from '../../services/openaiService.ts';
import {
  type Analysis,
  type AnalysisChoices,
  analyse,
  FILTERS,
  refuseAnalysis,
} from '../../services/reports/analyses/analysisService.ts';
import { readKey } from '../../utils/input.ts';
import { leadingInteger } from '../../utils/pagination.ts';
import { handler, requireCompany } from '../handler.ts';

interface AnalysisTexts extends FailureResponse {
  entityType: ActivitySubject;
  /** Description in the activity log, and start of the success message. */
  activity: string;
  /** Error messages for failures of the language model. Without one, the general failure message is sent. */
  troubles?: Partial<Record<LanguageModelTrouble, string>>;
}

const NO_COMPANY = 'Company ID is required.';

/** Handler for an analysis of the user's company. */
export const analysisHandler = <Found, Result>(
  analysis: Analysis<Found, Result>,
  texts: AnalysisTexts,
): RequestHandler =>
  handler({ ...texts, statuses: { [NO_COMPANY]: 400 } }, async request => {
    const scope = readScope(request, analysis);
    const data = await analyse(analysis, scope).catch(error => rethrowModelError(error, texts));
    const description = `${texts.activity} for company ${scope.company_id}`;
    await ActivityTrack.viewed(texts.entityType, null, { userId: request.user.user_id, description });
    return { message: `${texts.activity} successfully`, data };
  });

/** Like `analysisHandler`, for the product in the path. `ownPart` extracts the results of this product. */
export const productAnalysisHandler = <Found, Result, Own>(
  analysis: Analysis<Found, Result>,
  texts: AnalysisTexts & { found: string; ownPart: (result: Result, product: number) => Own },
): RequestHandler =>
  handler({ ...texts, statuses: { [NO_COMPANY]: 400 } }, async request => {
    const { params, query, user } = request;
    const company_id = requireCompany(request, NO_COMPANY);
    const product_id = readKey(params.productId);
    if (!product_id) throw new HttpError(400, 'Product ID and Company ID are required');
    const location_id = leadingInteger(query.location_id) || undefined;
    const scope = { company_id, location_id, product_id, days: analysis.days.usual };
    const result = await analyse(analysis, scope).catch(error => rethrowModelError(error, texts));
    const data = { ...result, ...texts.ownPart(result, product_id) };
    const description = `${texts.activity} for product ${product_id}`;
    await ActivityTrack.viewed(texts.entityType, product_id, { userId: user.user_id, description });
    return { message: texts.found, data };
  });

/** A hundred years. Beyond that, dates leave the supported range. */
const MAX_DAYS = 36_500;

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
    days: Math.max(-MAX_DAYS, Math.min(wanted, MAX_DAYS)),
    limits: chosen.some(limit => limit !== undefined) ? chosen : undefined,
  };
}

/**
 * Responds with the cause when the language model fails, because the user can correct some causes, such as a missing
 * API key.
 */
function rethrowModelError(error: unknown, { log, message: failure, troubles = {} }: AnalysisTexts): never {
  if (!(error instanceof LanguageModelError)) throw error;
  const { trouble, message } = error;
  console.error(log, message);
  const told = troubles[trouble];
  return refuseAnalysis(told ? 400 : 500, told ?? failure, trouble);
}
