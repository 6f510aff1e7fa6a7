/*
 * Reads logged domain events of the user's company, either the latest ones or those of one trace.
 * `limit` is passed on as it came in the query, so the service must interpret it.
 */
import { listByTraceId, listRecent } from '../observers/domainEventLogService.ts';
import { failureTexts, handler, requireCompany } from './handler.ts';

const FAILURE_TEXTS = failureTexts('domain event traces', 'retrieving domain event traces');

export const DomainEventTraceController = {
  getRecent: handler(FAILURE_TEXTS, async request => ({
    data: await listRecent(requireCompany(request), request.query.limit),
  })),

  getByTraceId: handler(FAILURE_TEXTS, async request => {
    // The same text is used for the search and sent back beside `data`.
    const trace_id = String(request.params.traceId);
    return { trace_id, data: await listByTraceId(requireCompany(request), trace_id) };
  }),
};
