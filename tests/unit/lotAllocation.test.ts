/*
 * Checks how a quantity that leaves the stock is divided over delivered lots, in a short text
 * notation. `parseLots` turns a text into lots, an allocation function decides how much each lot
 * gives, `removeLots` takes that away, and `formatLots` writes the rest as text again. The lots
 * keep their order of arrival throughout.
 */
import { expect, test } from 'vitest';
import {
  allocateExit,
  allocateSale,
  type DeliveredLot,
  limitLots,
  removeLots,
  sumOf,
} from '../../server/services/catalog/lotAllocation.ts';

const TODAY = '2031-03-10';
const DATES = { expired: '2031-03-09', soon: '2031-03-15', late: '2031-12-01', none: null };

/** Lots in the order of their arrival, such as "soon 5 of 12, none 3": 5 are left of 12. */
const parseLots = (text: string): DeliveredLot[] =>
  text.split(', ').map((lot, index) => {
    // "soon 5 of 12" splits into four words, and the third, `of`, is skipped. "none 3" has no
    // fourth word, so `delivered` is 3 as well.
    const [date, quantity, , delivered = quantity] = lot.split(' ');
    return {
      movement_id: index + 1,
      lot_number: null,
      expiration_date: DATES[date as keyof typeof DATES],
      delivered: Number(delivered),
      quantity: Number(quantity),
    };
  });

const formatLots = (lots: readonly DeliveredLot[]) =>
  lots
    .map(({ expiration_date, delivered, quantity }) => {
      // The dates are all different, so each leads back to one name, and null leads to `none`.
      const [name] = Object.entries(DATES).find(([, date]) => date === expiration_date) ?? [];
      return `${name} ${quantity}${delivered === quantity ? '' : ` of ${delivered}`}`;
    })
    .join(', ');

test.each([
  // A whole delivery of this quantity: an expired one, or else the latest.
  ['expired 12, late 12', 12, 'late 12'],
  ['none 24, soon 12, late 12', 12, 'none 24, soon 12'],
  ['expired 17, none 24', 24, 'expired 17'],
  ['soon 12, late 12 of 20', 12, 'late 12 of 20'],
  // The rest of a delivery, if no whole one has this quantity.
  ['expired 12 of 24, late 12', 12, 'late 12'],
  ['soon 21 of 24, late 10', 21, 'late 10'],
  // What has expired, if that is enough.
  ['expired 5 of 12, late 7', 3, 'expired 2 of 12, late 7'],
  ['expired 5, late 9', 6, 'expired 5, late 3 of 9'],
  // The latest deliveries.
  ['soon 12, late 120', 108, 'soon 12, late 12 of 120'],
  ['late 5, none 2, soon 5', 8, 'late 4 of 5'],
])('of "%s", a person who takes %d leaves "%s"', (before, quantity, after) => {
  const lots = parseLots(before);
  const exit = { quantity, reference_type: 'ADJUSTMENT' };
  expect(formatLots(removeLots(lots, allocateExit(lots, exit, TODAY)))).toBe(after);
});

// A transfer takes the earliest unexpired date, then undated lots, and expired ones last: 12 in
// the last case are 5 `soon`, 5 `none` and 2 `expired`.
test.each([
  ['soon 12, late 12', 12, 'late 12'],
  ['soon 60, late 40', 24, 'soon 36 of 60, late 40'],
  ['expired 20, late 50', 15, 'expired 20, late 35 of 50'],
  ['none 5, expired 5, soon 5', 12, 'expired 3 of 5'],
])('of "%s", %d that are moved to another location leave "%s"', (before, quantity, after) => {
  const lots = parseLots(before);
  const exit = { quantity, reference_type: 'TRANSFER' };
  expect(formatLots(removeLots(lots, allocateExit(lots, exit, TODAY)))).toBe(after);
});

// A sale begins with the earliest date, even an expired one, and ends with undated lots.
test.each([
  ['late 5, none 5, soon 5', 7, 'late 3 of 5, none 5'],
  ['expired 2, soon 5', 1, 'expired 1 of 2, soon 5'],
  ['none 5, soon 5', 9, 'none 1 of 5'],
])('of "%s", a sale of %d leaves "%s"', (before, quantity, after) => {
  const lots = parseLots(before);
  expect(formatLots(removeLots(lots, allocateSale(lots, quantity)))).toBe(after);
});

test('lots that exceed the stock keep the earliest date', () => {
  expect(formatLots(limitLots(parseLots('soon 5, none 5, late 5'), 4))).toBe('soon 4 of 5');
});

test('bottles of six-packs leave no rounding errors in their lots', () => {
  let lots = parseLots('soon 100, late 1');
  for (let bottle = 1; bottle <= 600; bottle += 1) {
    // Uncorrected, 300 bottles would take 50.0001 and leave 50.9999 instead of 51.
    lots = removeLots(lots, allocateSale(lots, 0.166667));
    if (bottle === 300) expect(sumOf(lots)).toBe(51);
  }
  expect(formatLots(lots)).toBe('late 1');
});
