import { flushCompileCache } from 'node:module';
import { getPriority, setPriority } from 'node:os';
import type { SqlValue } from '../driver.ts';
import type { DatabaseError } from '../errors.ts';
import { rowBytes } from '../rowBytes.ts';
import { SqliteConnection } from '../sqliteConnection.ts';

/** A statement to run, `next` for its next rows, or `end` to close it early. */
export type ReadRequest = { sql: string; values: SqlValue[] } | 'next' | 'end';

export interface ReadResponse {
  names: string[];
  rows: SqlValue[][];
  bytes: number;
  isLast: boolean;
  failure?: Pick<DatabaseError, 'message' | 'code'>;
}

/** Batch limits. Receiving a larger batch would block the event loop of the server. */
const MAX_ROWS = 500;
const MAX_BYTES = 500_000;

/** Response without rows. The first one tells that the process is ready. */
const NO_ROWS: ReadResponse = { names: [], rows: [], bytes: 0, isLast: true };

// Child process that reads an SQLite file through a read-only connection. It ignores signals, because some reach all
// processes and the server must end first: that ends this process, too.
const [, , filename = '', priority] = process.argv;
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => {});
const connection = new SqliteConnection(filename, { readOnly: true, timeout: 1000 });
// Memory mapping makes long lists up to 40 % faster. The server itself does without, because a disk error would end it.
connection.database.exec(`PRAGMA mmap_size = ${2 ** 31}`);
let names: string[] = [];
let rows: Generator<SqlValue[], undefined> | undefined;

process.on('message', (request: ReadRequest) => {
  if (request !== 'next') rows?.return(undefined);
  if (request !== 'end') process.send?.(respond(request));
});
// A message to a process that has crashed fails with this event.
process.on('error', () => {});
process.send?.(NO_ROWS);
// Halves the time of the next start. By default the cache is stored at the exit, but most processes are killed.
flushCompileCache();
// Set after the start, which would take too long on a busy machine. Readers inherit a lower priority from the server, and
// only root may raise it.
if (getPriority() < Number(priority)) setPriority(Number(priority));

function respond(request: Exclude<ReadRequest, 'end'>): ReadResponse {
  try {
    if (request === 'next') return { names, ...readNext() };
    rows = connection.each(request.sql, request.values);
    const first = readNext();
    names = connection.namesIn(request.sql);
    return { names, ...first };
  } catch (error) {
    // Sends plain fields, because an error loses its class between processes.
    const { message, code } = error as DatabaseError;
    return { ...NO_ROWS, failure: { message, code } };
  }
}

/** Reads the next batch, with at least one row, however large it is. */
function readNext() {
  const next: SqlValue[][] = [];
  let bytes = 0;
  while (next.length < MAX_ROWS && bytes < MAX_BYTES) {
    const row = rows?.next().value;
    if (!row) return { rows: next, bytes, isLast: true };
    next.push(row);
    bytes += rowBytes(row);
  }
  return { rows: next, bytes, isLast: false };
}
