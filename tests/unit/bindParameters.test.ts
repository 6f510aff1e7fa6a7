/*
 * Checks how SQL with named or positional parameters becomes text with `?` marks and a flat list
 * of values in the same order.
 */
import { expect, test } from 'vitest';
import { bindParameters } from '../../server/lib/bindParameters.ts';

// Quoted text and SQL comments stay untouched, a list gets one mark for each value, and a repeated
// name is bound twice. True becomes 1, and an undefined positional value becomes null.
test.for([
  {
    sql: "SELECT ':no' FROM t WHERE a = :a AND b IN (:list) -- :no ?",
    given: { a: "O'Hara", list: [1, 2] },
    text: "SELECT ':no' FROM t WHERE a = ? AND b IN (?, ?) -- :no ?",
    values: ["O'Hara", 1, 2],
  },
  {
    sql: 'a IN (?) AND b = ?',
    given: [[true, null], undefined],
    text: 'a IN (?, ?) AND b = ?',
    values: [1, null, null],
  },
  { sql: 'a = :a OR b = :a', given: { a: 'x' }, text: 'a = ? OR b = ?', values: ['x', 'x'] },
])('values are bound and never become part of "$sql"', ({ sql, given, text, values }) => {
  expect(bindParameters(sql, given)).toEqual({ text, values });
});

test.for([{ given: {} }, { given: { a: { or: 1 } } }, { given: { a: Number.NaN } }])(
  'a value that is missing or that no column can hold is refused: $given',
  ({ given }) => {
    expect(() => bindParameters('SELECT :a', given)).toThrow(TypeError);
  },
);
