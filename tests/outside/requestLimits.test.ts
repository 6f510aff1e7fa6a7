/*
 * Checks two limits on request bodies: a memory budget, shared by all companies but not to be used
 * up by one, and a timeout for uploads that stop sending. `startRequest` opens uploads that never
 * finish and keeps them in `partialRequests`, which is emptied after each test, while complete
 * requests go through `post`. A 503 means that the budget had no room; 400 or 201 means that the
 * body got past it and was handled.
 */
import { subscribe } from 'node:diagnostics_channel';
import { once } from 'node:events';
import { type ClientRequest, type IncomingMessage, request } from 'node:http';
import { Socket } from 'node:net';
import { afterEach, expect, test, vi } from 'vitest';
import { BODY_IDLE_TIMEOUT_MS } from '../../server/middleware/requestLimits.ts';
import { address, anOwner, type Person } from '../support/server.ts';

const MEGABYTE = 1024 * 1024;
const owner = await anOwner();

const DOCUMENTS = '/api/invoice-ocr/extract';
const FORM = 'multipart/form-data; boundary=x';
const FILE = '--x\r\nContent-Disposition: form-data; name="invoice"; filename="a.txt"\r\n\r\n';

interface PartialRequest {
  token?: string;
  path?: string;
  type?: string;
  start?: string;
}

const partialRequests: ClientRequest[] = [];
afterEach(() => {
  // `splice(0)` empties the list and returns its former content, so later tests start without old
  // requests.
  for (const sending of partialRequests.splice(0)) sending.destroy();
});

/** Sends the beginning of a request whose Content-Length announces more. */
function startRequest({ token = owner.token, path = DOCUMENTS, type = FORM, start = FILE }: PartialRequest) {
  const headers = {
    authorization: `Bearer ${token}`,
    'content-type': type,
    'content-length': 10 * MEGABYTE,
  };
  const sending = request(address + path, { method: 'POST', headers });
  // Destroying an unfinished request emits an error, which would be thrown if nothing listened for
  // it.
  sending.on('error', () => {}).write(start);
  partialRequests.push(sending);
  return sending;
}

const aDocument = () => {
  const sent = new FormData();
  sent.append('invoice', new File([Buffer.alloc(9 * MEGABYTE)], 'a.txt'));
  return sent;
};

test('request bodies use the memory budget as they arrive, and one company cannot use all of it', async () => {
  const neighbour = await anOwner();
  const connections: Socket[] = [];
  // Collects the socket of each request that reaches the server, because only the server's side
  // shows how many bytes have arrived.
  subscribe('http.server.request.start', message => {
    connections.push((message as { request: IncomingMessage }).request.socket);
  });
  const statusFor = async ({ post }: Person) => (await post(DOCUMENTS, aDocument())).status;
  // Together these announce 200 MB but send only a few bytes each. The document after them is
  // still handled, so announced sizes do not use the budget.
  for (let count = 0; count < 20; count += 1) startRequest({});
  expect(await statusFor(owner)).toBe(400);

  const part = Buffer.alloc(9 * MEGABYTE);
  // Three uploads now hold 27 MB, and a further document of 9 MB no longer fits. In the count
  // below, the 1 stands for the complete document sent before.
  for (const sending of partialRequests.slice(0, 3)) sending.write(part);
  // Waits until all parts have arrived; otherwise one of them could be refused instead of the next request.
  await expect.poll(() => connections.filter(({ bytesRead }) => bytesRead > part.length)).toHaveLength(1 + 3);
  expect(await statusFor(owner)).toBe(503);
  // 180 texts of 50,000 characters make a JSON body of about 9 MB. It is refused for this owner
  // but accepted for the neighbour, and a small record still fits for both the owner and the
  // budget.
  const notes = Array(180).fill('a'.repeat(50_000));
  expect((await owner.post('/api/categories', { name: 'Granos', notes })).status).toBe(503);
  expect((await owner.post('/api/categories', { name: 'Granos' })).status).toBe(201);
  expect((await neighbour.post('/api/categories', { name: 'Granos', notes })).status).toBe(201);
  expect(await statusFor(neighbour)).toBe(400);

  for (const sending of partialRequests) sending.destroy();
  // Polled because the server notices the closed connections, and frees their memory, only after a
  // moment.
  await expect.poll(() => statusFor(owner)).toBe(400);
});

const texts = { notes: Array(180).fill('a'.repeat(50_000)) };

test.each([
  { what: 'a record that is stored', body: () => ({ name: crypto.randomUUID(), ...texts }) },
  { what: 'a record that is refused', body: () => ({ name: '', ...texts }) },
  { what: 'a body that is not read to its end', body: () => ({ ...texts, name: 'a'.repeat(70_000) }) },
  { what: 'a document that is refused', path: DOCUMENTS, body: aDocument },
])('the memory budget is released after $what', async ({ path = '/api/categories', body }) => {
  const statuses: number[] = [];
  // Eight bodies of about 9 MB, one after the other, add up to 72 MB. The test above was refused
  // at 36 MB, so memory that was not released would turn a later status into 503.
  for (let sent = 0; sent < 8; sent += 1) statuses.push((await owner.post(path, body())).status);
  expect(statuses).toEqual(Array(8).fill(statuses[0]));
  expect(statuses).not.toContain(503);
});

/**
 * Keeps the real method, since the replacement below would otherwise call itself.
 */
const { setTimeout: wait } = Socket.prototype;
const JSON_TEXT = { type: 'application/json', start: '{"name":' };
test.each<[string, PartialRequest]>([
  ['a record', { path: '/api/categories', ...JSON_TEXT }],
  ['a sign-in', { path: '/api/auth/login', token: 'none', ...JSON_TEXT }],
  ['a document', {}],
  ['a certificate', { path: '/api/dian/certificate' }],
  ['a logo', { path: '/api/files' }],
  ['a photo of a checklist', { path: '/api/checklist-submissions' }],
])('the upload of %s is aborted after half a minute without data', async (_what, sending) => {
  // Shortens only the idle timeout of bodies to 50 ms and passes other times on unchanged. It has
  // to be a `function`, because an arrow function would not receive the socket as `this`.
  vi.spyOn(Socket.prototype, 'setTimeout').mockImplementation(function (this: Socket, time, done) {
    return wait.call(this, time === BODY_IDLE_TIMEOUT_MS ? 50 : time, done);
  });
  // The server closes the connection without a response, so the client emits an error and `once`
  // rejects with it.
  await expect(once(startRequest(sending), 'response')).rejects.toThrow('socket hang up');
  vi.restoreAllMocks();
});
