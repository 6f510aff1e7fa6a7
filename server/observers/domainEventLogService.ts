import { appendFile, mkdir } from 'node:fs/promises';
import { HttpError } from '../lib/errors.ts';
import { DomainEventLog } from '../model/domainEventLog.ts';
import { readKey } from '../utils/input.ts';
import { MOST_ROWS } from '../utils/pagination.ts';
import type { TraceContext } from './workflowTraceService.ts';

/** What one line of the event log says, beside its trace. */
export interface EventLogEntry {
  event_name: string;
  status: 'emitted' | 'started' | 'success' | 'error';
  /** That of the trace, unless it is given. */
  source?: string;
  payload?: unknown;
  result?: unknown;
  error_message?: string;
}

/** Writes a line of the event log; to a file where the database does not take it. A lost line fails nothing. */
export async function save(trace: TraceContext, entry: EventLogEntry): Promise<void> {
  const row = {
    trace_id: trace.traceId,
    parent_trace_id: trace.parentTraceId,
    company_id: trace.companyId,
    actor_id: trace.actorId,
    entity_type: trace.entityType,
    entity_id: trace.entityId,
    event_name: entry.event_name,
    status: entry.status,
    source: entry.source ?? trace.source,
    payload_json: toJson(entry.payload),
    result_json: toJson(entry.result),
    error_message: entry.error_message ?? null,
  };
  await DomainEventLog.create(row)
    .catch(error => appendToFile(row, error))
    .catch(error => console.error('Event log error:', error));
}

function toJson(value: unknown): string {
  try {
    return JSON.stringify(value ?? null);
  } catch (error) {
    return JSON.stringify({ serialization_error: (error as Error).message });
  }
}

const FOLDER = 'logs';

async function appendToFile(row: { payload_json: string; result_json: string }, error: Error) {
  const line = {
    ...row,
    payload_json: JSON.parse(row.payload_json),
    result_json: JSON.parse(row.result_json),
    created_at: new Date().toISOString(),
    fallback_reason: error.message,
  };
  await mkdir(FOLDER, { recursive: true, mode: 0o700 });
  await appendFile(`${FOLDER}/domain-events.log`, `${JSON.stringify(line)}\n`);
}

/** The newest lines of a company, the newest first. */
export const listRecent = (company_id: number, limit: unknown) =>
  list({
    where: { company_id },
    order: { event_log_id: 'desc' },
    limit: Math.min(readKey(limit) ?? 100, MOST_ROWS),
  });

/** All lines of one trace, in their order. */
export const listByTraceId = (company_id: number, trace_id: string) =>
  list({ where: { company_id, trace_id }, order: { event_log_id: 'asc' } });

/** A log that cannot be read looks like an empty one. One that is too long is refused. */
async function list(query: Parameters<typeof DomainEventLog.findAll>[0]) {
  try {
    return await DomainEventLog.findAll({ ...query, without: ['updated_at'] });
  } catch (error) {
    if (error instanceof HttpError) throw error;
    console.error('Event log error:', error);
    return [];
  }
}
