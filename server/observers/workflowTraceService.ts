/*
 * Builds the trace objects that tie the events of one operation together. A trace is first created
 * with defaults for missing fields, then copied for each event under that event's name, while its
 * id, company and actor stay the same.
 */
import { randomUUID } from 'node:crypto';

/** Trace context: events of the same operation share a `traceId`. */
export interface TraceContext {
  traceId: string;
  parentTraceId: string | null;
  eventName: string | null;
  entityType: string | null;
  entityId: number | null;
  companyId: number | null;
  actorId: number | null;
  source: string | null;
  startedAt: string;
  metadata: Record<string, unknown>;
}

export function createTrace(given: Partial<TraceContext> = {}): TraceContext {
  // `||` also replaces empty strings and zeros: an `entityId` of 0 becomes null, and an empty
  // `traceId` gets a new UUID.
  return {
    traceId: given.traceId || randomUUID(),
    parentTraceId: given.parentTraceId || null,
    eventName: given.eventName || null,
    entityType: given.entityType || null,
    entityId: given.entityId || null,
    companyId: given.companyId || null,
    actorId: given.actorId || null,
    source: given.source || null,
    startedAt: given.startedAt || new Date().toISOString(),
    metadata: given.metadata || {},
  };
}

/** The trace as passed to the listeners of an event. */
export function withEvent(
  trace: TraceContext,
  eventName: string,
  { source, metadata }: Partial<Pick<TraceContext, 'source' | 'metadata'>> = {},
): TraceContext {
  // Returns a copy, so listeners of different events do not share a name. New metadata wins: `{ a:
  // 1, b: 2 }` with `{ b: 3 }` gives `{ a: 1, b: 3 }`.
  return {
    ...trace,
    eventName,
    source: source || trace.source,
    metadata: { ...trace.metadata, ...metadata },
  };
}
