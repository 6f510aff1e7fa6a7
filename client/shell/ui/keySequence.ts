/**
 * Scanner detection. A barcode scanner works like a keyboard, and only the times of its keys tell it from a hand. These
 * functions have no state and read no clock, so that tests give the times.
 */

/** A longer pause starts a new text. Wireless scanners pause for up to 300 ms. */
export const MAX_PAUSE_MS = 300;
/** Scanners need 1 to 60 ms for a key. */
export const MAX_SCANNER_INTERVAL_MS = 70;
/** A hand needs this time from a key to the trigger of the scanner. */
const MIN_TRIGGER_MS = 200;

/** Characters that were typed without a longer pause. */
interface KeySequence {
  text: string;
  /** The last characters that came at the speed of a scanner, and the one before them. */
  burst: string;
  /** For each key after the first one, except those of a "000" key: true if it came like that of a scanner. */
  scannerKeys: readonly boolean[];
  /** True if a hand has typed a number just before this text, which is no part of it. */
  followsNumber: boolean;
  /** Time of the last key. */
  time: number;
}

export const NO_KEYS: KeySequence = {
  text: '',
  burst: '',
  scannerKeys: [],
  followsNumber: false,
  time: Number.NEGATIVE_INFINITY,
};

interface Key {
  /** Empty for the key that ends a text. */
  character: string;
  /** In milliseconds. */
  time: number;
  /** True if the key before is still pressed. A hand cannot type at the speed of a scanner without that. */
  isOverlapping: boolean;
  /** True in a field for a number. A cashier types a quantity there, and scans the next product. */
  isInNumber: boolean;
}

export function addKey(keys: KeySequence, { character, time, isOverlapping, isInNumber }: Key): KeySequence {
  const interval = time - keys.time;
  const isNew = interval > MAX_PAUSE_MS;
  const followsNumber = !isNew && isInNumber && isTyped(keys, interval);
  if (isNew || followsNumber)
    return { text: character, burst: character, scannerKeys: [], followsNumber, time };
  const isQuick = interval < MAX_SCANNER_INTERVAL_MS && !isOverlapping;
  const burst = isQuick ? keys.burst + character : character;
  // Some keyboards have a key for "00" or "000", whose characters come at once.
  const isOneKey = /^0{2,3}$/.test(burst);
  const scannerKeys = isOneKey ? keys.scannerKeys : [...keys.scannerKeys, isQuick];
  return { ...keys, text: keys.text + character, burst, scannerKeys, time };
}

/** True if a hand has typed these keys, and `interval` is the time to the next one. */
function isTyped({ scannerKeys, followsNumber }: KeySequence, interval: number): boolean {
  if (interval < MAX_SCANNER_INTERVAL_MS || scannerKeys.includes(true)) return false;
  // A wireless scanner may pause after its first key, too.
  return followsNumber || scannerKeys.length > 0 || interval >= MIN_TRIGGER_MS;
}

/** True if most keys came like those of a scanner, which may pause in between, and at least `minKeys` after the first. */
export function isScanned({ scannerKeys }: KeySequence, minKeys: number): boolean {
  const count = scannerKeys.filter(Boolean).length;
  return count >= minKeys && count * 2 > scannerKeys.length;
}
