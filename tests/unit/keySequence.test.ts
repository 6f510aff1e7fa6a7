import { expect, test } from 'vitest';
import { addKey, isScanned, NO_KEYS } from '../../client/shell/ui/keySequence.ts';

/** Key intervals in milliseconds, repeated for longer texts. */
const WIRELESS = [60, 35, 180, 45, 20];
/** A pause before the zeros of a code, which are no "000" key. */
const PAUSE_FIRST = [180, 20, 20, 20, 20, 20, 20, 20];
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
    let keys = addKey(NO_KEYS, { character: text.charAt(0), time: 1000, isOverlapping });
    for (const [index, character] of [...text.slice(1), ...(end ? [''] : [])].entries()) {
      const time = keys.time + (intervals[index % intervals.length] ?? 0);
      keys = addKey(keys, { character, time, isOverlapping });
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
    keys = addKey(keys, { character, time, isOverlapping: false });
  expect(keys.text).toBe('9');
});
