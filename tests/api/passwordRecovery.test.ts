/*
 * Tests password recovery over HTTP, with a small local server playing the account service. That
 * server notes each call in `asked` and answers with `reply`; both, and the environment settings,
 * are put back before each test, so a test may change them freely. The first tests ask for a
 * recovery link and check what the account service is sent and how its answers are translated. The
 * last ones take the other direction, where the account service sets a new password and proves
 * itself with a shared token.
 */
import { once } from 'node:events';
import { createServer, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import { json } from 'node:stream/consumers';
import { afterAll, beforeEach, expect, test } from 'vitest';
import { Company } from '../../server/model/access/company.ts';
import { User } from '../../server/model/access/user.ts';
import { anOwner, type Person, send, signIn } from '../support/server.ts';

/** Fake account service: records its requests, and responds with `reply`. */
const asked: { request: IncomingMessage; body: unknown }[] = [];
/**
 * With 'silence' the request is recorded but never answered, which makes the caller run into its
 * timeout.
 */
let reply: { status?: number; text: string } | 'silence';
const accountService = createServer(async (request, response) => {
  // The body is read before anything is pushed, so `asked` holds only complete requests.
  asked.push({ request, body: await json(request) });
  if (reply !== 'silence') response.writeHead(reply.status ?? 200).end(reply.text);
}).listen(0, '127.0.0.1');
// Port 0 lets the system choose a free port, which is known only once the server listens.
await once(accountService, 'listening');
const { port } = accountService.address() as AddressInfo;

afterAll(() => {
  // Connections are dropped first, because close() alone does not end a request that is still
  // waiting for an answer.
  accountService.closeAllConnections();
  accountService.close();
});

beforeEach(() => {
  // Emptied in place, as the fake service keeps pushing to this same array.
  asked.length = 0;
  // Here the link is nested in `data`; other tests put it at the top level, and both forms must be
  // understood.
  reply = { text: JSON.stringify({ data: { resetUrl: 'https://portal.example/reset' } }) };
  // The address has a path and surplus slashes on purpose: requests must arrive under
  // `/portal/api/` with single slashes. Tests also change these settings while the server runs, so
  // it has to read them for each request.
  Object.assign(process.env, {
    ADMIN_PORTAL_URL: `http://127.0.0.1:${port}/portal//`,
    ADMIN_INGEST_TOKEN: 'shared',
    ADMIN_PORTAL_TIMEOUT_MS: '',
    LUMIDORA_ENVIRONMENT: 'shop',
  });
});

/** An owner whose company is registered with the account service. */
async function anAccountHolder(details = {}) {
  const owner = await anOwner(details);
  // The space and the `ñ` make sure that the name is encoded when it becomes part of a URL; the
  // company id makes it unique.
  await nameAccount(owner, `shop ñ-${owner.user.company_id}`);
  return owner;
}

/**
 * Saves the account name as a company setting. Posting it again replaces the earlier name, which
 * the test of refused paths relies on.
 */
const nameAccount = ({ post, user: { company_id } }: Person, setting_value: string) =>
  post('/api/settings', { company_id, setting_key: 'account_service_id', setting_value });

const recover = (company_id: unknown, email: unknown) =>
  send('POST', '/api/auth/recover-password', { body: { company_id, email } });

/**
 * Sends the right token unless a test passes its own headers; `{}` sends none.
 */
const reset = (body: object, headers: Record<string, string> = { 'x-admin-ingest-token': 'shared' }) =>
  send('POST', '/api/auth/admin/password-reset', { headers, body });

test('a user who forgot the password gets a link from the account service', async () => {
  const { user } = await anAccountHolder({ email: 'Lost@Shop.co', company_name: 'Lost & Found' });
  const { user_id, company_id } = user;
  // The id goes as text and the address with other capitals and a leading space, yet the reply
  // must show both as they are stored.
  const { status, body } = await recover(String(company_id), ' LOST@shop.co ');
  expect({ status, body }).toEqual({
    status: 200,
    body: {
      success: true,
      message: 'Password recovery email sent successfully',
      data: {
        user_id,
        company_id,
        email: 'Lost@Shop.co',
        company: 'Lost & Found',
        sent: true,
        deliveredBy: 'admin_portal_email',
        expiresAt: null,
      },
    },
  });

  // The URL shows the space as `%20` and `ñ` as `%C3%B1`, and the token travels in two headers.
  const [call] = asked;
  expect(call?.request).toMatchObject({
    method: 'POST',
    url: `/portal/api/registrations/shop%20%C3%B1-${company_id}/password-reset`,
    headers: { authorization: 'Bearer shared', 'x-admin-ingest-token': 'shared' },
  });
  // toEqual also fails on extra fields, so the account service is told the ids of the user but not
  // the e-mail address.
  expect(call?.body).toEqual({
    sendEmail: true,
    requestedBy: { source: 'lumidora_login', user_id, company_id },
    environment: 'shop',
    source: 'lumidora-v2',
    sent_at: expect.stringMatching(/^\d{4}-\d\d-\d\dT[\d:]{8}\.\d{3}Z$/),
  });
});

/**
 * The general reply for trouble that the user cannot solve, without the details from the account
 * service.
 */
const failure = { status: 500, message: 'Internal server error while recovering password' };
const notConfigured = { status: 503, message: 'Password recovery email is not configured' };

// Only the message of the 422 answer reaches the user, with status 400; that of the 404 is
// replaced by the general one. A redirect counts as a failure even if its body holds a link.
test.each([
  {
    given: { text: '{"resetUrl":""}' },
    expected: { status: 502, message: 'Password recovery link could not be generated' },
  },
  { given: { text: '' }, expected: notConfigured },
  { given: { status: 404, text: '{"message":"No such account"}' }, expected: failure },
  {
    given: { status: 422, text: '{"message":"A name is required"}' },
    expected: { status: 400, message: 'A name is required' },
  },
  { given: { status: 302, text: '{"resetUrl":"x"}' }, expected: failure },
  { given: 'silence' as const, expected: failure },
])('when the account service answers $given, the response is $expected', async ({ given, expected }) => {
  const { user, email } = await anAccountHolder();
  reply = given;
  // A wait of 200 ms is enough to see the timeout without slowing down the tests.
  if (given === 'silence') process.env.ADMIN_PORTAL_TIMEOUT_MS = '200';
  const { status, body } = await recover(user.company_id, email);
  expect({ status, message: body.message }).toEqual(expected);
});

// Each name could change which URL is called. For example, `/registrations/../password-reset` is
// shortened to `/password-reset`, and a `?` or `#` would cut off the rest of the path.
test.each(['..', '.', '../../admin/users/1', '1/2', '..\\1', '%2e%2e', '1?a=b', '1#'])(
  'the account "%s" is refused as a path, without a request to the account service',
  async account => {
    const owner = await anAccountHolder();
    // Replaces the valid name that anAccountHolder has just stored.
    await nameAccount(owner, account);
    const { status, body } = await recover(owner.user.company_id, owner.email);
    expect({ status, message: body.message }).toEqual(notConfigured);
    expect(asked).toEqual([]);
  },
);

test('the response says whether the link was sent by e-mail, and when it expires', async () => {
  const { user, email } = await anAccountHolder();
  // `emailSent: false` turns the delivery into a link, while the first test, without that field,
  // counts as sent by e-mail. The expiry is passed on as received, even if it is no date.
  reply = { text: '{"resetUrl":"x","emailSent":false,"resetExpiresAt":"tomorrow"}' };
  const { body } = await recover(user.company_id, email);
  expect(body.data).toMatchObject({ deliveredBy: 'admin_portal_link', expiresAt: 'tomorrow' });
});

test('an unreachable or unconfigured account service is not reported as a database failure', async () => {
  const { user, email } = await anAccountHolder();
  // Nothing is expected to listen on port 1, so the connection fails at once.
  process.env.ADMIN_PORTAL_URL = 'http://127.0.0.1:1';
  expect(await recover(user.company_id, email)).toMatchObject({
    status: 500,
    body: { message: failure.message },
  });
  process.env.ADMIN_PORTAL_URL = '';
  expect(await recover(user.company_id, email)).toMatchObject({
    status: 503,
    body: { message: notConfigured.message },
  });
});

test('the account service is only asked for users of the chosen company', async () => {
  const { user, email } = await anAccountHolder();
  const other = await anAccountHolder();
  const { company_id } = user;
  const notLinked = 'User email is not linked to the selected company';
  expect((await recover(0, email)).body.message).toBe('Company is required');
  expect((await recover(company_id, 'nobody')).body.message).toBe('A valid email is required');
  expect((await recover(company_id, other.email)).body.message).toBe(notLinked);
  // Deactivated last, because the checks above need an active company.
  await Company.update({ is_active: false }, { company_id });
  expect(await recover(company_id, email)).toMatchObject({
    status: 403,
    body: { message: 'Company is inactive' },
  });
  // None of the four refusals may reach the account service.
  expect(asked).toEqual([]);
});

test('a user gets at most five recovery e-mails in fifteen minutes, and failed requests do not count', async () => {
  // This owner has no account name yet, which is what makes the second round below fail with 503.
  const owner = await anOwner();
  const { user, email } = owner;
  const other = await anAccountHolder();
  // Three rounds of five: a company that is not the user's, a company without an account, and then
  // successes. If the ten failures counted, the third round would already be refused.
  for (const { company_id, status } of [
    { company_id: other.user.company_id, status: 400 },
    { company_id: user.company_id, status: 503 },
    { company_id: user.company_id, status: 200 },
  ]) {
    if (status === 200) await nameAccount(owner, 'shop');
    for (let sent = 0; sent < 5; sent += 1) expect((await recover(company_id, email)).status).toBe(status);
  }
  // The sixth request uses capitals, so all spellings of an address must share one limit.
  expect(await recover(user.company_id, email.toUpperCase())).toMatchObject({
    status: 429,
    body: { message: 'Too many recovery e-mails. Try again in 15 minutes' },
  });
  // The refused sixth request was not passed on.
  expect(asked).toHaveLength(5);
});

test('the account service sets a new password, whatever the capitals of the e-mail', async () => {
  const { user } = await anAccountHolder({ email: 'Forgetful@Shop.co' });
  const { status, body } = await reset({ email: 'forgetful@shop.co', new_password: 'remembered' });
  const { user_id, company_id, company } = user;
  expect({ status, body }).toEqual({
    status: 200,
    body: {
      success: true,
      message: 'Password reset successfully',
      data: { user_id, company_id, email: 'Forgetful@Shop.co', company: company.name },
    },
  });
  // Signing in proves that the new password was really stored, not just reported.
  await signIn('forgetful@shop.co', 'remembered');
});

test('of e-mails that differ only in capitals, a reset finds the lower-case one or none', async () => {
  const first = await anAccountHolder({ email: 'Twin@shop.co' });
  const second = await anAccountHolder();
  // Earlier versions allowed this.
  await User.update({ email: 'TWIN@shop.co' }, { user_id: second.user.user_id });
  // Both stored addresses match if capitals are ignored, but neither matches exactly, so the reset
  // must not pick one of them.
  const change = { email: 'twin@shop.co', new_password: 'remembered' };
  expect(await reset(change)).toMatchObject({ status: 400, body: { message: 'User not found' } });
  // The company leaves a single candidate, so the capitals no longer matter.
  const inCompany = await reset({ ...change, company_id: first.user.company_id });
  expect(inCompany.body.data.user_id).toBe(first.user.user_id);
  await User.update({ email: 'twin@shop.co' }, { user_id: second.user.user_id });
  expect((await reset(change)).body.data.user_id).toBe(second.user.user_id);
});

test('a reset without the shared token is refused before anything else', async () => {
  const refused = { status: 401, body: { success: false, message: 'Invalid admin reset token' } };
  const right = { 'x-admin-ingest-token': 'shared' };
  // The form is empty as well, so a 401 instead of a 400 shows that the token is checked first.
  expect(await reset({}, {})).toMatchObject(refused);
  expect(await reset({}, { 'x-admin-ingest-token': 'another' })).toMatchObject(refused);
  // One right header does not make up for a wrong bearer token in the other.
  expect(await reset({}, { ...right, authorization: 'Bearer another' })).toMatchObject(refused);

  const missing = { status: 400, body: { message: 'Email and new password are required' } };
  // The bearer token is enough by itself, and below, an authorization of another kind is ignored
  // next to the right token. Both requests get as far as the check of the form.
  expect(await reset({}, { authorization: 'Bearer shared' })).toMatchObject(missing);
  expect(await reset({}, { ...right, authorization: 'Basic another' })).toMatchObject(missing);
  // 'short' has five characters, one fewer than required.
  const short = await reset({ email: 'a@b.co', new_password: 'short' });
  expect(short.body.message).toBe('New password must be at least 6 characters long');

  process.env.ADMIN_INGEST_TOKEN = '';
  expect(await reset({}, { 'x-admin-ingest-token': '' })).toMatchObject(refused);
  expect(await reset({}, {})).toMatchObject(refused);
});
