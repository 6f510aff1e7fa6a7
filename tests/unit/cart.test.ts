/*
 * Follows an order of the counter from its lines to the request that stores it. Lines come from
 * `newLine` or, for a saved sale, from `saleToPosTab`; `billOf` adds them up, and `saleRequest`
 * turns the bill and a charge into a method, path and body. Between these steps the tests check
 * which quantities a line accepts, how much stock it may use, and why a change is refused.
 * Fixtures are shared and never changed: each test spreads them into new objects.
 */
import { expect, test, vi } from 'vitest';
import type { MeasurementUnit, Presentation, ProductChoice } from '../../client/catalog/catalogTypes.ts';
import { saleToPosTab } from '../../client/pos/account/restoredSale.ts';
import { saleRequest } from '../../client/pos/account/saleRequests.ts';
import { billOf as billIn } from '../../client/pos/bill/bill.ts';
import {
  amountsOf,
  type CartLine,
  exceedsStock,
  isMeasured,
  isSameProductAndPrice,
  lineVolumeUnit,
  newLine,
  normalizeLineQuantity,
  oneLess,
  readLineQuantity,
  shortageOf,
  withCurrentStock,
  withStockLeft,
} from '../../client/pos/bill/cart.ts';
import { addLine, changeLine } from '../../client/pos/bill/lineChanges.ts';
import { createPosTab, type PosTab, type SavedSale } from '../../client/pos/bill/posTab.ts';
import { refusalReasonOf } from '../../client/pos/cart/refusalReasons.ts';

const billOf = (tab: PosTab) => billIn(tab, 'USD');

// Vitest moves this call above the imports, so client modules that load the deployment already get
// this fixed one.
vi.mock('../../client/shell/start/deployment.ts', () => ({ deployment: { mode: 'web', serverAddress: '' } }));

/**
 * The precision is the number of decimals to which a quantity in this unit is rounded.
 */
const litre = { family: 'volume', name: 'Litro', symbol: 'L', precision: 2 } as MeasurementUnit;
const rice = { product_id: 1, name: 'Arroz', item_type: 'product', selling_price: 1000 } as ProductChoice;
const wine = { ...rice, name: 'Vino', inventoryUnit: litre };
/**
 * The same wine with a unit that has no decimals, to test amounts such as 1.5 litres that cannot
 * be rounded fairly.
 */
const wholeWine = { ...wine, inventoryUnit: { ...litre, precision: 0 } };
const pack = { presentation_id: 3, name: 'Paca', equivalence_units: 12, sale_price: 11_000 } as Presentation;
/**
 * One litre for each unit sold, with decimals allowed: this presentation is measured like the wine
 * itself, while `pack` is counted.
 */
const bulk = { ...pack, equivalence_units: 1, allows_decimal_quantity: true };

const accountOf = (...cartItems: CartLine[]): PosTab => ({ ...createPosTab('Mesa 1'), cartItems });

test('line amounts are added up unrounded, and the total is rounded once', () => {
  // Two lines of 1.004 make 2.008 and so 2.01; rounding each line first would give 2.00.
  const cheap = newLine({ ...rice, selling_price: 1.004 });
  expect(billOf(accountOf(cheap, cheap)).total).toBe(2.01);
  // Tax applies after the discount: 2000 less 200 is 1800, 19 percent of that is 342, and together
  // they give 2142.
  const line = { ...newLine(rice), quantity: 2, discount_rate: 10, tax_rate: 19 };
  expect(amountsOf(line)).toMatchObject({ discount: 200, tax: 342, total: 2142 });
});

// `typed` is the text of the input, with a comma or a point for decimals; `quantity` undefined
// means that it is refused. A step accepts only its multiples: with 6, 12 passes and 8 does not.
// `unit` is the volume unit in which the line is measured, undefined for goods that are counted.
test.each([
  { product: rice, presentation: undefined, typed: '1,5', quantity: undefined, unit: undefined },
  { product: rice, presentation: undefined, typed: '12', quantity: 12, unit: undefined },
  // A thousand pieces or one.
  { product: rice, presentation: undefined, typed: '1,000', quantity: undefined, unit: undefined },
  { product: wine, presentation: undefined, typed: '0,256', quantity: 0.26, unit: 'l' },
  { product: wine, presentation: bulk, typed: '.5', quantity: 0.5, unit: 'l' },
  // A volume below the precision of the unit is not rounded to 0.
  { product: wine, presentation: undefined, typed: '0,005', quantity: 0.005, unit: 'l' },
  // A unit without decimals charges neither 1 nor 2 litres for 1.5, but the rest of a bottle.
  { product: wholeWine, presentation: undefined, typed: '1,4', quantity: undefined, unit: 'l' },
  { product: wholeWine, presentation: undefined, typed: '1,5', quantity: undefined, unit: 'l' },
  { product: wholeWine, presentation: undefined, typed: '2', quantity: 2, unit: 'l' },
  { product: wholeWine, presentation: undefined, typed: '0,4', quantity: 0.4, unit: 'l' },
  // A pack is sold in whole units, although the stock of wine is in litres.
  { product: wine, presentation: pack, typed: '1,5', quantity: undefined, unit: undefined },
  { product: { ...rice, unit: 'Litros' }, presentation: undefined, typed: '0,25', quantity: 0.25, unit: 'l' },
  { product: rice, presentation: { ...pack, quantity_step: 6 }, typed: '12', quantity: 12, unit: undefined },
  {
    product: rice,
    presentation: { ...pack, quantity_step: 6 },
    typed: '8',
    quantity: undefined,
    unit: undefined,
  },
  {
    product: wine,
    presentation: { ...bulk, quantity_step: 0.25 },
    typed: '0,3',
    quantity: undefined,
    unit: 'l',
  },
])('"$typed" of $product.name is $quantity', ({ product, presentation, typed, quantity, unit }) => {
  const line = newLine(product, presentation);
  expect(readLineQuantity(line, typed)).toBe(quantity);
  expect(lineVolumeUnit(line)?.key).toBe(unit);
  expect(isMeasured(line)).toBe(unit !== undefined);
});

/**
 * The amounts depend on each other: 3 at 1000 less 50 on the line give 2950, and the total of 2750
 * is 200 lower. `discount` holds both reductions, 250, so opening the sale must take the 50 of the
 * line out of it.
 */
const saved = {
  sale_id: 7,
  invoice_number: 'F-7',
  sale_date: '2026-03-10 10:00:00',
  status: 'COMPLETED',
  payment_status: 'PAID',
  terminal_id: 2,
  client_id: 5,
  subtotal: 3000,
  discount: 250,
  tax: 0,
  total_amount: 2750,
  notes: null,
  location: null,
  terminal: null,
  client: null,
  cashier: null,
  paymentMethod: null,
  saleItems: [
    {
      item_id: 1,
      product_id: 1,
      item_type: 'product',
      quantity: 3,
      unit_price: 1000,
      cost_price: 600,
      discount: 50,
      tax: 0,
      line_total: 2950,
      product: null,
      presentation: null,
    },
  ],
  payments: [{ payment_method_id: 1, amount: 2750, paymentMethod: null }],
  readAt: 1,
} as unknown as SavedSale;
const counter = { location_id: 4, terminal_id: 2 };
const cash = [{ payment_method_id: 1, amount: 2750 }];

test('a saved sale opens with its total, and its goods count as available', () => {
  const bill = billOf(saleToPosTab(saved));
  expect(bill).toMatchObject({ orderLevelAmounts: { discount: 200 }, total: 2750, balance: 0 });
  const [line] = bill.lines;
  // The 3 units of the saved sale are added to the 2 on the shelf, so 5 can be sold and 6 cannot.
  const onShelf = { ...line, available_quantity: 2 } as CartLine;
  expect([5, 6].map(quantity => exceedsStock({ ...onShelf, quantity }))).toEqual([false, true]);
});

test('each press adds and removes a quantity that the presentation allows', () => {
  // A new line starts with the smallest multiple of the step that reaches 1: a step of 0.4 gives
  // 1.2, and 0.25 gives 1. A second equal line is merged into the first, so each step yields one
  // row: the first quantity, the one after adding, and the one after `oneLess`.
  const added = [undefined, 1, 0.25, 0.4, 6].map(quantity_step => {
    const line = newLine(rice, { ...pack, quantity_step } as Presentation);
    const { cartItems } = addLine(accountOf(line), newLine(rice, line.presentation));
    return cartItems.map(each => [line.quantity, each.quantity, oneLess(each)]);
  });
  expect(added.flat()).toEqual([
    [1, 2, 1],
    [1, 2, 1],
    [1, 2, 1],
    [1.2, 2.4, 1.2],
    [6, 12, 6],
  ]);
});

test('a line has the stock that the other lines of its product leave', () => {
  const goods = { ...rice, available_quantity: 20 };
  // Of these 5 units, 3 left the stock with the saved sale, so the line takes only 2 more and
  // leaves 18.
  const sold = { ...newLine(goods), quantity: 5, restored_quantity: 3 };
  const other = newLine({ ...goods, product_id: 2 });
  const [line, full] = [newLine(goods, pack), { ...newLine(goods), quantity: 30 }];
  // The line's own pack of 12 is not subtracted, nor is a line of another product. A line of 30
  // would leave -10, which becomes 0.
  const leftBeside = (...others: CartLine[]) => withStockLeft(line, [line, ...others]).available_quantity;
  expect([leftBeside(), leftBeside(other), leftBeside(sold), leftBeside(full)]).toEqual([20, 20, 18, 0]);
});

test('a package keeps the size that it had when it was added to the order', () => {
  const [small, large] = [6, 12].map(units => ({ ...pack, equivalence_units: units }));
  const line = { ...newLine(rice, small), quantity: 2 };
  const today = { ...rice, available_quantity: 20, presentations: [large] } as unknown as ProductChoice;
  // Two packages of the old size need 12 of the 20 units. With the size of today they would need
  // 24 and exceed the stock.
  const now = withCurrentStock(line, today);
  expect([exceedsStock(now), shortageOf(now)]).toMatchObject([false, { needed: 12, limit: 20 }]);
  // Name and price are equal, but lines with different sizes must not be merged, because one
  // quantity could not describe both.
  expect([small, large].map(size => isSameProductAndPrice(line, newLine(rice, size)))).toEqual([true, false]);
});

// Both rows fail in plain binary arithmetic: 3 * 0.1 is a little more than 0.3, and 0.1 + 0.7 a
// little less than 0.8. The comparison must forgive that error but still notice a further 0.01.
test.each([
  { goods: 'three drinks of a tenth', line: { ...pack, equivalence_units: 0.1 }, quantity: 3, left: 0.3 },
  { goods: 'what was poured before and the rest', sold: 0.1, quantity: 0.8, left: 0.7 },
])('the bottle can be emptied: $goods', ({ line, sold, quantity, left }) => {
  const bottle = { ...newLine(wine, line), available_quantity: left, restored_quantity: sold };
  expect([quantity, quantity + 0.01].map(each => exceedsStock({ ...bottle, quantity: each }))).toEqual([
    false,
    true,
  ]);
});

test('an invalid typed quantity is kept with its line, and the last valid one counts', () => {
  const tab = saleToPosTab(saved);
  const typed_quantity = '2,5';
  // The line stays at 3 for the calculation, so the total is still 2750 while the input shows what
  // was typed.
  const { lines, total } = billOf(changeLine(tab, billOf(tab).lines[0]?.key ?? '', { typed_quantity }));
  expect([lines, total]).toMatchObject([[{ quantity: 3, typed_quantity }], 2750]);
});

test('a fractional quantity of a saved sale is kept when more is added', () => {
  const held = { ...newLine(rice), quantity: 1.5, restored_quantity: 1.5 };
  // Apart from whole numbers, quantities that differ from the held 1.5 by whole units are
  // accepted: 2.5 is, 2.2 is not. "1.000" could mean a thousand and is refused.
  const typed = ['1,5', '2,5', '2', '2,2', '1.000'].map(text => readLineQuantity(held, text));
  expect(typed).toEqual([1.5, 2.5, 2, undefined, undefined]);
  const more = normalizeLineQuantity(held, held.quantity + 1);
  // 16.1 - 1 gives 15.100000000000001, so the result has to be rounded. From 2, one less would
  // pass below the 1.5 already sold, so it stops there; from 1.5 it gives 0.5, which the check
  // below refuses.
  expect([more, ...[16.1, more, 2, 1.5].map(quantity => oneLess({ ...held, quantity }))]).toEqual([
    2.5, 15.1, 1.5, 1.5, 0.5,
  ]);
  expect(refusalReasonOf(billOf(accountOf(held)), held, { quantity: 0.5 }, true)).toBe('keepsMinimum');
});

/**
 * The line with the key `shared` is split among persons, and one of them has paid 2000, the price
 * of two units. Rows whose line has another key are not affected by this.
 */
const shared = {
  splitSourceKey: 'shared',
  splitGuests: [{ payments: [{ amount: 2000 }] }],
} as unknown as Partial<PosTab>;
// Without a `refusal` the change is allowed. The stock limits only increases, so an order can
// still be reduced when nothing is left. What was sold before is a lower limit: going below it
// gives `keepsMinimum`, and removing the line altogether gives `keepsLine`.
test.each([
  { goods: 'more than the stock', line: { available_quantity: 2 }, to: 3, refusal: 'quantityNeeds' },
  { goods: 'less, though the stock is sold out', line: { available_quantity: 0 }, to: 1 },
  { goods: 'as much as was sold before', line: { restored_quantity: 1 }, to: 1 },
  { goods: 'less than was sold before', line: { restored_quantity: 2 }, to: 1, refusal: 'keepsMinimum' },
  { goods: 'nothing of what was sold before', line: { restored_quantity: 1 }, to: 0, refusal: 'keepsLine' },
  {
    goods: 'less, without the right',
    line: {},
    to: 1,
    mayDecrease: false,
    refusal: 'mayNotDecrease',
  },
  { goods: 'less than persons have paid for', line: { key: 'shared' }, to: 1, refusal: 'guestsHavePaid' },
  { goods: 'as much as persons have paid for', line: { key: 'shared' }, to: 2 },
])('changing two units to $goods (refusal: $refusal)', ({ line, to, mayDecrease = true, refusal }) => {
  const two = { ...newLine(rice), quantity: 2, ...line };
  const bill = billOf({ ...accountOf(two), ...shared });
  expect(refusalReasonOf(bill, two, { quantity: to }, mayDecrease)).toBe(refusal);
});

/**
 * A first part of the debt of 2750, which leaves 1750 to pay.
 */
const received = [{ payment_method_id: 1, amount: 1000, paymentMethod: null }];
// `asked` sums up the request: method, path, payment status, sum of the payments sent, and the
// amount paid before. A sale opened for a change is updated under its id, but a cancelled one is
// stored as a new sale and has no amount paid before. When a balance is paid, only the new 1750 is
// sent, with the earlier 1000 told separately.
test.each([
  { is: 'a new sale', opened: undefined, payments: cash, asked: 'POST /pos-cash/sales PAID 2750' },
  { is: 'a new sale on credit', opened: undefined, payments: [], asked: 'POST /pos-cash/sales PENDING 0' },
  { is: 'a changed sale', opened: {}, payments: cash, asked: 'PUT /pos-sales/7 PAID 2750, with 2750 before' },
  {
    is: 'a paid sale changed to credit',
    opened: {},
    payments: [],
    asked: 'PUT /pos-sales/7 PENDING 2750, with 2750 before',
  },
  {
    is: 'a changed credit sale',
    opened: { payment_status: 'PENDING', payments: [] },
    payments: [],
    asked: 'PUT /pos-sales/7 PENDING 0, with 0 before',
  },
  {
    is: 'a credit sale that is paid now',
    opened: { payment_status: 'PENDING', payments: [] },
    payments: cash,
    asked: 'PUT /pos-sales/7 PAID 2750, with 0 before',
  },
  {
    is: 'the balance of a credit sale',
    opened: { payment_status: 'PENDING', payments: received },
    payments: [{ payment_method_id: 1, amount: 1750 }],
    asked: 'PUT /pos-sales/7 PAID 1750, with 1000 before',
  },
  {
    is: 'a restored sale',
    opened: { status: 'CANCELLED' },
    payments: cash,
    asked: 'POST /pos-cash/sales PAID 2750',
  },
])('$is sends $asked', ({ opened, payments, asked }) => {
  // `opened` replaces fields of the saved sale; a row without it starts from a new order.
  const tab = opened ? saleToPosTab({ ...saved, ...opened } as SavedSale) : accountOf(newLine(rice));
  // A charge has either payments or, for a sale on credit, the client who owes the amount.
  const charge = payments.length > 0 ? { payments: [...payments], change: 0 } : { client_id: '5' };
  const { method, path, body } = saleRequest(billOf(tab), counter, charge);
  const { payment_status, payments: told, paid_before } = body as Asked;
  const sum = told.reduce((total, { amount }) => total + amount, 0);
  const before = paid_before === undefined ? '' : `, with ${paid_before} before`;
  expect(`${method} ${path} ${payment_status} ${sum}${before}`).toBe(asked);
});

test('a debt is paid in the name of its client, even if another one was selected for it before', () => {
  const tab = saleToPosTab({ ...saved, payment_status: 'PENDING', payments: [] });
  const bill = billOf({ ...tab, selectedClientId: '9' });
  // The sale belongs to client 5. A payment keeps that client although 9 is selected, while a
  // charge on credit names its client itself and moves the debt to 9. Ids typed as text are sent
  // as numbers.
  const clientsOf = [{ payments: cash, change: 0 }, { client_id: '9' }].map(
    charge => saleRequest(bill, counter, charge).body.client_id,
  );
  expect(clientsOf).toEqual([5, 9]);
});

test('a changed sale keeps the cost of its goods, and their price once a part of a debt is paid', () => {
  // The first sale has no payments, so its new price of 1200 is sent. The second has received
  // 1000, so its price stays at 1000 despite the same change.
  const changed = [[], received].map(payments => {
    const tab = saleToPosTab({ ...saved, payment_status: 'PENDING', payments } as unknown as SavedSale);
    const bill = billOf(changeLine(tab, '1', { unit_price: 1200 }));
    return saleRequest(bill, counter, { client_id: '5' }).body.saleItems;
  });
  expect(changed).toMatchObject([
    [{ cost_price: 600, unit_price: 1200 }],
    [{ cost_price: 600, unit_price: 1000 }],
  ]);
});

/**
 * The fields of a request body from which the test above builds its summary.
 */
interface Asked {
  payment_status: string;
  payments: { amount: number }[];
  paid_before?: number;
}

test('a line of a saved sale keeps the unit of its presentation, and is not merged with another price', () => {
  const [item] = saved.saleItems;
  // Wine is measured in litres and this presentation holds 1 of them, but its own unit is a count.
  // It decides, so 1.5 bottles are refused although 1.5 litres would be accepted.
  const bottle = { ...pack, equivalence_units: 1, presentationUnit: { family: 'count', name: 'Botella' } };
  const product = { name: 'Vino', inventoryUnit: litre };
  const sale = { ...saved, saleItems: [{ ...item, product, presentation: bottle }] } as unknown as SavedSale;
  const [line] = billOf(saleToPosTab(sale)).lines as [CartLine];
  expect(readLineQuantity(line, '1,5')).toBe(undefined);

  const [sold] = billOf(saleToPosTab(saved)).lines as [CartLine];
  // Another unit of rice at 1000 can join the saved line; at 1200 it needs a line of its own, as a
  // line has one price.
  expect(
    [1000, 1200].map(selling_price => isSameProductAndPrice(sold, newLine({ ...rice, selling_price }))),
  ).toEqual([true, false]);
});
