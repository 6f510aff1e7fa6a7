import type { ByteCounter } from './rowBytes.ts';

export type SqlValue = string | number | bigint | null | Uint8Array;

/** Result of a query: the column names and, for each row, a list of values, which is faster than an object per row. */
export interface Rows {
  names: readonly string[];
  lists: SqlValue[][];
}

/** Result of a writing statement: the key of the inserted row, and the number of changed rows. */
export interface Statement {
  lastID: number;
  changes: number;
}

/** Runs SQL statements, either in a transaction or outside. */
export interface Session {
  read(sql: string, values: SqlValue[]): Promise<Rows>;
  run(sql: string, values: SqlValue[]): Promise<Statement>;
}

export interface OpenTransaction extends Session {
  commit(): Promise<void>;
  rollback(): Promise<void>;
}

export interface TransactionOptions {
  /** Relaxed durability: commits without waiting for the disk. Only for work that is repeated after a power cut. */
  isRepairable?: boolean;
}

/** What a request reads for. Tills do not wait for lists, and lists do not wait for reports. */
export type ReadPurpose = 'till' | 'list' | 'report';

/** Time and memory limits of one statement. */
export interface ReadLimits {
  purpose: ReadPurpose;
  /** Number of the request to which the statement belongs. */
  request?: number;
  seconds: number;
  /** Ends the statement. */
  signal?: AbortSignal | undefined;
  countBytes?: ByteCounter | undefined;
}

/** Runs the statements of the `ReadQueue`, so that slow ones do not delay sales. */
export interface Reader {
  /** Number of statements that one request can read in parallel. */
  atOnce: number;
  /** Settles when the statement has ended, also after a failure. */
  read(sql: string, values: SqlValue[], limits: ReadLimits): Promise<Rows>;
}

/** Database driver. Its own `read` and `run` work outside any transaction. */
export interface Driver extends Session {
  begin(options?: TransactionOptions): Promise<OpenTransaction>;
  /** Reader for queued reads, with separate connections or processes where the database supports them. */
  readonly queuedReader: Reader;
  /** Waits for pending writes, then closes the database. */
  close(): Promise<void>;
}
