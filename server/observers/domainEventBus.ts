import { EventEmitter } from 'node:events';
import { save } from './domainEventLogService.ts';
import { type TraceContext, withEvent } from './workflowTraceService.ts';

export type EventPayload = Record<string, unknown>;

type Events = Record<string, [trace: TraceContext, payload: EventPayload]>;

interface EmitOptions {
  source?: string;
  metadata?: Record<string, unknown>;
  /** Also throws the error of a listener to the emitter. */
  rethrow?: boolean;
}

/** Event bus for domain events within this process. The server itself does not emit any yet. */
export class DomainEventBus extends EventEmitter<Events> {
  /** Runs the listeners one after another. An error stops the run. */
  async emitAsync(eventName: string, trace: TraceContext, payload: EventPayload): Promise<void> {
    for (const listener of this.listeners(eventName)) await listener(trace, payload);
  }

  /** Like `emitAsync`, and records the event and its outcome in the event log. */
  async emitTracked(
    eventName: string,
    trace: TraceContext,
    payload: EventPayload = {},
    { rethrow = false, ...extra }: EmitOptions = {},
  ): Promise<void> {
    const event = withEvent(trace, eventName, extra);
    await save(event, { event_name: eventName, status: 'emitted', payload });
    try {
      await this.emitAsync(eventName, event, payload);
    } catch (error) {
      const { message } = error as Error;
      const event_name = `${eventName}.listeners.failed`;
      await save(event, { event_name, status: 'error', payload, error_message: message });
      if (rethrow) throw error;
      return;
    }
    const event_name = `${eventName}.listeners.completed`;
    const result = { listener_count: this.listenerCount(eventName) };
    await save(event, { event_name, status: 'success', payload, result });
  }
}

export const domainEventBus = new DomainEventBus();
