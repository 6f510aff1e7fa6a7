import { expect, test, vi } from 'vitest';

/** Password whose comparison waits for `slowComparisons`. */
const SLOW = 'slow';
const slowComparisons = vi.hoisted(() => Promise.withResolvers<void>());
vi.mock('bcrypt', async original => {
  const bcrypt = await original<typeof import('bcrypt')>();
  const compare = async (password: string, hash: string) => {
    if (password === SLOW) await slowComparisons.promise;
    return bcrypt.compare(password, hash);
  };
  return { ...bcrypt, compare };
});

process.env.TRUSTED_PROXIES = '10.0.0.5, 127.0.0.1';
const { db } = await import('../../server/lib/database.ts');
const { anOwner, send } = await import('../support/server.ts');

const signIn = async (sent: string, body: object) => {
  const { status } = await send('POST', '/api/auth/login', { headers: { 'x-forwarded-for': sent }, body });
  return status;
};

test('behind a proxy, wrong passwords block only the address that sent them, whatever addresses the client forges', async () => {
  const { email, password } = await anOwner();
  const guesses = Array.from({ length: 101 }, (_, number) =>
    // The proxy appends the last address, which counts even if it is private; the client can forge the others.
    signIn(`203.0.113.${number}, 192.168.1.66`, { email: `person${number}@shop.co`, password: 'wrong' }),
  );
  const statuses = await Promise.all(guesses);
  expect(statuses.filter(status => status === 401)).toHaveLength(100);
  expect(await signIn('192.168.1.66', { email, password })).toBe(429);
  expect(await signIn('192.168.1.20', { email, password })).toBe(200);
});

test.each([
  { guesser: '198.51.100.7', owner: '198.51.100.8', status: 200 },
  { guesser: '198.51.100.7', owner: '::ffff:198.51.100.7', status: 429 },
  // An IPv6 connection has a whole /64 network of addresses.
  { guesser: '2800:e2:0:1::66', owner: '2800:e2:0:1:2:3:4:5', status: 429 },
  { guesser: '2800:e2:0:1::66', owner: '2800:e2:0:2::66', status: 200 },
  // Link-local addresses belong to separate devices of the shop.
  { guesser: 'fe80::66', owner: 'fe80::20', status: 200 },
])('after ten guesses from $guesser the right password from $owner answers $status', async given => {
  const { email, password } = await anOwner();
  for (let guess = 0; guess < 10; guess += 1) {
    expect(await signIn(given.guesser, { email, password: 'wrong' })).toBe(401);
  }
  expect(await signIn(given.owner, { email, password })).toBe(given.status);
});

test('a sign-in does not wait for a hundred password attempts from another address', async () => {
  const { email, password } = await anOwner();
  const tries = Array.from({ length: 100 }, () => signIn('198.51.100.9', { email, password: SLOW }));
  // After these sign-ins at least one slow password is being compared.
  await Promise.all(Array.from({ length: 3 }, () => signIn('198.51.100.10', { email, password })));
  expect(await signIn('198.51.100.10', { email, password })).toBe(200);
  slowComparisons.resolve();
  await Promise.all(tries);
});

test('hundreds of simultaneous requests from one address do not stop others from listing the companies', async () => {
  const end = Promise.withResolvers<void>();
  const queueReads = db.queueReads.bind(db);
  const reading = vi
    .spyOn(db, 'queueReads')
    .mockImplementation((work, options) => queueReads(() => end.promise.then(work), options));
  const list = async (sent: string) =>
    (await send('GET', '/api/auth/login-companies', { headers: { 'x-forwarded-for': sent } })).status;
  const flood = Array.from({ length: 600 }, () => list('198.51.100.11'));
  await expect.poll(() => reading.mock.calls.length).toBe(600);
  const other = list('198.51.100.12');
  await expect.poll(() => reading.mock.calls.length).toBe(601);
  end.resolve();
  expect(await other).toBe(200);
  expect(await Promise.all(flood)).toContain(503);
  reading.mockRestore();
});
