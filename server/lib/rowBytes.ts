import type { SqlValue } from './driver.ts';

/** Counts the memory of rows while they are read. Throws if a limit is exceeded, which ends the reading. */
export type ByteCounter = (bytes: number) => void;

/** Estimated memory of a row and of each value, without the characters of texts. */
const BYTES_PER_ROW = 100;
const BYTES_PER_VALUE = 8;

/** Estimates the memory of a row in bytes. */
export function rowBytes(row: readonly SqlValue[]): number {
  let bytes = BYTES_PER_ROW + BYTES_PER_VALUE * row.length;
  for (const value of row) if (typeof value === 'string') bytes += value.length;
  return bytes;
}
