import { type Connector, type ConnectorHook, connectorHooks } from '../config/connectorHooks.ts';
import type { EventPayload } from './domainEventBus.ts';
import { type EventLogEntry, save } from './domainEventLogService.ts';
import type { TraceContext } from './workflowTraceService.ts';

/** Runs the hooks of an event one after another and tells how each went. None of them can fail the event. */
export async function executeForEvent(eventName: string, trace: TraceContext, payload: EventPayload) {
  const hooks = connectorHooks.filter(
    hook => hook.is_active && hook.event_name === eventName && (hook.shouldRun?.(trace, payload) ?? true),
  );
  const results = [];
  for (const hook of hooks) results.push(await runHook(hook, trace, payload));
  return results;
}

async function runHook(hook: ConnectorHook, trace: TraceContext, payload: EventPayload) {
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
    const { url } = connector;
    if (!url) throw new Error('Connector URL is not configured');
    const request_payload = hook.mapPayload?.(trace, payload) ?? payload;
    await log('dispatching', { status: 'started', payload: { ...names, url, request_payload } });
    const result = await timeoutFetch(connector, request_payload);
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

/** Sends the body as JSON and waits only so long for the whole answer. */
async function timeoutFetch({ url, method, headers, timeout_ms }: Connector, body: unknown) {
  const response = await fetch(url, {
    method,
    headers,
    body: JSON.stringify(body),
    signal: AbortSignal.timeout(timeout_ms),
  });
  const { ok, status } = response;
  return {
    ok,
    status,
    headers: Object.fromEntries(response.headers),
    body: parsed(await response.text()),
  };
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}
