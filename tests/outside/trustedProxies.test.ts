import { expect, test } from 'vitest';

process.env.TRUSTED_PROXIES = '10.0.0.5, 127.0.0.1';
const { anOwner, send } = await import('../support/server.ts');

test('behind a proxy a guesser closes the door to himself alone, whatever addresses he makes up', async () => {
  const { email, password } = await anOwner();
  const signIn = (sent: string, body: object) =>
    send('POST', '/api/auth/login', { headers: { 'x-forwarded-for': sent }, body });
  const guesses = Array.from({ length: 101 }, (_, number) =>
    // The proxy adds the last address, in the shop's network as on the internet.
    signIn(`203.0.113.${number}, 192.168.1.66`, { email: `person${number}@shop.co`, password: 'wrong' }),
  );
  const statuses = (await Promise.all(guesses)).map(({ status }) => status);
  expect(statuses.filter(status => status === 401)).toHaveLength(100);
  expect((await signIn('192.168.1.66', { email, password })).status).toBe(429);
  expect((await signIn('192.168.1.20', { email, password })).status).toBe(200);
});
