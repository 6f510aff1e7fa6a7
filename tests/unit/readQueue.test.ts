import { expect, test } from 'vitest';
import type { ReadLimits, ReadPurpose } from '../../server/lib/driver.ts';
import { TooSlowError } from '../../server/lib/errors.ts';
import { runAsCaller } from '../../server/lib/fairSemaphore.ts';
import { ReadQueue } from '../../server/lib/reading/readQueue.ts';

const NOTHING = { names: [], lists: [] };

/** Fake database: statements time out except for reports, which end when the test resolves them. */
function aSlowDatabase() {
  const { promise, resolve } = Promise.withResolvers<void>();
  const reader = {
    atOnce: 2,
    async read(sql: string, _values: unknown, { seconds, countBytes: weigh }: ReadLimits) {
      weigh?.(1);
      if (sql === 'fails') throw new Error(sql);
      if (['slow', 'quick report'].includes(sql) && seconds < 30) throw new TooSlowError();
      if (sql === 'slow') await promise;
      return NOTHING;
    },
  };
  const queue = new ReadQueue(reader);
  const ask = (company: number, purpose: ReadPurpose, ...statements: string[]) =>
    runAsCaller(company, () =>
      queue.run(read => Promise.all(statements.map(sql => read(sql, []))), { purpose }).catch(String),
    );
  return { queue, ask, end: resolve };
}

test.each(['list', 'till'] as const)(
  'slow searches of many companies do not delay a read for a %s of another one',
  async purpose => {
    const { ask, end } = aSlowDatabase();
    const searches = [1, 2, 3, 4, 5, 6].map(company => ask(company, purpose, 'slow', 'slow'));
    expect(await ask(7, purpose, 'quick')).toEqual([NOTHING]);
    end();
    expect(await Promise.all(searches)).toEqual(Array(6).fill([NOTHING, NOTHING]));
  },
);

test('a slow list that fails after moving to the report queue releases its slot', async () => {
  const { ask, end } = aSlowDatabase();
  end();
  const failed = [1, 2, 3].map(company => ask(company, 'list', 'slow', 'fails'));
  expect(await Promise.all(failed)).toEqual(Array(3).fill('Error: fails'));
  for (const purpose of ['list', 'report'] as const) expect(await ask(4, purpose, 'slow')).toEqual([NOTHING]);
});

test('rows read before a list moved to the report queue are counted once', async () => {
  const { queue, end } = aSlowDatabase();
  end();
  let weight = 0;
  const weigh = (more: number) => {
    weight += more;
  };
  await queue.run(read => read('slow', []), { purpose: 'list', countBytes: weigh });
  expect(weight).toBe(1);
});

test('a slow search does not wait until another company has read its reports', async () => {
  const { ask, end } = aSlowDatabase();
  const others = [...Array(5).fill('report'), 'list'].map(purpose => ask(1, purpose, 'slow'));
  expect(await ask(2, 'list', 'quick report')).toEqual([NOTHING]);
  end();
  await Promise.all(others);
});

test('nothing is read for a request that was cancelled while it waited', async () => {
  const { queue } = aSlowDatabase();
  const signal = AbortSignal.abort(new Error('Gone'));
  await expect(queue.run(read => read('quick', []), { signal })).rejects.toThrow('Gone');
});

test('a failed report keeps its slot until its other statements have ended', async () => {
  const { ask, end } = aSlowDatabase();
  const failed = Array.from({ length: 4 }, () => ask(1, 'report', 'slow', 'fails'));
  let isRead = false;
  const next = ask(1, 'report', 'quick').then(() => {
    isRead = true;
  });
  expect(await ask(2, 'report', 'quick')).toEqual([NOTHING]);
  await new Promise(setImmediate);
  expect(isRead).toBe(false);
  end();
  await Promise.all([...failed, next]);
});
