/*
 * Checks how a semaphore shares its slots among companies: by time used, by slots held and by the
 * number of waiting calls. The company of a call comes from the surrounding `runAsCaller`. Time is
 * the shared variable `now`, which replaces `performance.now` and moves only when a test or a task
 * raises it, so the expected orders do not depend on the machine.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { BusyError } from '../../server/lib/errors.ts';
import { FairSemaphore, runAsCaller } from '../../server/lib/fairSemaphore.ts';

let now = 0;
vi.spyOn(performance, 'now').mockImplementation(() => now);
afterEach(() => {
  now = 0;
});

/** Queues tasks of the given companies and durations, and returns the companies in the order in which they ran. */
async function orderOf(semaphore: FairSemaphore, times: [company: number, time: number][]) {
  const order: number[] = [];
  const work = (company: number, time: number) => async () => {
    order.push(company);
    // The task keeps its slot for one turn of the event loop, so that the other tasks are already
    // queued when it ends.
    await new Promise(setImmediate);
    now += time;
  };
  await Promise.all(
    times.map(([company, time]) => runAsCaller(company, () => semaphore.run(work(company, time)))),
  );
  return order;
}

test('the next free slot goes to the company that has used the least time', async () => {
  const came: [number, number][] = [
    [1, 50],
    [1, 50],
    [2, 20],
    [2, 20],
    [2, 20],
    [2, 20],
    [3, 1],
  ];
  // After the first three tasks the companies have used 50, 20 and 1. Company 2 then runs twice,
  // reaching 40 and 60, so company 1 with its 50 comes before the last task.
  expect(await orderOf(new FairSemaphore(), came)).toEqual([1, 2, 3, 2, 2, 1, 2]);
});

test('time that a company used long ago hardly counts', async () => {
  const semaphore = new FairSemaphore();
  const release = await semaphore.acquire();
  const first = orderOf(semaphore, [[1, 5000]]);
  release();
  await first;
  now += 60_000;
  const last = await semaphore.acquire();
  const later = orderOf(semaphore, [
    [2, 1000],
    [1, 1],
    [2, 1],
  ]);
  last();
  // Company 1 runs before the second task of company 2, so its 5000 of a minute ago weigh less
  // than the 1000 just used.
  expect(await later).toEqual([2, 1, 2]);
});

test('no company holds all slots', async () => {
  const semaphore = new FairSemaphore(3);
  const ask = (company: number) =>
    runAsCaller(company, () => semaphore.acquire(0)).then(
      () => 'gets one',
      () => 'waits',
    );
  const answers = [];
  for (const company of [1, 1, 1, 2, 3]) answers.push(await ask(company));
  expect(answers).toEqual(['gets one', 'gets one', 'waits', 'gets one', 'waits']);
});

test('the time of running work counts', async () => {
  const semaphore = new FairSemaphore(2);
  const acquire = (company: number) => runAsCaller(company, () => semaphore.acquire());
  await acquire(1);
  now += 100;
  const release = await acquire(2);
  now += 50;
  const order: number[] = [];
  // At 150, company 1 has held its slot for 150 and company 2 for 50. Only company 2 gets the
  // released slot, so only its promise is awaited.
  const waiting = [1, 2].map(company => acquire(company).then(() => order.push(company)));
  release();
  await waiting[1];
  expect(order).toEqual([2]);
});

test('slots that become free together go to different companies', async () => {
  const semaphore = new FairSemaphore(3);
  const acquire = (company: number) => runAsCaller(company, () => semaphore.acquire());
  const releases = await Promise.all([3, 4, 5].map(acquire));
  now += 100;
  const order: number[] = [];
  for (const company of [1, 1, 2, 2, 3]) acquire(company).then(() => order.push(company));
  for (const release of releases) release();
  await new Promise(setImmediate);
  // Company 3 has already used 100, yet it gets the last slot, because companies 1 and 2 each hold
  // one by then.
  expect(order).toEqual([1, 2, 3]);
});

test('a company with too many waiting calls is refused, and others are not', async () => {
  const semaphore = new FairSemaphore(1, 1);
  const end = Promise.withResolvers<string>();
  const run = (company: number) => runAsCaller(company, () => semaphore.run(() => end.promise));
  // With one slot and one waiting call per company, the first call runs, and the second and third
  // wait for different companies.
  const admitted = [1, 1, 2].map(run);
  await expect(run(1)).rejects.toThrow(BusyError);
  end.resolve('done');
  expect(await Promise.all(admitted)).toEqual(['done', 'done', 'done']);
  expect(await run(1)).toBe('done');
});
