/*
 * Checks how amounts, unit prices, dates and times are written for display. Each table pairs a
 * value and its currency or date format with the exact text, including the text for empty and
 * unreadable values.
 */
import { expect, test } from 'vitest';
import { formatDisplayDate, formatDisplayDateTime } from '../../client/shell/values/times.ts';
import { difference, formatMoney, formatUnitPrice } from '../../shared/money.ts';

/** Normalizes spaces: the one between currency sign and amount differs between platforms. */
const plain = (text: string) => text.replace(/\s/g, ' ');

// Pesos are shown without decimals, so 12.5 becomes 13, and -0.5 becomes 0 without a sign. Zero is
// an amount, whereas empty, missing or non-numeric values give a dash.
test.each([
  [1_000_000, 'COP', '$ 1.000.000'],
  ['12.5', 'COP', '$ 13'],
  [1234.5, 'USD', '$1,234.50'],
  [0, 'COP', '$ 0'],
  [-0.5, 'COP', '$ 0'],
  ['', 'COP', '—'],
  ['free', 'COP', '—'],
  [null, 'COP', '—'],
  [5, 'no code', 'no code 5.00'],
])('%s in %s shows as "%s"', (value, currency, text) => {
  expect(plain(formatMoney(value, currency))).toBe(text);
});

// Both amounts are rounded as displayed before they are subtracted: 3986.5 becomes 3987 and leaves
// 0, while 3986.49 becomes 3986 and leaves -1.
test.each([
  { amount: 3986.5, other: 3987, currency: 'COP', more: 0 },
  { amount: 3986.49, other: 3987, currency: 'COP', more: -1 },
  { amount: 1032.4, other: 1032, currency: 'COP', more: 0 },
  { amount: 1032.4, other: 1032, currency: 'USD', more: 0.4 },
  { amount: 0.1 + 0.2, other: 0.3, currency: 'USD', more: 0 },
])('the displayed difference between $amount and $other in $currency is $more', sums => {
  const { amount, other, currency, more } = sums;
  // `toBe` tells 0 from -0, so equal amounts must give a plain 0.
  expect(difference(amount, other, currency)).toBe(more);
  expect(formatMoney(amount, currency) === formatMoney(other, currency)).toBe(more === 0);
});

// Unlike amounts, unit prices in pesos keep two decimals, but only when they are not whole.
test.each([
  [4.2, 'COP', '$ 4,20'],
  [0.4, 'COP', '$ 0,40'],
  [1200, 'COP', '$ 1.200'],
  [833.333333, 'COP', '$ 833,33'],
  [0, 'COP', '$ 0'],
  [undefined, 'COP', '—'],
  [2.5, 'USD', '$2.50'],
  [3, 'USD', '$3.00'],
])('the price of one unit, %s in %s, shows as "%s"', (price, currency, text) => {
  expect(plain(formatUnitPrice(price, currency))).toBe(text);
});

// Values without a zone keep their clock time. Those with a `Z` are moved five hours back, so
// 03:00 on January 5 becomes 10 PM on January 4, and the date changes as well.
test.each([
  ['2026-01-05', 'DD/MM/YYYY', '05/01/2026', '05/01/2026'],
  ['2026-01-05 23:30', 'YYYY-MM-DD', '2026-01-05', '2026-01-05 at 11:30 PM'],
  ['2026-01-05 00:07:59', 'DD-MM-YYYY', '05-01-2026', '05-01-2026 at 12:07 AM'],
  ['2026-01-05T03:00:00Z', 'MMMM DD, YYYY', 'January 4, 2026', 'January 4, 2026 at 10:00 PM'],
  ['2026-01-05T03:00:00Z', 'DD MMMM YYYY', '4 January 2026', '4 January 2026 at 10:00 PM'],
  ['soon', 'DD/MM/YYYY', 'Invalid Date', 'Invalid Date'],
  ['', 'DD/MM/YYYY', 'N/A', 'N/A'],
])('"%s" as %s shows as %s, and with its time as %s', (value, format, date, dateTime) => {
  expect([formatDisplayDate(value, format), formatDisplayDateTime(value, format)]).toEqual([date, dateTime]);
});

test('a time zone unknown to the device is replaced by the default', () => {
  expect(formatDisplayDateTime('2026-01-05T03:00:00Z', undefined, 'Bogota')).toBe('04/01/2026 at 10:00 PM');
});
