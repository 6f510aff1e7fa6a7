import type { Weigh } from './weight.ts';

export type SqlValue = string | number | bigint | null | Uint8Array;

/** What a statement has read: its columns, and of each row a list of their values, which is the cheapest way to read many. */
export interface Rows {
  names: readonly string[];
  lists: SqlValue[][];
}

/** What a writing statement did: the key that it gave to a new row, and how many rows it changed. */
export interface Statement {
  lastID: number;
  changes: number;
}

/** Something that runs statements one after another. */
export interface Session {
  read(sql: string, values: SqlValue[]): Promise<Rows>;
  run(sql: string, values: SqlValue[]): Promise<Statement>;
}

export interface OpenTransaction extends Session {
  commit(): Promise<void>;
  rollback(): Promise<void>;
}

export interface TransactionOptions {
  /** The next run repairs what a power cut takes back of it, so that nobody waits until it lies on the disk. */
  isRepairable?: boolean;
}

/** What one statement may take. */
export interface ReadLimits {
  seconds: number;
  weigh?: Weigh | undefined;
}

/** What reads beside whoever sells. */
export interface Reader {
  /** How many statements of one request it reads at once. */
  atOnce: number;
  read(sql: string, values: SqlValue[], limits: ReadLimits): Promise<Rows>;
}

/** One database of any kind. Its own statements run outside every transaction. */
export interface Driver extends Session {
  begin(options?: TransactionOptions): Promise<OpenTransaction>;
  /** Reads the same database without keeping anybody else from it, as far as the statements have connections of their own. */
  readonly aside: Reader;
  /** Waits for a write that is under way, then lets go of the database. */
  close(): Promise<void>;
}
