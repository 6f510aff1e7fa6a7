/*
 * Checks how the rhythm of keys tells a barcode scanner from a hand. Each test feeds characters
 * with computed times one by one through `addKey`, which returns the next state, and then asks
 * `isScanned` about the final state. The time of a key is the sum of the intervals before it, so
 * no test really waits.
 */
import { expect, test } from 'vitest';
import { addKey, isScanned, NO_KEYS } from '../../client/shell/ui/keySequence.ts';

/** Key intervals in milliseconds, repeated for longer texts. */
const WIRELESS = [60, 35, 180, 45, 20];
/** A pause before the zeros of a code, which are no "000" key. */
const PAUSE_FIRST = [180, 20, 20, 20, 20, 20, 20, 20];
/**
 * The gaps average about 90 ms, and the longest is 130. `WIRELESS` has a longer one of 180 but
 * averages 68, so a single gap does not decide.
 */
const QUICK_TYPIST = [95, 62, 110, 74, 130, 58, 104, 88];
/** A key for "000" sends its characters at once. */
const KEYPAD = [90, 1, 1];

test.each<[text: string, intervals: number[], end: boolean, isCode: boolean]>([
  ['4889', [5], false, true],
  ['4889', [60], false, true],
  ['ABC', [60], false, true],
  ['A1', [60], true, true],
  ['7700', [5], true, true],
  ['1000', [5], false, true],
  ['CAFE 500 G', [30], false, true],
  ['7701234567890', WIRELESS, true, true],
  ['7701234567890', WIRELESS, false, true],
  ['10000012', PAUSE_FIRST, true, true],
  ['A1', [5], false, false],
  ['doña rosa', QUICK_TYPIST, true, false],
  ['7701234567890', QUICK_TYPIST, true, false],
  ['100000', [80], true, false],
  ['5000000', KEYPAD, true, false],
])('"%s" with a key every %j ms, and Enter: %s, comes from a scanner: %s', (text, intervals, end, isCode) => {
  const type = (isOverlapping: boolean) => {
    const isInNumber = false;
    let keys = addKey(NO_KEYS, { character: text.charAt(0), time: 1000, isOverlapping, isInNumber });
    // Enter is fed as an empty character: it adds nothing to the text, but its time counts. The
    // intervals start again from the first when the text is longer than their list.
    for (const [index, character] of [...text.slice(1), ...(end ? [''] : [])].entries()) {
      const time = keys.time + (intervals[index % intervals.length] ?? 0);
      keys = addKey(keys, { character, time, isOverlapping, isInNumber });
    }
    return [keys.text, isScanned(keys, 2)];
  };
  expect(type(false)).toEqual([text, isCode]);
  // A hand presses the next key before it releases the last one, and a held key repeats.
  expect(type(true)).toEqual([text, false]);
});

test('a pause begins a new text', () => {
  let keys = NO_KEYS;
  for (const [character, time] of [
    ['4', 0],
    ['8', 300],
    ['9', 601],
  ] as const)
    keys = addKey(keys, { character, time, isOverlapping: false, isInNumber: false });
  // The last key comes 601 - 300 = 301 ms after the one before it, and nothing typed earlier is
  // left in the text.
  expect(keys.text).toBe('9');
});

test.each<[typed: string, intervals: number[], pause: number, code: string, scanner: number[]]>([
  ['12', [120], 230, '7702001000011', [5]],
  ['12', [120], 90, '7702001000011', [25]],
  ['123', [150], 150, '4011', [60]],
  ['2300', [150], 230, '4011', [1]],
  ['5000', KEYPAD, 230, '4011', [5]],
  ['2,5', [90], 230, '7702001000011', WIRELESS],
  ['3', [], 230, '7702001000011', [5]],
  ['', [], 0, '10000012', PAUSE_FIRST],
  ['', [], 0, '7701234567890', WIRELESS],
])('after "%s" was typed in a number field every %j ms, and %i ms later, only "%s" is a code', (...row) => {
  const [typed, intervals, pause, code, scanner] = row;
  // Holds one pause per character, each before its key. For "12" and the first code they are 120,
  // 120, 230, 5, 5 and so on, so the keys come at 120, 240, 470 and 475. The first value only
  // shifts the start.
  const pauses = [
    ...[...typed].map((_, index) => intervals.at((index - 1) % intervals.length) ?? 0),
    pause,
    ...[...code.slice(1)].map((_, index) => scanner[index % scanner.length] ?? 0),
  ];
  let keys = NO_KEYS;
  let time = 0;
  for (const [index, character] of [...typed, ...code].entries()) {
    time += pauses[index] ?? 0;
    keys = addKey(keys, { character, time, isOverlapping: false, isInNumber: true });
  }
  // The typed digits must be gone from the text. A pause of 90 ms can separate them from the code,
  // while 180 ms within a code must not split it.
  expect([keys.text, isScanned(keys, 3)]).toEqual([code, true]);
});
