import type { ChildProcess } from 'node:child_process';
import { subscribe, unsubscribe } from 'node:diagnostics_channel';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { SqlValue } from '../../server/lib/driver.ts';
import { DatabaseError, TooSlowError } from '../../server/lib/errors.ts';
import { ReadingProcessPool } from '../../server/lib/readingProcessPool.ts';
import { SqliteConnection } from '../../server/lib/sqliteConnection.ts';

let directory: string;
let file: string;
let pool: ReadingProcessPool;
let readers: ChildProcess[];
const watch = (message: unknown) => readers.push((message as { process: ChildProcess }).process);
beforeEach(() => {
  directory = mkdtempSync(join(tmpdir(), 'vantiro-pool-'));
  file = join(directory, 'shop.sqlite');
  new SqliteConnection(file).database.close();
  pool = new ReadingProcessPool(file);
  readers = [];
  subscribe('child_process', watch);
});
afterEach(async () => {
  vi.useRealTimers();
  unsubscribe('child_process', watch);
  await pool.close();
  rmSync(directory, { recursive: true, force: true });
});

const isAlive = ({ exitCode, signalCode }: ChildProcess) => exitCode === null && signalCode === null;
const NUMBERS = 'WITH RECURSIVE numbers (number) AS (SELECT 1 UNION ALL SELECT number + 1 FROM numbers)';
const ENDLESS = `${NUMBERS} SELECT COUNT(*) FROM numbers`;
const REPORT = `${NUMBERS} SELECT COUNT(*) FROM (SELECT number FROM numbers LIMIT 1000000)`;

async function read(sql: string, signal = new AbortController().signal): Promise<SqlValue[][]> {
  const lists: SqlValue[][] = [];
  const statement = { sql, values: [], caller: 'report of 1', seconds: 60, signal };
  for await (const { rows } of pool.read(statement)) lists.push(...rows);
  return lists;
}

test('a statement that becomes slow while the pool is closed starts no other reader', async () => {
  await read('SELECT 1');
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const report = expect(read(ENDLESS)).rejects.toThrow(DatabaseError);
  await new Promise(setImmediate);
  const { length } = readers;
  const closed = pool.close();
  vi.advanceTimersByTime(1000);
  await closed;
  expect(readers).toHaveLength(length);
  await report;
});

test('readers that die fail their report, and the next one finds another reader', async () => {
  const failure = expect(read(REPORT)).rejects.toThrow(DatabaseError);
  await expect.poll(() => readers.length).toBeGreaterThan(1);
  for (const reader of readers) reader.kill('SIGKILL');
  await failure;

  expect(await read('SELECT 2')).toEqual([[2]]);
  const ended = readers.filter(isAlive).map(reader => once(reader, 'exit'));
  for (const reader of readers) reader.kill('SIGKILL');
  await Promise.all(ended);
  expect(await read('SELECT 3')).toEqual([[3]]);
});

test.each([
  { ending: 'reaches its time limit', seconds: 0.3, Failure: TooSlowError },
  { ending: 'dies', seconds: 60, Failure: DatabaseError },
])('a reader that $ending between two batches fails the next one', async ({ ending, seconds, Failure }) => {
  const sql = `${NUMBERS} SELECT number FROM numbers`;
  const { signal } = new AbortController();
  const batches = pool.read({ sql, values: [], caller: 'list of 1', seconds, signal });
  expect((await batches.next()).value?.isLast).toBe(false);
  if (ending === 'dies') for (const reader of readers) reader.kill('SIGKILL');
  await expect.poll(() => readers.some(reader => !isAlive(reader))).toBe(true);
  await expect(batches.next()).rejects.toThrow(Failure);
});

test('a pool that can start no other reader goes on with those that it has', async () => {
  await read(REPORT);
  const { execPath } = process;
  try {
    // Starting a program below a file throws, as it does without memory.
    process.execPath = join(file, 'node');
    const asker = new AbortController();
    const endless = read(ENDLESS, asker.signal).catch(String);
    await read(REPORT);
    asker.abort('Gone');
    expect(await endless).toBe('Gone');
    expect(await read('SELECT 2')).toEqual([[2]]);
  } finally {
    process.execPath = execPath;
  }
});

test('a reader that hangs while it starts holds up no report', async () => {
  const report = read(REPORT);
  await expect.poll(() => readers.length).toBeGreaterThan(1);
  readers[0]?.kill('SIGSTOP');
  expect(await report).toEqual([[1_000_000]]);
});

test('cancelled reports end, and leave no reader behind', async () => {
  const asker = new AbortController();
  const reports = Array.from({ length: 20 }, () => read(ENDLESS, asker.signal));
  await expect.poll(() => readers.length).toBeGreaterThan(7);
  asker.abort(new Error('Gone'));
  const endings = await Promise.allSettled(reports);
  expect(endings).toEqual(Array(20).fill({ status: 'rejected', reason: new Error('Gone') }));
  expect(await read('SELECT 2')).toEqual([[2]]);
  await expect.poll(() => readers.filter(isAlive).length).toBeLessThan(7);
});
