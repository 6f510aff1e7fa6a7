import { appendFile, mkdir } from 'node:fs/promises';
import { HttpError } from '../lib/errors.ts';
import { DomainEventLog } from '../model/domainEventLog.ts';
import { readKey } from '../utils/input.ts';
import { MAX_PAGE_SIZE } from '../utils/pagination.ts';
import type { TraceContext } from './workflowTraceService.ts';

/** Content of an event log entry, apart from its trace. */
export interface EventLogEntry {
  event_name: string;
  status: 'emitted' | 'started' | 'success' | 'error';
  /** Defaults to the source of the trace. */
  source?: string;
  payload?: unknown;
  result?: unknown;
  error_message?: string;
}

/**
 * Writes an event log entry, to a file if the database fails. Errors are only logged, since the event itself has
 * succeeded.
 */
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

const LOG_FOLDER = 'logs';

async function appendToFile(row: { payload_json: string; result_json: string }, error: Error) {
  const line = {
    ...row,
    payload_json: JSON.parse(row.payload_json),
    result_json: JSON.parse(row.result_json),
    created_at: new Date().toISOString(),
    fallback_reason: error.message,
  };
  await mkdir(LOG_FOLDER, { recursive: true, mode: 0o700 });
  await appendFile(`${LOG_FOLDER}/domain-events.log`, `${JSON.stringify(line)}\n`);
}

/** The latest entries of a company, newest first. */
export const listRecent = (company_id: number, limit: unknown) =>
  list({
    where: { company_id },
    order: { event_log_id: 'desc' },
    limit: Math.min(readKey(limit) ?? 100, MAX_PAGE_SIZE),
  });

/** All entries of a trace, oldest first. */
export const listByTraceId = (company_id: number, trace_id: string) =>
  list({ where: { company_id, trace_id }, order: { event_log_id: 'asc' } });

/** Returns an empty list if the log cannot be read, but reports a list that is too long. */
async function list(query: Parameters<typeof DomainEventLog.findAll>[0]) {
  try {
    return await DomainEventLog.findAll({ ...query, without: ['updated_at'] });
  } catch (error) {
    if (error instanceof HttpError) throw error;
    console.error('Event log error:', error);
    return [];
  }
}
