import type { RequestHandler } from 'express';
import { listByTraceId, listRecent } from '../observers/domainEventLogService.ts';
import { requireCompany } from './answer.ts';
import { sendJson } from './sendJson.ts';

export const DomainEventTraceController: Record<'getRecent' | 'getByTraceId', RequestHandler> = {
  async getRecent(request, response) {
    const data = await listRecent(requireCompany(request), request.query.limit);
    await sendJson(response, { success: true, data });
  },

  async getByTraceId(request, response) {
    const traceId = String(request.params.traceId);
    const data = await listByTraceId(requireCompany(request), traceId);
    await sendJson(response, { success: true, trace_id: traceId, data });
  },
};
