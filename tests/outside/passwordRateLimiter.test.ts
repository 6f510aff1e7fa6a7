import { afterEach, expect, test, vi } from 'vitest';
import { preparePassword } from '../../server/model/access/user.ts';
import { anOwner, send } from '../support/server.ts';
import { letMinutesPass } from '../support/spans.ts';

/** Delays the hashing of new passwords until `begin` resolves. */
const hashing = vi.hoisted(() => ({ begin: Promise.resolve() }));
vi.mock('bcrypt', async original => {
  const bcrypt = await original<typeof import('bcrypt')>();
  const hash = (password: string, rounds: number) => hashing.begin.then(() => bcrypt.hash(password, rounds));
  return { ...bcrypt, hash };
});

const owner = await anOwner();
const { email } = owner;
const stateRoute = `login-companies/${owner.user.company_id}/reactivate`;

const FORGED_ADDRESS = { 'x-forwarded-for': '203.0.113.9' };
const attempt = (password: string, { route = 'login', by = email, headers = {} } = {}) =>
  send('POST', `/api/auth/${route}`, { headers, body: { email: by, password } });

/** Resets the rate limiters after each test. */
afterEach(() => letMinutesPass(15));

const countOf = (replies: { status: number }[], status: number) =>
  replies.filter(reply => reply.status === status).length;

test('after ten wrong passwords an account is blocked for that connection, whatever address it claims', async () => {
  for (let round = 1; round <= 5; round += 1) {
    expect((await attempt('wrong')).status).toBe(401);
    expect((await attempt(owner.password)).status).toBe(200);
    expect((await attempt('wrong', { route: stateRoute, by: email.toUpperCase() })).status).toBe(401);
  }
  const change = { current_password: owner.password, new_password: 'secret-2' };
  for (const { status, body } of [
    await attempt(owner.password),
    await attempt(owner.password, { headers: FORGED_ADDRESS }),
    await attempt(owner.password, { route: stateRoute }),
    await owner.put('/api/auth/change-password', change),
  ]) {
    expect([status, body.message]).toEqual([429, 'Too many wrong passwords. Try again in 15 minutes']);
  }
  letMinutesPass(15);
  // The limiters use a monotonic clock, so that a change of the system time has no effect.
  vi.setSystemTime(Date.now() - 5 * 60 * 60_000);
  expect((await attempt(owner.password)).status).toBe(200);
  vi.useRealTimers();
});

test('simultaneous attempts cannot exceed the limit of wrong passwords', async () => {
  const replies = await Promise.all(Array.from({ length: 15 }, (_, number) => attempt(`wrong ${number}`)));
  expect([countOf(replies, 401), countOf(replies, 429)]).toEqual([10, 5]);
});

test('a hundred wrong passwords block a connection, whatever accounts and addresses it names', async () => {
  const replies = await Promise.all(
    Array.from({ length: 105 }, (_, number) =>
      attempt('wrong', {
        by: `person${number}@shop.co`,
        headers: { 'x-forwarded-for': `203.0.113.${number}` },
      }),
    ),
  );
  expect([countOf(replies, 401), countOf(replies, 429)]).toEqual([100, 5]);
  expect((await attempt(owner.password, { headers: FORGED_ADDRESS })).status).toBe(429);
});

test('simultaneous sign-ins with the right password from one connection are all accepted', async () => {
  for (let wrong = 0; wrong < 9; wrong += 1) await attempt('wrong');
  const replies = await Promise.all(Array.from({ length: 110 }, () => attempt(owner.password)));
  expect(countOf(replies, 200)).toBe(110);
});

const register = (number: number) =>
  send('POST', '/api/auth/register', {
    headers: { 'x-forwarded-for': `203.0.113.${number}` },
    body: {
      username: `shop${number}`,
      email: `shop${number}@shop.co`,
      full_name: 'Somebody',
      password: 'secret-1',
    },
  });

test('one connection can register at most forty companies in fifteen minutes, and sign-ins work meanwhile', async () => {
  const registrations = Array.from({ length: 45 }, (_, number) => register(number));
  expect((await attempt(owner.password)).status).toBe(200);
  const replies = await Promise.all(registrations);
  expect([countOf(replies, 201), countOf(replies, 429)]).toEqual([40, 5]);
  expect((await register(46)).body.message).toBe('Too many registrations. Try again in 15 minutes');
  letMinutesPass(15);
  expect((await register(46)).status).toBe(201);
});

test('a sign-in does not wait for the password hashing of many registrations', async () => {
  const begin = Promise.withResolvers<void>();
  hashing.begin = begin.promise;
  const passwords = Array.from({ length: 30 }, () => preparePassword('secret-1'));
  expect((await attempt(owner.password)).status).toBe(200);
  begin.resolve();
  await Promise.all(passwords);
});
