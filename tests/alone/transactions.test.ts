/*
 * Tests the transactions of `db` through the `Role` model, whose table is emptied before each
 * test. `names` reads the table back, so its content shows which transactions were stored and
 * which were rolled back. Where the order matters, promises hold a transaction open until a
 * competing statement has been sent; short pauses make transactions overlap. Three tests run on
 * MySQL only, as they replace methods of its driver or read its counters.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { Connection } from 'mysql2/promise';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { db } from '../../server/lib/database.ts';
import { Role } from '../../server/model/access/role.ts';
import { createSchema } from '../support/schema.ts';

beforeAll(createSchema);
beforeEach(async () => {
  await Role.destroy({});
});
afterAll(() => db.close());

/**
 * Joins the transaction it is called in and then sees that transaction's own uncommitted rows;
 * called outside, it sees stored rows only.
 */
const names = async () => (await Role.findAll({ order: { name: 'asc' } })).map(role => role.name);

test('of forty simultaneous transactions, exactly those that succeed are stored', async () => {
  const change = (number: number) =>
    db.transaction(async () => {
      await Role.create({ name: `first ${number}` });
      // Lets the other transactions run between the two inserts, so that mixed-up connections
      // would show.
      await pause(1);
      await Role.create({ name: `second ${number}` });
      // Odd numbers fail after both inserts. The 20 even ones store two rows each, which gives the
      // 40 names expected below.
      if (number % 2) throw new Error('No');
    });
  const results = await Promise.allSettled(Array.from({ length: 40 }, (_, number) => change(number)));

  expect(results.filter(({ status }) => status === 'fulfilled')).toHaveLength(20);
  const stored = await names();
  expect(stored).toHaveLength(40);
  expect(stored.filter(name => Number(name.split(' ')[1]) % 2)).toEqual([]);
});

test('a statement outside never sees or joins an open transaction', async () => {
  // `started` reports that the row has been written, and `gate` keeps the transaction open until
  // the outside statements are on their way.
  const gate = Promise.withResolvers<void>();
  const started = Promise.withResolvers<void>();
  const change = db.transaction(async () => {
    await Role.create({ name: 'inside' });
    expect(await names()).toEqual(['inside']);
    started.resolve();
    await gate.promise;
    throw new Error('Taken back');
  });
  await started.promise;
  // Neither promise is awaited yet: a statement may have to wait for the open transaction, and
  // awaiting it before the gate opens could block the test for good.
  const seen = names();
  const written = Role.create({ name: 'outside' });
  await pause(20);
  gate.resolve();

  await expect(change).rejects.toThrow('Taken back');
  expect(await seen).not.toContain('inside');
  await written;
  expect(await names()).toEqual(['outside']);
});

test('transactions and single statements are retried after a deadlock', async () => {
  // Simultaneous inserts get their ids in no fixed order, hence the sorting. `first` and `last`
  // are the two lowest ids; the other 28 serve to make one transaction large.
  const [first, last, ...others] = await Promise.all(
    Array.from({ length: 30 }, (_, number) => Role.create({ name: `role ${number}` })),
  ).then(roles => roles.toSorted((a, b) => a.role_id - b.role_id).map(role => role.role_id));
  const describe = (description: string, ...role_id: (number | undefined)[]) =>
    Role.update({ description }, { role_id: role_id as number[] });

  // Deadlock: each transaction locks one of two rows and then needs the other.
  const hasBegun = Promise.withResolvers<void>();
  const large = db.transaction(async () => {
    await describe('large', last, ...others);
    hasBegun.resolve();
    // Gives the statement time to lock `first` and queue for `last`, which this transaction
    // already holds. InnoDB tends to roll back the side that changed fewer rows, here the single
    // statement.
    await pause(100);
    await describe('large', first);
  });
  await hasBegun.promise;
  const statement = describe('statement', first, last);
  await Promise.all([large, statement]);
  // The large transaction held `last` before the statement was sent, so the statement finishes
  // after it and its text remains in both rows.
  expect(await Role.count({ description: 'statement' })).toBe(2);

  const inOrder = (...keys: (number | undefined)[]) =>
    db.transaction(async () => {
      await describe('transaction', keys[0]);
      // Both transactions take their first row during this pause, then each wants the row of the
      // other.
      await pause(50);
      await describe('transaction', keys[1]);
    });
  await Promise.all([inOrder(first, last), inOrder(last, first)]);
  expect(await Role.count({ description: 'transaction' })).toBe(2);
});

test('a failed inner transaction rolls back the outer one, even if its error was caught', async () => {
  const change = db.transaction(async () => {
    await Role.create({ name: 'outer' });
    // The caught error must still reach the caller of the outer transaction, otherwise half a
    // change could be committed.
    await db.transaction(() => Promise.reject(new Error('Inner'))).catch(() => {});
  });
  await expect(change).rejects.toThrow('Inner');
  expect(await names()).toEqual([]);
});

test('afterCommit callbacks run after the commit, and not after a rollback', async () => {
  const seen: string[][] = [];
  const follow = async () => {
    seen.push(await names());
  };
  await db.transaction(async () => {
    // Registered before the insert, yet it must see 'stored', which proves that it waits for the
    // commit.
    await db.afterCommit(follow);
    await Role.create({ name: 'stored' });
  });
  const failing = db.transaction(async () => {
    await db.afterCommit(follow);
    throw new Error('No');
  });
  await expect(failing).rejects.toThrow('No');
  expect(seen).toEqual([['stored']]);
});

test('a failure after the commit is logged and leaves the change as it is', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  await db.transaction(async () => {
    await db.afterCommit(() => Promise.reject(new Error('Too late')));
    await Role.create({ name: 'stored' });
  });
  expect(log).toHaveBeenCalledOnce();
  expect(await names()).toEqual(['stored']);
});

test('a statement that runs after its transaction has ended is refused', async () => {
  const end = Promise.withResolvers<void>();
  let late: Promise<unknown> = Promise.resolve();
  await db.transaction(async () => {
    // The callback is created inside the transaction and still belongs to it when it runs,
    // although the transaction has ended by then.
    late = end.promise.then(() => Role.create({ name: 'late' }));
  });
  end.resolve();
  await expect(late).rejects.toThrow('already ended');
});

test('failed start-up work is repeated before the next statement, once for all waiting callers', async () => {
  let isAway = true;
  const work = vi.fn(async () => {
    await pause(5);
    if (isAway) throw new Error('The database is away');
    // The work itself uses transactions and callbacks. These must not wait for the start-up to
    // finish, or it would wait for itself.
    await db.transaction(async () => {
      await db.afterCommit(names);
      await Role.create({ name: 'made at the start' });
    });
  });
  await expect(db.start(work)).rejects.toThrow('away');
  await expect(names()).rejects.toThrow('away');
  isAway = false;
  const seen = await Promise.all([names(), db.transaction(names), names()]);
  expect(seen).toEqual(Array(3).fill(['made at the start']));
  // One run for `start`, one for the failed `names`, and one shared by the three simultaneous
  // callers.
  expect(work).toHaveBeenCalledTimes(3);
});

test.runIf(db.dialect === 'mysql')('transactions that fail to begin release their connections', async () => {
  // Replaced on the prototype, so it affects all connections, including those opened later.
  const query = vi.spyOn(Connection.prototype, 'query').mockRejectedValue(new Error('Not yet prepared'));
  const failing = Array.from({ length: 20 }, () => db.transaction(names));
  for (const { status } of await Promise.allSettled(failing)) expect(status).toBe('rejected');
  query.mockRestore();
  // If the 20 failures had kept their connections, there might be none left for this transaction.
  expect(await db.transaction(names)).toEqual([]);
});

test.runIf(db.dialect === 'mysql')(
  'a transaction is retried after a deadlock, even if its error was caught',
  async () => {
    let tries = 0;
    const givenUp = Object.assign(new Error('Deadlock found'), { code: 'ER_LOCK_DEADLOCK' });
    await db.transaction(async () => {
      tries += 1;
      await Role.create({ name: `try ${tries}` });
      // Set after the insert, so that the error hits the query of `names`. The callback swallows
      // it, but the transaction must still start over, and the row 'try 1' must be gone.
      if (tries === 1) vi.spyOn(Connection.prototype, 'execute').mockRejectedValueOnce(givenUp);
      await names().catch(() => {});
    });
    expect(await names()).toEqual(['try 2']);
  },
);

test.runIf(db.dialect === 'mysql')('a connection closes old prepared statements', async () => {
  await db.transaction(async () => {
    // Each number gives a different SQL text and so a statement of its own. With 510 prepared and
    // at least 10 closed, no more than 500 stay open.
    for (let number = 1; number <= 510; number += 1) await db.select(`SELECT ${number}`);
    // Session counters belong to one connection, so they are read inside the same transaction.
    const [closed] = await db.select<{ Value: string }>("SHOW SESSION STATUS LIKE 'Com_stmt_close'");
    expect(Number(closed?.Value)).toBeGreaterThanOrEqual(10);
  });
});
