/*
 * Checks how domain events are passed to listeners, logged per trace, and forwarded to a billing
 * webhook. Most tests emit an event through the shared bus and read the log lines of its trace
 * back through the API. Listeners stay registered on that bus, so each test uses its own event
 * names, and the webhook tests build on the observers that the first of them registers. The
 * connector's settings are changed in place and put back after each test.
 */
import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { type Connector, webhooks } from '../../server/config/webhooks.ts';
import { db } from '../../server/lib/database.ts';
import { bootstrapObservers } from '../../server/observers/bootstrapObservers.ts';
import { domainEventBus } from '../../server/observers/domainEventBus.ts';
import { createTrace } from '../../server/observers/workflowTraceService.ts';
import { anOwner } from '../support/server.ts';

const PATH = '/api/domain-event-traces';
/**
 * One owner serves the whole run, so the company's log keeps growing from test to test.
 */
const owner = await anOwner();
const { company_id: companyId } = owner.user;

/** Emits an event in a new trace and returns the log entries of that trace. */
async function emitAndReadLog(eventName: string, payload?: object, options?: object) {
  // A new trace for each call keeps the lines of different events apart, even when they have the
  // same name.
  const trace = createTrace({ companyId, entityType: 'sale', entityId: 7, source: 'test' });
  // Resolves after the listeners are done, so the log is complete when it is read. With `rethrow`
  // it rejects instead, and no lines are returned.
  await domainEventBus.emitTracked(eventName, trace, { ...payload }, options);
  return linesOf(trace.traceId);
}

async function linesOf(traceId: string): Promise<Line[]> {
  const { status, body } = await owner.get(`${PATH}/${traceId}`);
  expect([status, body.success, body.trace_id]).toEqual([200, true, traceId]);
  return body.data;
}

/**
 * A log line as the API returns it. Payload and result are JSON texts that still have to be
 * parsed.
 */
interface Line {
  event_name: string;
  status: string;
  error_message: string | null;
  payload_json: string;
  result_json: string;
}

const summary = (lines: Line[]) => lines.map(line => [line.event_name, line.status, line.error_message]);

test('an event is logged with the outcome of its listeners, who run one after another', async () => {
  const heard: unknown[] = [];
  domainEventBus.on('shop.opened', async (trace, payload) => {
    // The first listener is slow on purpose. If both ran side by side, `second` would be heard
    // before it.
    await new Promise(resolve => setTimeout(resolve, 20));
    heard.push([trace.eventName, trace.metadata, payload]);
  });
  domainEventBus.on('shop.opened', () => heard.push('second'));
  const lines = await emitAndReadLog('shop.opened', { by: 'Ana' }, { metadata: { door: 1 } });
  expect(heard).toEqual([['shop.opened', { door: 1 }, { by: 'Ana' }], 'second']);
  expect(summary(lines)).toEqual([
    ['shop.opened', 'emitted', null],
    ['shop.opened.listeners.completed', 'success', null],
  ]);
  expect(lines[1]).toMatchObject({
    company_id: companyId,
    entity_type: 'sale',
    entity_id: 7,
    source: 'test',
    payload_json: '{"by":"Ana"}',
    result_json: '{"listener_count":2}',
  });
});

test('a listener that fails stops those after it, and the emitter only if that asks for it', async () => {
  const second = vi.fn();
  domainEventBus.on('shop.closed', () => Promise.reject(new Error('No key')));
  domainEventBus.on('shop.closed', second);
  // By default the failure appears only in the log, and the emitter carries on.
  expect(summary(await emitAndReadLog('shop.closed'))).toEqual([
    ['shop.closed', 'emitted', null],
    ['shop.closed.listeners.failed', 'error', 'No key'],
  ]);
  await expect(emitAndReadLog('shop.closed', {}, { rethrow: true })).rejects.toThrow('No key');
  // Holds for both emissions, with and without `rethrow`: the rejection of the first listener ends
  // the chain.
  expect(second).not.toHaveBeenCalled();
});

test('a company sees the newest lines of its own events', async () => {
  for (const name of ['a', 'b']) await emitAndReadLog(name);
  const list = async (query: string) => summary((await owner.get(PATH + query)).body.data);
  // Each event without listeners writes two lines, so the newest one is the completion of `b`.
  expect(await list('?limit=1')).toEqual([['b.listeners.completed', 'success', null]]);
  // A limit of zero does not mean an empty list. The events `a` and `b` alone account for four
  // lines.
  expect((await list('?limit=0')).length).toBeGreaterThan(3);

  const stranger = await anOwner();
  const [line] = (await owner.get(PATH)).body.data;
  expect((await stranger.get(PATH)).body).toEqual({ success: true, data: [] });
  // Knowing a trace id is not enough: another company gets an empty list and no hint that the
  // trace exists.
  expect((await stranger.get(`${PATH}/${line.trace_id}`)).body.data).toEqual([]);
});

test('an event that cannot be stored in the database is written to a file', async () => {
  const home = process.cwd();
  const folder = mkdtempSync(join(tmpdir(), 'vantiro-test-'));
  // The log file has a path relative to the working directory, so the test moves to a temporary
  // folder to keep the file out of the project.
  process.chdir(folder);
  // Without its table, storing an event fails, which forces the way through the file.
  await db.run('ALTER TABLE domain_event_logs RENAME TO away');
  // Runs even if a check below fails. Otherwise the later tests would miss the table and work in
  // the wrong folder.
  onTestFinished(async () => {
    await db.run('ALTER TABLE away RENAME TO domain_event_logs');
    process.chdir(home);
    rmSync(folder, { recursive: true });
  });

  const circle: Record<string, unknown> = {};
  // An object that contains itself cannot be turned into JSON, so this event meets a second
  // trouble besides the missing table.
  circle.self = circle;
  expect(await emitAndReadLog('lost', circle)).toEqual([]);
  const lines = readFileSync('logs/domain-events.log', 'utf8').trimEnd().split('\n');
  // The file has one JSON object per line. Here the payload is a nested object rather than a JSON
  // text, and holds the serialization error in place of the data.
  expect(lines.map(line => JSON.parse(line))).toMatchObject([
    {
      company_id: companyId,
      event_name: 'lost',
      status: 'emitted',
      payload_json: { serialization_error: expect.stringContaining('circular') },
      result_json: null,
      fallback_reason: expect.stringContaining('domain_event_logs'),
    },
    { event_name: 'lost.listeners.completed', result_json: { listener_count: 0 } },
  ]);
});

/**
 * This is the object that the server itself uses, so a change to its url or timeout takes effect
 * with the next event.
 */
const connector = webhooks[0]?.connector as Connector;
/**
 * A shallow copy of the settings before any test touches them, used to restore them after each
 * test.
 */
const { ...asConfigured } = connector;
afterEach(() => {
  Object.assign(connector, asConfigured);
});

/** Fake billing service. Without `answer` its requests never get a response. */
async function aBillingService(status: number, answer?: string) {
  const requests: unknown[] = [];
  const service = createServer(async (request, response) => {
    let text = '';
    for await (const part of request) text += part;
    requests.push([request.method, request.headers['content-type'], JSON.parse(text)]);
    // Without an answer the response stays open, which is how the test for a slow service reaches
    // the timeout.
    if (answer !== undefined) response.writeHead(status).end(answer);
  });
  // Port 0 lets the system choose a free one, and unref keeps the open server from holding up the
  // end of the process.
  service.listen(0, '127.0.0.1').unref();
  await once(service, 'listening');
  connector.url = `http://127.0.0.1:${(service.address() as AddressInfo).port}`;
  // The array is returned while still empty and fills up as requests arrive, so it is read after
  // the event has been emitted.
  return requests;
}

const EVENT = 'sale.commit.committed';
/**
 * The notes are there to show which fields are copied to the top level of the message: they appear
 * only inside the nested sale.
 */
const sale = { sale_id: 19, company_id: companyId, total_amount: 1000, status: 'COMPLETED', notes: 'x' };

test.each([
  [200, '{"id":3}', 'success', null, { id: 3 }],
  [500, 'down', 'error', 'HTTP 500', 'down'],
])('the billing service is notified of a sale once, and its response %d %s is logged', async (...row) => {
  const [status, answer, outcome, message, body] = row;
  const requests = await aBillingService(status, answer);
  // Runs for each row, yet one dispatch per event is expected, so a repeated call must not
  // register the listener twice. The tests below rely on this registration.
  bootstrapObservers();
  const lines = await emitAndReadLog(EVENT, { sale });
  // The listener counts as successful even when the service answers 500. That failure shows only
  // in the connector's own line.
  expect(summary(lines)).toEqual([
    [EVENT, 'emitted', null],
    [`${EVENT}.connector.dispatching`, 'started', null],
    [`${EVENT}.connector.completed`, outcome, message],
    [`${EVENT}.listeners.completed`, 'success', null],
  ]);
  // A response that is valid JSON is logged parsed, and any other, such as `down`, as text.
  expect(JSON.parse(lines[2]?.result_json ?? '')).toMatchObject({ ok: status === 200, status, body });
  const { notes, ...told } = sale;
  expect(requests).toEqual([
    ['POST', 'application/json', { ...told, trace_id: expect.any(String), event_name: EVENT, sale }],
  ]);
});

test('an event succeeds even if the billing service is unreachable, too slow or sends too much', async () => {
  const failure = async () => (await emitAndReadLog(EVENT, { sale })).map(line => line.error_message);
  // The connector has no url as configured, so no dispatch is logged: three lines here against
  // four in the cases below.
  expect(await failure()).toEqual([null, 'Connector URL is not configured', null]);
  await aBillingService(200, 'x'.repeat(11_000_000));
  expect(await failure()).toEqual([null, null, expect.stringContaining('too long'), null]);
  await aBillingService(200);
  // Shortened to a tenth of a second, so the test need not wait for the configured limit.
  connector.timeout_ms = 100;
  expect(await failure()).toEqual([null, null, expect.stringContaining('timeout'), null]);
});

// Neither a missing sale, nor one with only its id, nor another event name may lead to a message.
test.each([
  [EVENT, {}],
  [EVENT, { sale: { sale_id: 19 } }],
  ['sale.commit.completed', { sale }],
])('the billing service is not notified of %s with %j', async (eventName, payload) => {
  // The service is reachable, so an empty list of requests is due to the event and not to a
  // missing address.
  const requests = await aBillingService(200, '');
  // The two lines are the emission and the completion of the listeners, with none from the
  // connector.
  expect(await emitAndReadLog(eventName, payload)).toHaveLength(2);
  expect(requests).toEqual([]);
});
