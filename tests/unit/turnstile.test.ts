import { expect, test, vi } from 'vitest';
import { BusyError } from '../../server/lib/errors.ts';
import { inNameOf, Turnstile } from '../../server/lib/turnstile.ts';

test('a queue that is full turns away whoever comes next, and lets people in again when it has moved', async () => {
  const turnstile = new Turnstile(2, 3);
  const end = Promise.withResolvers<string>();
  const admitted = Array.from({ length: 5 }, () => turnstile.pass(() => end.promise));
  await expect(turnstile.pass(() => 'late')).rejects.toThrow(BusyError);
  end.resolve('done');
  expect(await Promise.all(admitted)).toEqual(Array(5).fill('done'));
  expect(await turnstile.pass(() => 'late')).toBe('late');
});

/** Lets people of the companies come one after the other, and tells in which order they got in. */
async function orderOf(turnstile: Turnstile, companies: number[]) {
  const order: number[] = [];
  const work = (company: number) => () => {
    order.push(company);
    return new Promise(setImmediate);
  };
  await Promise.all(companies.map(company => inNameOf(company, () => turnstile.pass(work(company)))));
  return order;
}

test.each([
  { places: 1, came: [1, 1, 1, 1, 2, 2, 3], entered: [1, 2, 3, 1, 2, 1, 1] },
  // The last place is for those who have none.
  { places: 3, came: [1, 1, 1, 1, 1, 2], entered: [1, 1, 2, 1, 1, 1] },
])('where $places can be inside, companies that came as $came enter as $entered', async given => {
  expect(await orderOf(new Turnstile(given.places), given.came)).toEqual(given.entered);
});

test('companies that were long inside leave the last place to others, however many they are', async () => {
  const turnstile = new Turnstile(2);
  const enter = (company: number) => inNameOf(company, () => turnstile.enter());
  const first = await Promise.all([enter(1), enter(2)]);
  const now = performance.now();
  vi.spyOn(performance, 'now').mockReturnValue(now + 2000);
  for (const leave of first) leave();

  const leave = await enter(1);
  const entered: string[] = [];
  const second = enter(2).then(end => [entered.push('slow'), end] as const);
  const leaveSoon = await enter(3);
  entered.push('quick');
  leaveSoon();
  leave();
  (await second)[1]();
  expect(entered).toEqual(['quick', 'slow']);
  vi.restoreAllMocks();
});

test('a company whose queue is full leaves the one of another company open', async () => {
  const turnstile = new Turnstile(1, 1);
  const end = Promise.withResolvers<void>();
  const passed = [1, 1, 2].map(company => inNameOf(company, () => turnstile.pass(() => end.promise)));
  await expect(inNameOf(1, () => turnstile.pass(() => {}))).rejects.toThrow(BusyError);
  end.resolve();
  await Promise.all(passed);
});
