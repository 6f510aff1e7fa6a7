/** Stored event, as the server returns it. */
export type TraceRecord = Record<string, unknown>;

/**
 * The one list of statuses: the type below derives from it, normalizeTraceEvent checks against it,
 * and the timeline's select shows it in this order.
 */
export const STATUSES = ['emitted', 'success', 'error', 'warning'] as const;
type Status = (typeof STATUSES)[number];

/**
 * Only null and undefined lead to the fallback. A numeric id of 0 becomes '0'.
 */
const textOf = (value: unknown, fallback = '') => String(value ?? fallback);

/** Event in the client's format. Events logged by other programs may have camel-case names. */
export function normalizeTraceEvent(record: TraceRecord) {
  // For each field the snake-case name wins, and the camel-case one is read if the first is null
  // or undefined. A status outside STATUSES counts as emitted, so later lookups by status find an
  // entry.
  return {
    id: Number(record.event_log_id ?? record.id ?? 0),
    traceId: textOf(record.trace_id ?? record.traceId),
    eventName: textOf(record.event_name ?? record.eventName),
    status: STATUSES.find(status => status === record.status) ?? ('emitted' satisfies Status),
    source: textOf(record.source),
    entityType: textOf(record.entity_type ?? record.entityType, 'system'),
    entityId: textOf(record.entity_id ?? record.entityId),
    createdAt: textOf(record.created_at ?? record.createdAt),
    payload: parseTracePayload(record.payload_json ?? record.payload),
    result: parseTracePayload(record.result_json ?? record.result),
    errorMessage: textOf(record.error_message ?? record.errorMessage),
  };
}

export type TraceEvent = ReturnType<typeof normalizeTraceEvent>;

function parseTracePayload(value: unknown): unknown {
  // Objects pass through as they are, including null. Other values that aren't text, such as
  // numbers, give undefined.
  if (typeof value !== 'string') return typeof value === 'object' ? value : undefined;
  try {
    return JSON.parse(value);
  } catch {
    // Text that isn't JSON is kept for display: timeout becomes { raw: 'timeout' }.
    return { raw: value };
  }
}

interface TraceFilter {
  search: string;
  status: string;
  entity: string;
}

export function matchesFilter({ search, status, entity }: TraceFilter, event: TraceEvent): boolean {
  const texts = [event.eventName, event.traceId, event.source].map(text => text.toLowerCase());
  // Parts of words and ids are enough: 12 also finds entity 512.
  const fits = texts.some(text => text.includes(search.toLowerCase())) || event.entityId.includes(search);
  // Each list holds the two filter values that let this event through: 'all' and its own.
  return fits && ['all', event.status].includes(status) && ['all', event.entityType].includes(entity);
}

/** Events per entity type, most frequent first. Expects the events newest first. */
export function summarizeEntities(events: readonly TraceEvent[]) {
  // Grouping keeps the order of the events, so the first of each group is its latest if the input
  // is newest first.
  const groups = Map.groupBy(events, ({ entityType }) => entityType);
  const summaries = [...groups].map(([entityType, group]) => ({
    entityType,
    total: group.length,
    errors: group.filter(({ status }) => status === 'error').length,
    lastEventAt: group[0]?.createdAt ?? '',
  }));
  return summaries.sort((one, other) => other.total - one.total);
}
