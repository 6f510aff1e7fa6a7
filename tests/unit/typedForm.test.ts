/*
 * Checks the three-way merge behind a form: what was read, what the user typed and what is stored
 * now give what gets stored. A typed change wins over the stored value, and an untouched field
 * keeps the colleague's. Lists of plain values and rows with keys merge item by item, while lines
 * without keys are replaced whole.
 */
import { expect, test } from 'vitest';
import { findChangedFields, mergeChanges } from '../../client/shell/records/mergeChanges.ts';

const row = (key: number, price: string, code = '') => ({ key, price, code });

// In the rows case, row 1 takes code A from the form and price 15 from the colleague. Row 3 goes
// because the user removed it, row 4 because the colleague did and the user had not edited it. An
// edited row that a colleague removed comes back without its key.
test.each([
  {
    what: 'the field changed by a colleague',
    read: { name: 'Pan', phone: '1' },
    typed: { name: 'Pan', phone: '2' },
    now: { name: 'Pan & Sol', phone: '1' },
    stored: { name: 'Pan & Sol', phone: '2' },
  },
  {
    what: 'a field that was emptied',
    read: { phone: '1' },
    typed: { phone: '' },
    now: { phone: '3' },
    stored: { phone: '' },
  },
  {
    what: 'fields that mean something together',
    read: { step: '1', decimals: false },
    typed: { step: '5', decimals: false },
    now: { step: '0,1', decimals: true },
    stored: { step: '5', decimals: false },
  },
  {
    what: 'the rights changed by both users',
    read: { rights: [1, 2, 3] },
    typed: { rights: [1, 2, 4] },
    now: { rights: [2, 3, 5] },
    stored: { rights: [2, 4, 5] },
  },
  {
    what: 'rows, each by its key',
    read: { rows: [row(1, '10'), row(2, '20'), row(3, '30'), row(4, '40')] },
    typed: { rows: [row(1, '10', 'A'), row(2, '25'), row(4, '40'), { price: '50', code: '' }] },
    now: { rows: [row(2, '20', 'B'), row(1, '15'), row(3, '30'), row(5, '60')] },
    stored: { rows: [row(1, '15', 'A'), row(2, '25', 'B'), { price: '50', code: '' }, row(5, '60')] },
  },
  {
    what: 'a row removed by a colleague',
    read: { rows: [row(1, '10')] },
    typed: { rows: [row(1, '12')] },
    now: { rows: [] },
    stored: { rows: [{ price: '12', code: '' }] },
  },
  {
    what: 'lines without keys, which are one value',
    read: { lines: [{ price: '10' }, { price: '20' }] },
    typed: { lines: [{ price: '11' }, { price: '20' }] },
    now: { lines: [{ price: '10' }] },
    stored: { lines: [{ price: '11' }, { price: '20' }] },
  },
])('a form stores $what', ({ read, typed, now, stored }) => {
  // Typing only the step also stores the typed decimals, so 5 never ends up beside a colleague's
  // true.
  const groups = [['step', 'decimals']];
  expect(mergeChanges<object>(now, typed, read, groups)).toEqual(stored);
  expect(findChangedFields(read, read, groups)).toEqual({});
});
