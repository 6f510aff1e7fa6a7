import { expect, test } from 'vitest';
import type { ReadLimits } from '../../server/lib/driver.ts';
import { TooSlowError } from '../../server/lib/errors.ts';
import { runAsCaller } from '../../server/lib/fairSemaphore.ts';
import { type ReadPurpose, ReadQueue } from '../../server/lib/readQueue.ts';

const NOTHING = { names: [], lists: [] };

/** Fake database: statements time out except for reports, which end when the test resolves them. */
function aSlowDatabase() {
  const { promise, resolve } = Promise.withResolvers<void>();
  const reader = {
    atOnce: 2,
    async read(sql: string, _values: unknown, { seconds, countBytes: weigh }: ReadLimits) {
      weigh?.(1);
      if (sql === 'fails') throw new Error(sql);
      if (sql === 'slow' && seconds < 30) throw new TooSlowError();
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
  'slow searches of many companies hold up no %s of another one',
  async purpose => {
    const { ask, end } = aSlowDatabase();
    const searches = [1, 2, 3, 4, 5, 6].map(company => ask(company, purpose, 'slow', 'slow'));
    expect(await ask(7, purpose, 'quick')).toEqual([NOTHING]);
    end();
    expect(await Promise.all(searches)).toEqual(Array(6).fill([NOTHING, NOTHING]));
  },
);

test('a slow list that fails among the reports leaves no slot taken', async () => {
  const { ask, end } = aSlowDatabase();
  end();
  const failed = [1, 2, 3].map(company => ask(company, 'list', 'slow', 'fails'));
  expect(await Promise.all(failed)).toEqual(Array(3).fill('Error: fails'));
  for (const purpose of ['list', 'report'] as const) expect(await ask(4, purpose, 'slow')).toEqual([NOTHING]);
});

test('what was read before a list began again among the reports takes no memory twice', async () => {
  const { queue, end } = aSlowDatabase();
  end();
  let weight = 0;
  const weigh = (more: number) => {
    weight += more;
  };
  await queue.run(read => read('slow', []), { purpose: 'list', countBytes: weigh });
  expect(weight).toBe(1);
});
