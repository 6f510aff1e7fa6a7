/*
 * Checks that work under one lock name keeps its order when the browser offers neither
 * navigator.locks nor a database that answers.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { withLock } from '../../client/pos/account/withLock.ts';

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('while the browser does not open its database, a charge waits for the product that was added before it', async () => {
  vi.useFakeTimers();
  vi.stubGlobal('navigator', {});
  // This open request never fires an event, so only the passing of fake time can move the work on.
  vi.stubGlobal('indexedDB', { open: () => ({}) });
  const done: string[] = [];
  for (const work of ['a visit', 'a product', 'its charge']) {
    withLock('accounts', () => done.push(work));
    await vi.advanceTimersByTimeAsync(3000);
  }
  await vi.advanceTimersByTimeAsync(10_000);
  expect(done).toEqual(['a visit', 'a product', 'its charge']);
});
