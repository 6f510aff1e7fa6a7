/*
 * Checks with tables of cases how written numbers, dates and item lines of an invoice become plain
 * values, above all whether a point or comma marks decimals or thousands.
 */
import { expect, test } from 'vitest';
import { normalizeNumber, normalizePayload } from '../../server/services/integrations/extractedInvoice.ts';

test.each([
  ['2.500', 2500],
  ['2.500,00', 2500],
  ['1,234.56', 1234.56],
  ['1.234.567,8', 1_234_567.8],
  ['12.5', 12.5],
  ['1,5', 1.5],
  ['0.500', 0.5],
  ['2521.0084', 2521.0084],
  ['-$ 5.000', -5000],
  ['COP. 5.000,-', 5000],
  ['19 %', 19],
  [Number.NaN, 0],
  ['gratis', 0],
  [null, 0],
  [{}, 0],
])('%j on an invoice is %d', (written, number) => {
  expect(normalizeNumber(written)).toBe(number);
});

test.each([
  ['05-12-2026', '2026-12-05'],
  ['2026-3-5 10:00', '2026-03-05'],
  ['5 de marzo', '5 de marzo'],
  [undefined, ''],
])('the date %j is read as %j', (date, issue_date) => {
  expect(normalizePayload({ date }).invoice.issue_date).toBe(issue_date);
});

// In a quantity, a comma before three digits marks decimals, so "2,500" is 2.5 while "2.500" is
// still 2500. A quantity of 0 becomes 1.
test.each([
  ['2,500', 2.5],
  ['2.500', 2500],
  ['0.500 kg', 0.5],
  [0, 1],
])('a line with the quantity %j counts %d', (quantity, invoiced_quantity) => {
  expect(normalizePayload({ items: [{ quantity }] }).items[0]).toMatchObject({ invoiced_quantity });
});

test('a tax rate with three decimals is not read as thousands', () => {
  const [item] = normalizePayload({ items: [{ total: '1.000', tax_rate: '8.875 %' }] }).items;
  expect(item?.tax_totals).toMatchObject([{ percent: 8.875, tax_amount: 88.75 }]);
});
