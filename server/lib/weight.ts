import type { SqlValue } from './session.ts';

/** Learns how much was read, and throws where that is too much: nothing more is read then. */
export type Weigh = (weight: number) => void;

/** What a row and each of its values take beside their texts. */
const OF_A_ROW = 100;
const OF_A_VALUE = 8;

/** About what a row takes in memory, in bytes. */
export function weightOf(row: readonly SqlValue[]): number {
  let weight = OF_A_ROW + OF_A_VALUE * row.length;
  for (const value of row) if (typeof value === 'string') weight += value.length;
  return weight;
}
