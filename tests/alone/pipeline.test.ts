/*
 * Sends requests through the complete server and checks what surrounds the routes: allowed
 * origins, trimming, unknown paths, caching, error answers, access log and security headers. The
 * server takes its client files from the working directory and its origins from the environment,
 * so both are prepared first and the server is imported afterwards. Most tests use `send` on that
 * shared server; the error cases and the network test start servers of their own. `captureConsole`
 * both silences the expected output and makes it readable, and the spies are removed after each
 * test.
 */
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { type AddressInfo, isIPv4 } from 'node:net';
import { networkInterfaces, tmpdir } from 'node:os';
import { join } from 'node:path';
import express from 'express';
import { afterAll, afterEach, expect, test, vi } from 'vitest';
import { DatabaseError, ModelValidationError, UniqueViolationError } from '../../server/lib/errors.ts';
import { errorHandler } from '../../server/middleware/errorHandler.ts';
import { logger } from '../../server/utils/logger.ts';

// Working directory with a built client, which the server reads from there.
const home = mkdtempSync(join(tmpdir(), 'vantiro-client-'));
mkdirSync(join(home, 'public/client/assets'), { recursive: true });
writeFileSync(join(home, 'public/client/index.html'), '<title>The client</title>');
writeFileSync(join(home, 'public/client/assets/App-1a2b.js'), 'start()');
process.chdir(home);
process.env.CLIENT_URL = 'https://shop.example';
process.env.CORS_ORIGINS = ' https://other.example/ ,,';

/**
 * Imported dynamically, because static imports run before the statements of a module, and the
 * server would then load without the directory and variables set above.
 */
const { address, anOwner, send, signIn } = await import('../support/server.ts');
const { app } = await import('../../server/app.ts');
const { db } = await import('../../server/lib/database.ts');

afterAll(() => {
  // Leaves the directory before removing it, as some systems refuse to delete the working
  // directory of a running process.
  process.chdir(tmpdir());
  rmSync(home, { recursive: true });
});
afterEach(() => vi.restoreAllMocks());

/** Captures the console output and returns a function that reads it. */
function captureConsole(stream: 'log' | 'warn' | 'error') {
  const print = vi.spyOn(console, stream).mockImplementation(() => {});
  // Reads the calls when asked, so it also returns what was printed after the capture began.
  return () => print.mock.calls.flat().join(' ');
}

test.each([
  'https://shop.example',
  'https://other.example',
  'http://192.168.1.20:5173',
  'http://172.31.0.1',
  'http://10.0.0.7',
  'http://localhost:8100',
  'http://[::1]:3000',
])('a page of %s may call the server', async origin => {
  const { status, headers } = await send('GET', '/health', { headers: { origin } });
  expect(status).toBe(200);
  expect(headers.get('access-control-allow-origin')).toBe(origin);
  expect(headers.get('access-control-allow-credentials')).toBe('true');
});

// Each origin is a near miss: another scheme for a configured host, the first address range after
// the private block, and a host name that merely begins with a private address. Browsers send
// `null` for pages without an origin of their own, such as sandboxed ones.
test.each([
  'https://elsewhere.example',
  'http://shop.example',
  'http://172.32.0.1',
  'http://10.0.0.7.elsewhere.example',
  'null',
])('a page of %s is refused', async origin => {
  const log = captureConsole('warn');
  const { status, headers } = await send('GET', '/health', { headers: { origin } });
  expect(status).toBe(500);
  expect(headers.get('access-control-allow-origin')).toBeNull();
  expect(log()).toBe(`Global error handler: Origin not allowed by CORS: ${origin}`);
});

test('a preflight request gets the allowed methods and headers, and reaches no route', async () => {
  const { status, headers, body } = await send('OPTIONS', '/api/roles', {
    headers: { origin: 'http://10.0.0.7' },
  });
  // The same path without a token would answer 401 if the request reached the route, so 204 shows
  // that it was answered earlier.
  expect({ status, body }).toEqual({ status: 204, body: '' });
  expect(headers.get('access-control-allow-methods')).toBe('GET,POST,PUT,PATCH,DELETE,OPTIONS');
  expect(headers.get('access-control-allow-headers')).toContain('Authorization');
});

test('texts lose the blanks around them, in the body, the query and the path', async () => {
  const log = vi.spyOn(logger, 'info');
  const account = { username: 'ana', email: 'ana@shop.co', password: 'secret-1', full_name: '  Ana\u00a0' };
  // The field name has blanks too; untrimmed, the company name would not be found under its key.
  const body = { ...account, ' company_name ': 'At Ana’s' };
  expect((await send('POST', '/api/auth/register', { body })).status).toBe(201);
  const owner = await signIn(account.email, account.password);
  expect(owner.user).toMatchObject({ full_name: 'Ana', company: { name: 'At Ana’s' } });
  // Only `full_name` counts as a trimmed field: the value of the company name has no blanks, just
  // its key. The sign-in that followed had nothing to trim and logged nothing.
  expect(log.mock.calls).toEqual([
    ['Request data trimmed', expect.objectContaining({ method: 'POST', trimmedFields: 1 })],
  ]);

  const { user_id } = owner.user;
  expect((await owner.get(`/api/users/%20${user_id}%20`)).body.data.user_id).toBe(user_id);
  const found = await owner.get('/api/roles?name=%20cashier%20');
  expect(found.body.data).toMatchObject([{ name: 'cashier' }]);
});

// Some routers ask for a token before they look for a route, so an unknown path below them answers
// 401 and does not tell whether it exists. The client page is served for GET only, hence the 404
// for a POST to one of its paths.
test.each([
  { method: 'GET', path: '/api/roles/a/b', status: 401, message: 'Access token is required' },
  { method: 'GET', path: '/api/locations/a/b', status: 401, message: 'Access token is required' },
  { method: 'GET', path: '/api/dian/a', status: 401, message: 'Access token is required' },
  { method: 'GET', path: '/api/dashboard/a', status: 404, message: 'Route not found' },
  { method: 'GET', path: '/api/nothing?page=1', status: 404, message: 'Route not found' },
  { method: 'POST', path: '/pos-sale/3', status: 404, message: 'Route not found' },
])('$method $path without a sign-in answers $status', async ({ method, path, status, message }) => {
  const reply = await send(method, path);
  expect(reply.status).toBe(status);
  // The path is expected only with a 404, including its query; spreading `false` adds nothing.
  expect(reply.body).toEqual({ success: false, message, ...(status === 404 && { path }) });
});

test('an address that cannot be read is refused', async () => {
  captureConsole('error');
  // `%zz` is not a valid percent escape, so decoding the path parameter fails before a product is
  // looked up.
  const { status, body } = await (await anOwner()).get('/api/products/%zz');
  expect({ status, body }).toEqual({
    status: 400,
    body: { success: false, message: 'The address cannot be read' },
  });
});

// Paths that match no file get the page of the client, so that a reload of one of its own
// addresses works.
test.each(['/', '/pos-sale/3', '/uploads/missing.png'])('%s shows the client', async path => {
  const { status, body } = await send('GET', path);
  expect({ status, body }).toEqual({ status: 200, body: '<title>The client</title>' });
});

test.each([
  ['/assets/App-1a2b.js', 'public, max-age=31536000, immutable'],
  // A file of an earlier build no longer exists, so its response must not be cached.
  ['/assets/App-0000.js', 'public, max-age=0'],
  ['/', 'public, max-age=0'],
])('a browser keeps %s as long as it stays the same', async (path, kept) => {
  expect((await send('GET', path)).headers.get('cache-control')).toBe(kept);
});

test('a browser keeps no response of the API, which the next user of the device could read', async () => {
  const { token } = await anOwner();
  const foreign = { origin: 'https://elsewhere.example' };
  // Covers an answer from each stage: a found list, a missing row, an unknown route, a path in
  // other letter case, and a refusal by the origin check before any route. The header must
  // therefore be set ahead of all of them.
  for (const [path, status, headers] of [
    ['/api/clients', 200],
    ['/api/clients/0', 404],
    ['/api/nothing', 404],
    ['/API/clients', 200],
    ['/api/clients', 500, foreign],
  ] as const) {
    const reply = await send('GET', path, { token, headers });
    expect([reply.status, reply.headers.get('cache-control')]).toEqual([status, 'no-store']);
  }
});

// The validation error carries the refused value `x`, but the exact comparison expects only field
// and message, so the value must not be sent back. Likewise `A detail` must give way to the
// general message.
test.each([
  {
    error: new UniqueViolationError([{ field: 'name', value: 'x' }]),
    status: 409,
    answer: { field: 'name' },
  },
  {
    error: new ModelValidationError([{ field: 'name', message: 'Too long', value: 'x' }]),
    status: 400,
    answer: { errors: [{ field: 'name', message: 'Too long' }] },
  },
  { error: Object.assign(new Error(), { code: 'ECONNREFUSED' }), status: 503, answer: {} },
  { error: new DatabaseError('Not prepared', 'ER_UNKNOWN_COM_ERROR'), status: 503, answer: {} },
  { error: new DatabaseError('Locked', 'ER_LOCK_WAIT_TIMEOUT'), status: 503, answer: {} },
  { error: new DatabaseError('Too many connections', 'ER_CON_COUNT_ERROR'), status: 503, answer: {} },
  { error: new Error('A detail'), status: 500, answer: { message: 'Internal server error' } },
])('an unhandled error answers $status', async ({ error, status, answer }) => {
  captureConsole('error');
  // Nothing here calls `next`; Express has to hand the rejected promise to the error handler.
  const failing = express().use(() => Promise.reject(error), errorHandler);
  // Port 0 picks a free port, and `await using` closes the server even when an expectation fails.
  await using server = createServer(failing).listen(0);
  const { port } = server.address() as AddressInfo;
  const response = await fetch(`http://127.0.0.1:${port}`);
  expect(response.status).toBe(status);
  // `answer` is spread last, so its own message replaces the loose check for any string.
  expect(await response.json()).toEqual({ success: false, message: expect.any(String), ...answer });
});

test.skipIf(db.dialect === 'mysql')(
  'on a full disk nothing is stored, and the response names the reason',
  async () => {
    const owner = await anOwner();
    const limit = (pages: number) => db.run(`PRAGMA max_page_count = ${pages}`);
    const describe = () => owner.post('/api/products', { name: 'Arroz', description: 'x'.repeat(60_000) });
    captureConsole('error');

    // SQLite does not go below the current size of the file, so a limit of 1 means that no page
    // can be added. The description of 60,000 characters needs new pages and therefore fails.
    await limit(1);
    const { status, body } = await describe();
    expect({ status, message: body.message }).toEqual({
      status: 507,
      message: 'The disk of the server is full',
    });
    // Raised again before the repeat, which shows that the server recovers once there is space,
    // and lets later tests write.
    await limit(1_000_000);
    expect((await describe()).status).toBe(201);
  },
);

test('a malformed body answers 500, and its password is not logged', async () => {
  const log = captureConsole('error');
  // Without RUN_MODE, as on a server set up by hand, responses contain no error details either.
  vi.stubEnv('RUN_MODE', '');
  const response = await fetch(`${address}/api/auth/login`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: '{"password":"hidden"x}',
  });
  expect(response.status).toBe(500);
  vi.unstubAllEnvs();
  expect(await response.json()).toEqual({ success: false, message: 'Internal server error' });
  // The parser's error can quote the text it failed on, so the log must name the kind of error
  // without its details.
  expect(log()).toContain('Global error handler: SyntaxError');
  expect(log()).not.toContain('hidden');
});

test.each([
  { forwarded: '203.0.113.9', client: '203.0.113.9' },
  { forwarded: '203.0.113.9, 192.168.1.2', client: '203.0.113.9' },
  { forwarded: '198.51.100.1, 203.0.113.9', client: '203.0.113.9' },
])('forwarded for $forwarded, a request is logged as one of $client', async ({ forwarded, client }) => {
  const log = captureConsole('log');
  const headers = { 'x-forwarded-for': forwarded, referer: 'http://a.example/', 'user-agent': 'a "till"' };
  const reply = await send('GET', '/api/nothing?page=1', { headers });
  const length = reply.headers.get('content-length');
  // The log line may be written after the client already has its reply.
  await vi.waitFor(() => expect(log()).not.toBe(''));
  // Cuts out the timestamp in brackets, which changes with each run, and leaves the parts before
  // and after it.
  const [start, ...rest] = log().split(/ \[.*?\] /);
  expect(start).toBe(`${client} - -`);
  expect(rest).toEqual([
    `"GET /api/nothing?page=1 HTTP/1.1" 404 ${length} "http://a.example/" "a \\"till\\""`,
  ]);
});

/**
 * First IPv4 address that other devices could reach; undefined on a machine without a network,
 * where the test is skipped.
 */
const networkAddress = Object.values(networkInterfaces())
  .flatMap(addresses => addresses ?? [])
  .find(({ address, internal }) => isIPv4(address) && !internal)?.address;

test.skipIf(!networkAddress)(
  'another device of the shop gets a client that works over plain http',
  async () => {
    const server = createServer(app).listen(0, '0.0.0.0');
    // The port can be read for certain once the server is listening.
    await once(server, 'listening');
    const origin = `http://${networkAddress}:${(server.address() as AddressInfo).port}`;
    // Browsers send an Origin header with the client's own module scripts.
    const { status, headers } = await fetch(origin, { headers: { origin } });
    server.close();

    expect(status).toBe(200);
    expect(headers.get('strict-transport-security')).toBeNull();
    const policy = headers.get('content-security-policy')?.split(';');
    expect(policy).toEqual(expect.arrayContaining(['connect-src *', 'img-src * data: blob:']));
    // This directive would make browsers fetch the scripts over https, which a server on plain
    // http does not answer.
    expect(policy).not.toContain('upgrade-insecure-requests');
  },
);

test('an uploaded picture can run no script', async () => {
  const owner = await anOwner();
  const form = new FormData();
  const picture = '<svg xmlns="http://www.w3.org/2000/svg"><script>alert(1)</script></svg>';
  form.set('logo', new File([picture], 'logo.html', { type: 'image/svg+xml' }));
  const { file_url } = (await owner.post('/api/files', form)).body.data;
  const { headers, body } = await send('GET', `/uploads/${file_url}`);
  // Deleted before the expectations, so a failure leaves no file behind.
  await owner.delete(`/api/files/${file_url}`);

  expect(body).toBe(picture);
  expect(headers.get('content-type')).toContain('image/svg+xml');
  // Without further keywords, `sandbox` forbids scripts when the picture is opened as a page of
  // its own; the stored markup itself stays unchanged, as the body shows.
  expect(headers.get('content-security-policy')).toBe('sandbox');
  expect(headers.get('x-content-type-options')).toBe('nosniff');
});
