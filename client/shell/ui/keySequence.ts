/**
 * Scanner detection. A barcode scanner works like a keyboard, and only its speed tells its keys from those of a hand.
 * These functions have no state and read no clock, so that tests give the times.
 */

/** A longer pause starts a new text. Wireless scanners pause for up to 300 ms, a held key repeats after more. */
export const MAX_PAUSE_MS = 300;
/** Scanners need 1 to 60 ms for a key. The quickest hands reach that for single keys, but not for most of a text. */
const MAX_SCANNER_INTERVAL_MS = 75;
/** Maximum interval between characters of one key press: some keyboards have a key for "000". */
const MAX_SAME_PRESS_MS = 15;
/** Hands type fewer keys at this speed, such as "12" and Enter on a numeric keypad. */
const MIN_INTERVALS = 3;

/** Characters that were typed without a longer pause, and the intervals between their keys. */
export interface KeySequence {
  text: string;
  intervals: readonly number[];
  /** Time of the last key. */
  time: number;
}

export const NO_KEYS: KeySequence = { text: '', intervals: [], time: Number.NEGATIVE_INFINITY };

/** Adds a key at a time in milliseconds. `character` is empty for the key that ends a text. */
export function addKey({ text, intervals, time: last }: KeySequence, character: string, time: number) {
  const interval = time - last;
  if (interval > MAX_PAUSE_MS) return { text: character, intervals: [], time };
  // A scanner sends equal characters as quickly as different ones, a hand has just moved to the key.
  const isScannerSpeed = (intervals.at(-1) ?? MAX_PAUSE_MS) < MAX_SAME_PRESS_MS;
  const isSamePress = character === text.at(-1) && interval < MAX_SAME_PRESS_MS && !isScannerSpeed;
  return { text: text + character, intervals: isSamePress ? intervals : [...intervals, interval], time };
}

/** True for a text from a scanner, in which more than three of four intervals are short. */
export function isScanned({ text, intervals }: KeySequence, minIntervals = MIN_INTERVALS): boolean {
  const pauses = intervals.filter(interval => interval >= MAX_SCANNER_INTERVAL_MS);
  return intervals.length >= minIntervals && pauses.length * 4 < intervals.length && new Set(text).size > 1;
}
