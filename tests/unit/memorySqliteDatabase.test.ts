/*
 * Checks a SQLite database that works in memory and saves itself to a file, mostly by what a
 * second, read-only connection finds in that file. `inFile` reads it while the tested database is
 * still open, so its result shows that a change has left memory. `breakDisk` makes saving fail, so
 * that the tests can compare which calls are rejected, what memory still holds and what the file
 * holds. Each test has a temporary directory of its own, which is deleted afterwards.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { MemorySqliteDatabase } from '../../server/lib/memorySqliteDatabase.ts';

let directory: string;
let file: string;
beforeEach(() => {
  directory = mkdtempSync(join(tmpdir(), 'vantiro-memory-'));
  // The `data` directory does not exist yet, so most tests also need the database to create it.
  file = join(directory, 'data', 'shop.sqlite');
});
afterEach(() => rmSync(directory, { recursive: true, force: true }));

/**
 * Opens a new connection for each call and returns the first column of each row.
 */
const inFile = (sql: string) => {
  const database = new DatabaseSync(file, { readOnly: true });
  const values = database
    .prepare(sql)
    .all()
    .map(row => Object.values(row)[0]);
  database.close();
  return values;
};

test('a change is in the file when it is confirmed, and connections to one file share the database', async () => {
  const first = new MemorySqliteDatabase(file);
  const second = new MemorySqliteDatabase(file);
  await first.run('CREATE TABLE items (name TEXT)');
  await first.run('INSERT INTO items VALUES (?)', ['rice']);
  expect(inFile('SELECT name FROM items')).toEqual(['rice']);
  expect(await second.read('SELECT name FROM items')).toEqual({ names: ['name'], lists: [['rice']] });

  // Closing one connection must not end the database that the other one still uses.
  await first.close();
  await second.run("INSERT INTO items VALUES ('beans')");
  await second.close();
  const later = new MemorySqliteDatabase(file);
  expect(await later.read('SELECT COUNT(*) FROM items')).toMatchObject({ lists: [[2]] });
  await later.close();
});

test('a transaction reaches the file at its commit, and never in part', async () => {
  const database = new MemorySqliteDatabase(file);
  await database.run('CREATE TABLE items (name TEXT)');
  const transaction = await database.begin();
  await transaction.run("INSERT INTO items VALUES ('first')", []);
  // Not awaited, because this insert may have to wait for the open transaction, and the test would
  // then never reach the commit. It may therefore be in the file or not when the commit is
  // checked.
  const outside = database.run("INSERT INTO items VALUES ('outside')");
  await transaction.run("INSERT INTO items VALUES ('second')", []);
  expect(inFile('SELECT name FROM items')).toEqual([]);
  await transaction.commit();
  expect(inFile('SELECT name FROM items')).toEqual(expect.arrayContaining(['first', 'second']));
  await outside;
  await database.close();
});

test('simultaneous changes share one write of the file', async () => {
  const database = new MemorySqliteDatabase(file);
  await database.run('CREATE TABLE items (name TEXT)');
  const files = new Set<number>();
  const changes = Array.from({ length: 50 }, async () => {
    await database.run("INSERT INTO items VALUES ('rice')");
    // A save puts a new file in the place of the old one, so the inode number tells which save a
    // change was part of. Fewer than 5 numbers for 50 changes mean that they shared their saves.
    files.add(statSync(file).ino);
  });
  await Promise.all(changes);
  expect(inFile('SELECT COUNT(*) FROM items')).toEqual([50]);
  expect(files.size).toBeLessThan(5);
  expect(readdirSync(join(directory, 'data'))).toEqual(['shop.sqlite']);
  await database.close();
});

/** Blocks the temporary file of the database image, so that saving fails until the returned function is called. */
function breakDisk() {
  // A directory with the name of the temporary file makes writing to it fail with EISDIR. Its
  // parent directory must exist, so the tests create a table first.
  mkdirSync(`${file}.new`);
  return () => rmSync(`${file}.new`, { recursive: true });
}

test('a change that could not be written is rolled back, and the next one is kept', async () => {
  const database = new MemorySqliteDatabase(file);
  await database.run('CREATE TABLE items (name TEXT)');
  const repairDisk = breakDisk();
  await expect(database.run("INSERT INTO items VALUES ('rice')")).rejects.toThrow('EISDIR');
  expect(await database.read('SELECT name FROM items')).toMatchObject({ lists: [] });
  repairDisk();
  await database.run("INSERT INTO items VALUES ('beans')");
  expect(inFile('SELECT name FROM items')).toEqual(['beans']);
  await database.close();
});

test('statements that change nothing do not write the file, even after a rollback', async () => {
  const database = new MemorySqliteDatabase(file);
  await database.run('CREATE TABLE items (name TEXT)');
  // The disk stays broken to the end, so an attempt to save would make the commit, the delete or
  // the close fail.
  breakDisk();
  const refused = await database.begin();
  await refused.run("INSERT INTO items VALUES ('rice')", []);
  await refused.rollback();

  const reading = await database.begin();
  expect(await reading.read('SELECT name FROM items', [])).toMatchObject({ lists: [] });
  await reading.commit();
  expect(await database.run("DELETE FROM items WHERE name = 'rice'")).toMatchObject({ changes: 0 });
  await database.close();
  const later = new MemorySqliteDatabase(file);
  expect(await later.read('SELECT name FROM items')).toMatchObject({ lists: [] });
  await later.close();
});

test('a failed write also rolls back the waiting changes and the open transaction', async () => {
  const database = new MemorySqliteDatabase(file);
  await database.run('CREATE TABLE items (name TEXT)');
  const repairDisk = breakDisk();
  const insert = (name: string) => database.run('INSERT INTO items VALUES (?)', [name]);
  const first = insert('rice');
  // Runs all pending microtasks, after which the file is being written.
  for (let step = 0; step < 100; step += 1) await null;
  // These changes and the transaction begin while `rice` is being saved. They build on a state in
  // memory that the failed save takes back, so they have to go with it.
  const waiting = [insert('beans'), insert('salt')];
  const transaction = await database.begin();
  await transaction.run("INSERT INTO items VALUES ('sugar')", []);
  const outcomes = await Promise.allSettled([first, ...waiting]);
  expect(outcomes.map(({ status }) => status)).toEqual(['rejected', 'rejected', 'rejected']);
  repairDisk();
  await expect(transaction.commit()).rejects.toThrow('rolled the transaction back');
  // A rollback after the refused commit must still resolve, although nothing is left to undo.
  await transaction.rollback();

  await insert('corn');
  expect(inFile('SELECT name FROM items')).toEqual(['corn']);
  expect(await database.read('SELECT name FROM items')).toMatchObject({ lists: [['corn']] });
  await database.close();
});

test('an empty file is a new database', async () => {
  mkdirSync(join(directory, 'data'));
  writeFileSync(file, '');
  const database = new MemorySqliteDatabase(file);
  await database.run('CREATE TABLE items (name TEXT)');
  // A count of 0, rather than an error about a missing table, shows that the table has reached the
  // file.
  expect(inFile('SELECT COUNT(*) FROM items')).toEqual([0]);
  await database.close();
});

test("a desktop's file that was killed during a write opens with every confirmed change", async () => {
  const desktop = `
    const { DatabaseSync } = require('node:sqlite');
    const database = new DatabaseSync(${JSON.stringify(join(directory, 'shop.sqlite'))});
    database.exec('PRAGMA journal_mode = WAL; CREATE TABLE items (number INTEGER)');
    const insert = database.prepare('INSERT INTO items VALUES (?)');
    for (let number = 1; ; number += 1) { insert.run(number); require('node:fs').writeSync(1, number + '\\n'); }`;
  const child = spawn(process.execPath, ['-e', desktop]);
  let output = '';
  child.stdout.on('data', chunk => {
    output += chunk;
    if (output.length > 5_000) child.kill('SIGKILL');
  });
  await once(child, 'close');
  // The kill can cut off the last line, so the text counts up to its last line break. The number
  // before it was printed after its insert had been committed.
  const answered = Number(output.slice(0, output.lastIndexOf('\n')).split('\n').at(-1));

  // `inFile` reads the path in this variable, so it has to change together with the database.
  file = join(directory, 'shop.sqlite');
  // Without a WAL file left behind, the test would not cover rows that are still outside the main
  // file.
  expect(existsSync(`${file}-wal`)).toBe(true);
  const phone = new MemorySqliteDatabase(file);
  const { lists } = await phone.read('SELECT COUNT(*) FROM items');
  const count = Number(lists[0]?.[0]);
  // The process may have died between an insert and its output, so there can be more rows than it
  // reported.
  expect(count).toBeGreaterThanOrEqual(answered);
  await phone.run('INSERT INTO items VALUES (0)');
  expect(inFile('SELECT COUNT(*) FROM items')).toEqual([count + 1]);
  await phone.close();
});

test('deleted rows are no longer written to the file', async () => {
  const database = new MemorySqliteDatabase(file);
  await database.run('CREATE TABLE items (name TEXT)');
  await database.run('INSERT INTO items VALUES (?)', ['a'.repeat(1_000_000)]);
  await database.run('DELETE FROM items');
  // SQLite normally keeps the pages of deleted rows in its file. A size below 100,000 bytes after
  // a row of 1,000,000 characters shows that they were dropped.
  expect(statSync(file).size).toBeLessThan(100_000);
  await database.run("INSERT INTO items VALUES ('rice')");
  expect(inFile('SELECT name FROM items')).toEqual(['rice']);
  await database.close();
});
