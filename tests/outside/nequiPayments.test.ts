/*
 * Checks the route that validates a Nequi payment against a local wallet server, whose replies
 * each test sets through `wallet.token` and `wallet.status`. The route obtains an access token,
 * asks for the payment status with it, and reduces the answer to approved, pending, rejected or
 * unknown. The environment variables and the recorded requests are reset before each test, so a
 * test can change them without affecting the next. `wallet.asked` keeps the requests in order and
 * shows what was sent, or that nothing was.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { anOwner, type Person, send } from '../support/server.ts';
import { letMinutesPass } from '../support/spans.ts';
import { aWallet } from '../support/wallet.ts';

const wallet = await aWallet();
afterAll(wallet.close);

let owner: Person;
beforeAll(async () => {
  owner = await anOwner();
});

beforeEach(() => {
  // Lets the cached access token expire.
  letMinutesPass(60);
  // Empties the array in place, so that references to it stay valid.
  wallet.asked.length = 0;
  wallet.token = wallet.json({ access_token: 'token-1' });
  Object.assign(process.env, {
    NEQUI_AUTH_URL: `${wallet.url}/token`,
    NEQUI_API_BASE_URL: `${wallet.url}/payments//`,
    NEQUI_CLIENT_ID: 'shop',
    NEQUI_CLIENT_SECRET: 'secret',
    NEQUI_API_KEY: 'key-1',
    NEQUI_REQUEST_TIMEOUT_MS: '',
  });
});

const validate = (body: object = { reference: 'T-1' }) => owner.post('/api/nequi/payments/validate', body);

/**
 * Wraps a status in the nested reply format. The table of replies below also has flat ones, so the
 * route has to find the fields at both depths.
 */
const inEnvelope = (getStatusPaymentRS: object) => ({
  ResponseMessage: {
    ResponseHeader: { Status: { StatusDesc: 'SUCCESS' } },
    ResponseBody: { any: { getStatusPaymentRS } },
  },
});

test('several payment requests use one access token', async () => {
  const raw = inEnvelope({ status: '35', trnId: 'T-1' });
  wallet.status = wallet.json(raw);
  // One `reference` fills both `trnId` and `transactionId` in the request checked below, `amount`
  // becomes `value` and `phone` becomes `phoneNumber`. The empty `reference1` must not appear
  // there at all.
  const { status, body } = await validate({ reference: 'T-1', amount: 5000, reference1: '', phone: '300' });
  const result = {
    provider: 'nequi',
    environment: 'sandbox',
    status: {
      status: 'approved',
      rawStatus: '35',
      approved: true,
      pending: false,
      rejected: false,
      transactionId: 'T-1',
      message: 'SUCCESS',
    },
    raw,
  };
  // The result is expected twice, under `data` and spread over the top level of the body.
  // `toEqual` also rejects additional fields.
  expect({ status, body }).toEqual({ status: 200, body: { success: true, data: result, ...result } });

  await validate({ requestMessage: 'ready-made' });
  const [token, first, second] = wallet.asked;
  // Two validations make three requests: one for the token and two for the status. A token fetched
  // each time would make four.
  expect(wallet.asked).toHaveLength(3);
  expect(token).toMatchObject({
    body: 'grant_type=client_credentials',
    headers: { authorization: `Basic ${btoa('shop:secret')}` },
  });
  // The base URL ends in two slashes, of which one remains in the path.
  expect(first?.url).toBe('/payments/-services-paymentservice-getstatuspayment');
  expect(first?.headers).toMatchObject({ authorization: 'Bearer token-1', 'x-api-key': 'key-1' });
  const { RequestMessage } = JSON.parse(first?.body ?? '');
  expect(RequestMessage.RequestHeader).toMatchObject({ Channel: 'MF-001', ClientID: 'shop' });
  expect(RequestMessage.RequestBody.any.getStatusPaymentRQ).toEqual({
    trnId: 'T-1',
    transactionId: 'T-1',
    phoneNumber: '300',
    value: 5000,
  });
  // A ready-made message is passed on as it is, without the header and body that are built for the
  // first request.
  expect(JSON.parse(second?.body ?? '')).toEqual({ RequestMessage: 'ready-made' });
});

// The raw status is trimmed but keeps its capitals, the number 33 becomes text, and an empty
// `status` gives way to `paymentStatus`. An unknown status leaves all three flags false.
test.each([
  [inEnvelope({ status: ' paid ' }), 'approved', 'paid'],
  [{ transactionStatus: 33 }, 'pending', '33'],
  [{ status: '', paymentStatus: 'Expired' }, 'rejected', 'Expired'],
  [{ status: '99' }, 'unknown', '99'],
  [{}, 'unknown', ''],
])('the reply %j means %s', async (reply, status, rawStatus) => {
  wallet.status = wallet.json(reply);
  const { body } = await validate();
  expect(body.status).toMatchObject({
    status,
    rawStatus,
    approved: status === 'approved',
    pending: status === 'pending',
    rejected: status === 'rejected',
  });
});

const refusedToken = 'Nequi rechazo la autenticacion OAuth.';
const refusedStatus = 'Nequi no pudo validar el estado del pago.';
const noAnswer = 'No fue posible validar el pago Nequi.';

// Each pair holds the status code and body of a wallet reply, where code 0 means no reply. A 401
// or 403 from the wallet becomes 502, so a client cannot mistake it for the end of its own
// session; 404 is passed on with its details. The half token contains a line break once its JSON
// is parsed, which an HTTP header cannot carry.
test.each<{ what: string; token?: [number, string]; status?: [number, string]; expected: object }>([
  {
    what: 'refuses the credentials',
    token: [401, 'secret'],
    expected: { status: 502, message: refusedToken },
  },
  {
    what: 'gives no token',
    token: [200, '{"id_token":"secret"}'],
    expected: { status: 502, message: 'Nequi no devolvio access_token.' },
  },
  {
    what: 'gives half a token',
    token: [200, '{"token":"secret\\nmore"}'],
    expected: { status: 502, message: 'Nequi no devolvio access_token.' },
  },
  {
    what: 'refuses the key',
    status: [403, 'No key secret'],
    expected: { status: 502, message: refusedStatus },
  },
  { what: 'redirects the request', status: [302, ''], expected: { status: 502, message: refusedStatus } },
  {
    what: 'does not know the payment',
    status: [404, '{"code":"20"}'],
    expected: { status: 404, message: refusedStatus, details: { code: '20' } },
  },
  { what: 'never answers', status: [0, ''], expected: { status: 500, message: noAnswer } },
])('the user stays signed in when the wallet $what', async ({ token, status, expected }) => {
  if (status?.[0] === 0) process.env.NEQUI_REQUEST_TIMEOUT_MS = '200';
  const said = vi.spyOn(console, 'error').mockImplementation(() => {});
  // With code 0 the `&&` stops before anything is written, so the response stays open until the
  // route's timeout of 200 ms ends the wait.
  const answering =
    ([code, text]: [number, string]): typeof wallet.status =>
    response =>
      code && response.writeHead(code).end(text);
  if (token) wallet.token = answering(token);
  if (status) wallet.status = answering(status);
  const reply = await validate();
  expect({ status: reply.status, ...reply.body }).toMatchObject({ success: false, ...expected });
  // The word is both the client secret and part of several wallet replies. It may appear neither
  // in the answer to the user nor in the error log, hence the spy on `console.error`.
  expect(JSON.stringify([reply.body, said.mock.calls])).not.toContain('secret');
  said.mockRestore();
});

test('missing data are reported before a request to the wallet', async () => {
  wallet.status = wallet.json({});
  expect(await validate({ amount: 5 })).toMatchObject({
    status: 400,
    body: { message: 'Debes enviar transactionId, trnId o reference para validar el pago Nequi.' },
  });
  wallet.asked.length = 0;
  // Variables that are set but empty count as missing, and the message names all of them at once.
  Object.assign(process.env, { NEQUI_CLIENT_ID: '', NEQUI_API_KEY: '' });
  expect(await validate()).toMatchObject({
    status: 500,
    body: { message: 'Faltan variables Nequi: NEQUI_CLIENT_ID, NEQUI_API_KEY' },
  });
  expect(wallet.asked).toEqual([]);
  // Without a signed-in user the 401 comes from the server's own access check.
  expect((await send('POST', '/api/nequi/payments/validate', { body: {} })).status).toBe(401);
});
