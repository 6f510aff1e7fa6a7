import { parentPort, workerData } from 'node:worker_threads';
import type { DatabaseError } from './errors.ts';
import type { SqlValue } from './session.ts';
import { SqliteEngine } from './sqliteEngine.ts';

/** A statement to run, or else the wish for the next rows of the last one. */
export type Question = { sql: string; values: SqlValue[] } | undefined;

export interface Answer {
  names: string[];
  rows: SqlValue[][];
  /** How many rows are still to come. */
  left: number;
  failure?: Pick<DatabaseError, 'message' | 'code'>;
}

/** What the thread that asks can take in at once without keeping others waiting. */
const MOST_ROWS = 500;
const MOST_LETTERS = 500_000;

// Runs as a thread of its own, which reads one file through a connection that cannot write.
const engine = new SqliteEngine(workerData, { readOnly: true, timeout: 1000 });
let names: string[] = [];
let rows: SqlValue[][] = [];

parentPort?.on('message', (question: Question) => parentPort?.postMessage(answer(question)));

function answer(question: Question): Answer {
  try {
    if (question) {
      rows = engine.lists(question.sql, question.values);
      names = engine.columnNames(question.sql);
    }
    const next = rows.splice(0, countNext());
    return { names, rows: next, left: rows.length };
  } catch (error) {
    // An error loses its class on the way.
    const { message, code } = error as DatabaseError;
    return { names: [], rows: [], left: 0, failure: { message, code } };
  }
}

/** One row goes at least, however long it is. */
function countNext(): number {
  let letters = 0;
  let count = 0;
  while (count < Math.min(rows.length, MOST_ROWS) && letters < MOST_LETTERS) {
    for (const value of rows[count] as SqlValue[]) if (typeof value === 'string') letters += value.length;
    count += 1;
  }
  return count;
}
