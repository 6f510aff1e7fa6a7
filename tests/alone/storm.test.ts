import { expect, test, vi } from 'vitest';
import { routesOf } from '../support/routes.ts';

const { HttpError } = await import('../../server/lib/errors.ts');
const { app } = await import('../../server/app.ts');
const { anOpenShop } = await import('../support/shop.ts');
const { send } = await import('../support/server.ts');
const { aFuzzer } = await import('../support/fuzzer.ts');

const SHOPS = 8;
/** Number of random requests; the variable STORM sets another one. */
const REQUESTS = Number(process.env.STORM ?? 2000);

/** Expected refusals are logged by their message alone, unexpected errors with their stack. */
const isUnexpected = (logged: unknown) =>
  logged instanceof Error ? !(logged instanceof HttpError) : /\n +at /.test(String(logged));

test(`${REQUESTS} random requests of all kinds cause no unexpected error`, {
  timeout: 60_000 + REQUESTS * 50,
}, async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(console, 'log').mockImplementation(() => {});
  const routes = routesOf(app.router);
  let successes = 0;

  const weather = async (seed: number) => {
    const shop = await anOpenShop({ products: [{}, {}, {}] });
    const nextRequest = aFuzzer(shop, routes, seed);
    for (let sent = 0; sent < REQUESTS / SHOPS; sent += 1) {
      const { method, path, body } = nextRequest();
      const { status } = await send(method, path, { token: shop.owner.token, body });
      if (status < 400) successes += 1;
    }
  };
  await Promise.all(Array.from({ length: SHOPS }, (_, index) => weather(index + 1)));

  expect(log.mock.calls.flat().filter(isUnexpected)).toEqual([]);
  // With fewer successes, most requests would only have tested the validation.
  expect(successes).toBeGreaterThan(REQUESTS / 4);
});
