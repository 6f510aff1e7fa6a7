/*
 * Checks how a unit's precision and quantity step stay in agreement, first while the form is
 * edited as text with a decimal comma, then when it becomes the numbers to store. Without decimals
 * both end at 0 and 1, whatever was typed.
 */
import { expect, test } from 'vitest';
import { NEW_UNIT, unitBodyOf, withDecimals } from '../../client/catalog/units/unitForm.ts';

test.each([
  { areAllowed: true, precision: '0', quantity_step: '1', expected: ['3', '0,001'] },
  { areAllowed: true, precision: '2', quantity_step: '0,25', expected: ['2', '0,25'] },
  { areAllowed: false, precision: '3', quantity_step: '0,001', expected: ['0', '1'] },
])(
  'with decimals allowed: $areAllowed, steps of $quantity_step become $expected',
  ({ areAllowed, expected, ...typed }) => {
    // Precision 0 gives way to 3 and 0,001 once decimals are allowed, but a precision of 2 keeps
    // its own step.
    const { precision, quantity_step } = withDecimals({ ...NEW_UNIT, ...typed }, areAllowed);
    expect([precision, quantity_step]).toEqual(expected);
  },
);

test.each([
  { allows_decimals: true, precision: '0', quantity_step: '', stored: [3, 0.001] },
  { allows_decimals: true, precision: '2', quantity_step: '0,5', stored: [2, 0.5] },
  { allows_decimals: false, precision: '2', quantity_step: '0', stored: [0, 1] },
])('a unit with the step "$quantity_step" is stored as $stored', ({ stored, ...typed }) => {
  // The blank code must come out as undefined, not as a space.
  const { precision, quantity_step, code } = unitBodyOf({ ...NEW_UNIT, ...typed, code: ' ' });
  expect([precision, quantity_step, code]).toEqual([...stored, undefined]);
});
