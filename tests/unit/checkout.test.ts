import { expect, test } from 'vitest';
import { amountsOf, type CartLine, readQuantity, totalOf } from '../../client/pos/cart.ts';
import { quickAmounts, readRows, withoutChange } from '../../client/pos/payments.ts';
import type { SessionMethod } from '../../client/pos/register.ts';

const [CASH, CARD] = [1, 2];
const methods = [
  { payment_method_id: CASH, payment_method_type: 'CASH' },
  { payment_method_id: CARD, payment_method_type: 'CARD' },
] as SessionMethod[];
const pay = (payment_method_id: number, amount: number) => ({ payment_method_id, amount });

test.each([
  { payments: [pay(CASH, 10_000)], total: 9200, kept: [pay(CASH, 9200)] },
  { payments: [pay(CASH, 5000), pay(CARD, 5000)], total: 9200, kept: [pay(CASH, 4200), pay(CARD, 5000)] },
  { payments: [pay(CASH, 5000), pay(CASH, 5000)], total: 4000, kept: [pay(CASH, 4000)] },
  { payments: [pay(CARD, 10_000)], total: 9200, kept: undefined },
  { payments: [pay(CARD, 9200), pay(CASH, 0.01)], total: 9200, kept: [pay(CARD, 9200)] },
])('of $payments for $total, $kept stays in the drawers', ({ payments, total, kept }) => {
  expect(withoutChange(payments, total, methods)).toEqual(kept);
});

test('a divided payment counts what can be read, and nothing when something cannot', () => {
  const row = (amount: string) => ({ id: amount, payment_method_id: CASH, amount });
  expect(readRows([row('5.000'), row(''), row('0')])).toEqual([pay(CASH, 5000)]);
  expect(readRows([row('5.000'), row('cinco')])).toBeUndefined();
});

test('the notes that a customer may hand over are offered once each', () => {
  expect(quickAmounts(12_345)).toEqual([12_345, 13_000, 15_000, 20_000]);
  expect(quickAmounts(10_000)).toEqual([10_000]);
  expect(quickAmounts(0)).toEqual([]);
});

const line = (more: Partial<CartLine>): CartLine => ({
  product_id: 1,
  quantity: 1,
  unit_price: 1000,
  discount_rate: 0,
  tax_rate: 0,
  product: { name: 'Arroz', item_type: 'product', image: null, selling_price: 1000, unit: null },
  ...more,
});

test('lines are added up as they are and rounded once', () => {
  expect(totalOf([line({ unit_price: 1.004 }), line({ unit_price: 1.004 })])).toBe(2.01);
  expect(amountsOf(line({ quantity: 2, discount_rate: 10, tax_rate: 19 }))).toMatchObject({
    discount: 200,
    tax: 342,
    total: 2142,
  });
});

test('only what is measured by volume is sold in parts', () => {
  const litres = { family: 'volume' } as NonNullable<CartLine['product']['inventoryUnit']>;
  const milk = line({ product: { ...line({}).product, inventoryUnit: litres } });
  expect([readQuantity(milk, '1,5'), readQuantity(milk, '.5'), readQuantity(milk, 'x')]).toEqual([
    1.5,
    0.5,
    undefined,
  ]);
  expect([readQuantity(line({}), '12'), readQuantity(line({}), '1,5')]).toEqual([12, undefined]);
});
