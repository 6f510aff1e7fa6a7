import { constants, setPriority } from 'node:os';
import type { DatabaseError } from './errors.ts';
import type { SqlValue } from './session.ts';
import { SqliteEngine } from './sqliteEngine.ts';
import { weightOf } from './weight.ts';

/** A statement to run, the wish for its next rows, or that nobody wants them. */
export type Question = { sql: string; values: SqlValue[] } | 'next' | 'end';

export interface Answer {
  names: string[];
  rows: SqlValue[][];
  weight: number;
  isLast: boolean;
  failure?: Pick<DatabaseError, 'message' | 'code'>;
}

/** What the server can take in at once without keeping others waiting. */
const MOST_ROWS = 500;
const MOST_WEIGHT = 500_000;

// Runs as a process of its own, which reads one file through a connection that cannot write. It leaves the processor to
// the server, and ends when that lets go of it: a key that stops both must not come first.
setPriority(constants.priority.PRIORITY_BELOW_NORMAL);
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => {});
const engine = new SqliteEngine(String(process.argv[2]), { readOnly: true, timeout: 1000 });
let names: string[] = [];
let rows: Generator<SqlValue[], undefined> | undefined;

process.on('message', (question: Question) => {
  if (question !== 'next') rows?.return(undefined);
  if (question !== 'end') process.send?.(answer(question));
});
process.send?.('ready');

function answer(question: Exclude<Question, 'end'>): Answer {
  try {
    if (question === 'next') return { names, ...readNext() };
    rows = engine.each(question.sql, question.values);
    const first = readNext();
    names = engine.namesIn(question.sql);
    return { names, ...first };
  } catch (error) {
    // An error loses its class on the way.
    const { message, code } = error as DatabaseError;
    return { names: [], rows: [], weight: 0, isLast: true, failure: { message, code } };
  }
}

/** One row goes at least, however long it is. */
function readNext() {
  const next: SqlValue[][] = [];
  let weight = 0;
  while (next.length < MOST_ROWS && weight < MOST_WEIGHT) {
    const row = rows?.next().value;
    if (!row) return { rows: next, weight, isLast: true };
    next.push(row);
    weight += weightOf(row);
  }
  return { rows: next, weight, isLast: false };
}
