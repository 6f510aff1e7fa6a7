import { type Webhook, webhooks } from '../config/webhooks.ts';
import { callExternalService } from '../lib/callExternalService.ts';
import type { EventPayload } from './domainEventBus.ts';
import { type EventLogEntry, save } from './domainEventLogService.ts';
import type { TraceContext } from './workflowTraceService.ts';

/** Runs the hooks of an event one after another and returns their results. A failed hook does not fail the event. */
export async function executeForEvent(eventName: string, trace: TraceContext, payload: EventPayload) {
  const hooks = webhooks.filter(
    hook => hook.is_active && hook.event_name === eventName && (hook.shouldRun?.(trace, payload) ?? true),
  );
  const results = [];
  for (const hook of hooks) results.push(await runHook(hook, trace, payload));
  return results;
}

async function runHook(hook: Webhook, trace: TraceContext, payload: EventPayload) {
  const { connector } = hook;
  const names = { hook_id: hook.id, connector_name: connector.name };
  const log = (step: string, entry: Pick<EventLogEntry, 'status' | 'payload' | 'result' | 'error_message'>) =>
    save(trace, {
      event_name: `${hook.event_name}.connector.${step}`,
      source: 'connectorHookService',
      payload: names,
      ...entry,
    });
  try {
    const { url, method, headers, timeout_ms: timeout } = connector;
    if (!url) throw new Error('Connector URL is not configured');
    const request_payload = hook.mapPayload?.(trace, payload) ?? payload;
    await log('dispatching', { status: 'started', payload: { ...names, url, request_payload } });
    const question = { method, headers, timeout, body: request_payload, redirect: 'follow' } as const;
    const result = await callExternalService(url, question);
    const { ok, status, body } = result;
    if (ok) await log('completed', { status: 'success', result });
    else await log('completed', { status: 'error', result, error_message: `HTTP ${status}` });
    return { ...names, ok, status, response: body };
  } catch (error) {
    const { message } = error as Error;
    await log('failed', { status: 'error', error_message: message });
    return { ...names, ok: false, error: message };
  }
}
