/*
 * Checks a SQLite file that one server writes while separate reader processes answer queued reads.
 * Each test gets a new directory and database. Plain statements and transactions go through `db`,
 * and `db.queueReads` or `database.queuedReader` sends reads to the readers. Counting queries of
 * chosen length keep readers busy, so that tests can write, cancel, close or kill processes in the
 * middle of a read. `findReaders` shows which processes are left.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Worker } from 'node:worker_threads';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { DbConnection } from '../../server/lib/dbConnection.ts';
import { DatabaseError, TooSlowError } from '../../server/lib/errors.ts';
import { runAsCaller } from '../../server/lib/fairSemaphore.ts';
import { FileSqliteDatabase } from '../../server/lib/fileSqliteDatabase.ts';
import { findReaders } from '../support/findReaders.ts';

let directory: string;
let file: string;
let database: FileSqliteDatabase;
let db: DbConnection;
beforeEach(async () => {
  directory = mkdtempSync(join(tmpdir(), 'vantiro-file-'));
  file = join(directory, 'shop.sqlite');
  database = new FileSqliteDatabase(file);
  db = new DbConnection('sqlite', database);
  await db.run('CREATE TABLE items (number INTEGER)');
});
afterEach(async () => {
  // Some tests close the database themselves, so a failure of this second closing is ignored and
  // the directory is removed in any case.
  await db.close().catch(() => {});
  rmSync(directory, { recursive: true, force: true });
});

/**
 * Yields only the `WITH` clause, to be put before a `SELECT` or an `INSERT`. The last number is
 * included: `numbersTo(3)` gives 1, 2 and 3.
 */
const numbersTo = (last: number) =>
  `WITH RECURSIVE numbers (number) AS (SELECT 1 UNION ALL SELECT number + 1 FROM numbers WHERE number < ${last})`;
const REPORT = `${numbersTo(1_000_000)} SELECT COUNT(*) AS count FROM numbers`;
const readReport = (gone?: AbortSignal) => db.queueReads(() => db.select(REPORT), { signal: gone });
/**
 * Counting to 1e15 does not finish within a test, so such a read ends only by a limit, a closing
 * or a killed process.
 */
const ENDLESS = `${numbersTo(1e15)} SELECT COUNT(*) FROM numbers`;

test('changes are stored while a report is read, and the next read sees them', async () => {
  let isRead = false;
  const report = readReport().finally(() => {
    isRead = true;
  });
  await db.transaction(() => db.run('INSERT INTO items VALUES (1)'));
  expect(await db.select('SELECT number FROM items')).toEqual([{ number: 1 }]);
  // The report is still running here, so neither the transaction nor the plain read has waited for
  // it.
  expect(isRead).toBe(false);
  expect(await report).toEqual([{ count: 1_000_000 }]);
});

test('a queued read sees every earlier change, including those of its own request', async () => {
  await db.queueReads(async () => {
    for (let number = 1; number <= 300; number += 1) {
      // Odd numbers are stored by a plain statement and even ones in a transaction, which also has
      // to see its own uncommitted row. Every round adds one row, so the count equals `number`.
      if (number % 2) await db.run('INSERT INTO items VALUES (?)', [number]);
      else
        await db.transaction(async () => {
          await db.run('INSERT INTO items VALUES (?)', [number]);
          expect(await db.selectArrays('SELECT COUNT(*) FROM items')).toEqual([[number]]);
        });
      expect(await db.selectArrays('SELECT COUNT(*) FROM items')).toEqual([[number]]);
    }
  });
});

test('a column added by another process does not shift the values of others', async () => {
  const read = () => db.select("SELECT items.*, 'till' AS place FROM items");
  await db.run('INSERT INTO items VALUES (1)');
  expect(await read()).toEqual([{ number: 1, place: 'till' }]);
  const other = new DbConnection('sqlite', new FileSqliteDatabase(file));
  await other.run('ALTER TABLE items ADD COLUMN price INTEGER DEFAULT 9');
  await other.close();
  // `items.*` now yields one more value before `place`. With the column names of the first read,
  // the 9 would appear as the place.
  expect(await read()).toEqual([{ number: 1, price: 9, place: 'till' }]);
});

test('thousands of rows arrive whole and in their order', async () => {
  const sql = `${numbersTo(1750)} SELECT number, 'n' || number AS name FROM numbers`;
  const here = await db.select(sql);
  expect(here).toHaveLength(1750);
  expect(await db.queueReads(() => db.select(sql))).toEqual(here.map(row => ({ ...row })));
});

test('a failed statement has the same error in a reader process as in the server process', async () => {
  // Turns a rejection into a value, so that the two errors can be compared. A statement that
  // succeeds gives `undefined`.
  const failure = (work: Promise<unknown>) => work.then(() => undefined).catch(error => error);
  const sql = 'SELECT price FROM items';
  const here = await failure(db.select(sql));
  const aside = await failure(db.queueReads(() => db.select(sql)));
  expect(aside).toBeInstanceOf(DatabaseError);
  expect([aside.message, aside.code]).toEqual([here.message, here.code]);
});

test('closing during a report leaves no files beside the database', async () => {
  // The expectation is attached before the closing, so that the rejection is already handled when
  // it comes.
  const report = expect(readReport()).rejects.toThrow(DatabaseError);
  await db.run('INSERT INTO items VALUES (1)');
  expect(existsSync(`${file}-wal`)).toBe(true);
  await db.close();
  await report;
  // SQLite removes the `-wal` file when the last connection closes, so the reader must have let go
  // of the file too.
  expect(existsSync(`${file}-wal`)).toBe(false);
});

test('overwritten values cannot be found in the file', async () => {
  await db.run('ALTER TABLE items ADD COLUMN secret TEXT');
  await db.run(`${numbersTo(50)} INSERT INTO items SELECT number, 'told to nobody' FROM numbers`);
  await db.run("UPDATE items SET secret = ''");
  // Closing brings the changes from the write-ahead log into the main file, which is the one
  // searched below.
  await db.close();
  // As `latin1`, each byte becomes one character, so the text would be found among any binary
  // content.
  expect(readFileSync(file, 'latin1').includes('told to nobody')).toBe(false);
});

test('a statement that was cancelled before its start is not run', async () => {
  // The signal is aborted before the call. If the endless statement ran all the same, it would end
  // after a second with another error than "Gone".
  const limits = { purpose: 'report', seconds: 1, signal: AbortSignal.abort(new Error('Gone')) } as const;
  await expect(database.queuedReader.read(ENDLESS, [], limits)).rejects.toThrow('Gone');
});

test('a read for a till does not wait for all searches of another company', async () => {
  let done = 0;
  const search = `${numbersTo(50_000)} SELECT COUNT(*) FROM numbers`;
  const searches = Array.from({ length: 60 }, async () => {
    await runAsCaller(1, () => database.queuedReader.read(search, [], { purpose: 'list', seconds: 60 }));
    done += 1;
  });
  await runAsCaller(2, () => database.queuedReader.read('SELECT 2', [], { purpose: 'till', seconds: 60 }));
  // All 60 searches of company 1 were asked for first. With a plain queue, nearly all of them
  // would be done before the read of company 2.
  expect(done).toBeLessThan(30);
  await Promise.all(searches);
});

test('when the host process of the readers dies, its reader ends as well, and the next report succeeds', async () => {
  // A first report makes sure that the reader processes are running before their host is killed.
  await readReport();
  const failure = expect(db.queueReads(() => db.selectArrays(ENDLESS))).rejects.toThrow(DatabaseError);
  for (const host of findReaders(file, 'hostProgram')) process.kill(host, 'SIGKILL');
  await failure;
  // The processes end some time after the kill, so the list is polled until it is empty. The read
  // below therefore needs a new reader.
  await expect.poll(() => findReaders(file)).toEqual([]);
  expect(await db.queueReads(() => db.selectArrays('SELECT 2'))).toEqual([[2]]);
});

/** Server that reads without end. */
const endlessServer = (reads: number, lastStep: string) => `
  import { FileSqliteDatabase } from ${JSON.stringify(new URL('../../server/lib/fileSqliteDatabase.ts', import.meta.url))};
  const { queuedReader } = new FileSqliteDatabase(process.argv[1]);
  const read = (sql, purpose = 'report') => queuedReader.read(sql, [], { purpose, seconds: 600 });
  for (let report = 0; report < ${reads}; report += 1) read(\`${ENDLESS}\`);
  ${lastStep};
  console.log('ready');`;

test.each([
  { when: 'before they have started', reads: 1, lastStep: '' },
  { when: 'in the middle of a statement', reads: 1, lastStep: "await read('SELECT 2')" },
  { when: 'while others start', reads: 20, lastStep: "await read('SELECT 2', 'list')" },
])('reader processes end when their server is killed, also $when', async ({ reads, lastStep }) => {
  const program = endlessServer(reads, lastStep);
  // With `--eval`, the first argument after the program is `process.argv[1]`, which is how the
  // server gets the path of the database.
  const server = spawn(process.execPath, ['--input-type=module', '--eval', program, file]);
  await once(server.stdout, 'data');
  // At least one reader must have appeared before the kill, or the empty list at the end would
  // prove nothing.
  await expect.poll(() => findReaders(file)).not.toEqual([]);
  // `SIGKILL` cannot be caught, so the server has no chance to stop its readers, and they must
  // notice its end themselves.
  server.kill('SIGKILL');
  await expect.poll(() => findReaders(file)).toEqual([]);
});

test('a statement that takes too long is ended, and the next one is read', async () => {
  const { queuedReader: aside } = database;
  await expect(aside.read(ENDLESS, [], { purpose: 'list', seconds: 0.1 })).rejects.toThrow(TooSlowError);
  // An endless statement still running in the reader would block this one, so its answer shows
  // that the reader is usable again.
  expect((await aside.read('SELECT 2', [], { purpose: 'list', seconds: 60 })).lists).toEqual([[2]]);
});

test('a waiting report is removed from the queue when its request is cancelled', async () => {
  // Four reports are ahead of the cancelled one, and they must still succeed after it has left the
  // queue.
  const others = Array.from({ length: 4 }, () => readReport());
  const asker = new AbortController();
  const dropped = expect(readReport(asker.signal)).rejects.toThrow('Gone');
  asker.abort(new Error('Gone'));
  await dropped;
  await Promise.all(others);
});

/** Worker that holds the write lock of the file for 300 ms, as another server does. */
const LOCK_HOLDER = `
  const { parentPort, workerData } = require('node:worker_threads');
  const database = new (require('node:sqlite').DatabaseSync)(workerData);
  database.exec('BEGIN IMMEDIATE');
  parentPort.postMessage('held');
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 300);
  database.exec('COMMIT');
  database.close();`;

test('a server that starts while another process holds the write lock waits for it', async () => {
  // Opening a database that has grown writes new statistics, which needs the write lock.
  await db.run('CREATE INDEX items_by_number ON items (number)');
  await db.run(`INSERT INTO items ${numbersTo(1000)} SELECT number FROM numbers`);
  const holder = new Worker(LOCK_HOLDER, { eval: true, workerData: file });
  // The message is sent after `BEGIN IMMEDIATE`, so the second server is opened while the lock is
  // held. The worker blocks its own thread for the 300 ms and commits afterwards.
  await once(holder, 'message');
  const second = new DbConnection('sqlite', new FileSqliteDatabase(file));
  expect(await second.selectArrays('SELECT COUNT(*) FROM items')).toEqual([[1000]]);
  await second.close();
});

test('a table that has grown since the start is read by its index, on every connection', async () => {
  await db.run('CREATE INDEX ix_items ON items (number)');
  await db.run('INSERT INTO items VALUES (0)');
  await db.close();
  // The statistics of the start describe a table of one row, for which a full scan is chosen.
  db = new DbConnection('sqlite', new FileSqliteDatabase(file));
  // Tells for each way of reading whether the plan contains a full scan: directly, in a reader
  // process and in a transaction. `when` ends up in an SQL comment, so the statement has a
  // different text in each call and a prepared one from the first call does not match the second.
  const scans = async (when: string) => {
    const scan = async () => {
      // A connection loads new statistics when it reads.
      await db.selectArrays('SELECT number FROM items LIMIT 1');
      const sql = 'SELECT 1 FROM items WHERE number IN (SELECT number FROM items WHERE number = 5)';
      const steps = await db.select<{ detail: string }>(`EXPLAIN QUERY PLAN ${sql} -- ${when}`);
      // Steps of a SQLite plan begin with `SCAN` when they walk through everything and with
      // `SEARCH` when they look rows up.
      return steps.some(({ detail }) => detail.startsWith('SCAN'));
    };
    return [await scan(), await db.queueReads(scan), await db.transaction(scan)];
  };
  expect(await scans('at first')).toEqual([true, true, true]);
  await db.run(`INSERT INTO items ${numbersTo(500)} SELECT number FROM numbers`);
  await db.run('INSERT INTO items VALUES (1)');
  expect(await scans('later')).toEqual([false, false, false]);
});
