import { createElement } from 'react';
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test, vi } from 'vitest';
import {
  CLOSE_COLUMNS,
  changeSign,
  closingTotals,
  groupRegistersForOpening,
  openingMethodsOf,
  useVisibleColumns,
} from '../../client/pos/register/registerSessionForm.ts';

const method = (register_id: number, payment_method_name: string, payment_method_type: string) => ({
  ...{ register_id, payment_method_id: 10 * register_id, payment_method_name, payment_method_type },
  ...{ register_code: '', register_name: 'Caja 1' },
});
const CARD = method(1, 'Tarjeta', 'CARD');
const CASH = method(2, 'Efectivo', 'CASH');
const WALLET = method(3, 'Nequi', 'OTHER');

test('payment methods of one register are opened together, grouped by its code or else its name', () => {
  const rows = [
    { ...CASH, register_code: ' A ' },
    { ...CARD, register_code: 'A', register_name: 'Caja uno' },
    { ...WALLET, register_code: 'B' },
    { ...WALLET, register_code: '', register_name: 'Caja 3' },
  ];
  expect(groupRegistersForOpening(rows).map(({ name, methodsLabel }) => [name, methodsLabel])).toEqual([
    ['Caja 1', 'Efectivo, Tarjeta'],
    ['Caja 1', 'Nequi'],
    ['Caja 3', 'Nequi'],
  ]);
});

test.each([
  { takes: 'a card and cash', methods: [CARD, CASH], bases: [0, 50_000] },
  { takes: 'no cash', methods: [WALLET, CARD], bases: [50_000, 0] },
])('a register with $takes gets its opening amount once', ({ methods, bases }) => {
  const [drawer] = groupRegistersForOpening(methods);
  const opening = drawer && openingMethodsOf(drawer, 50_000, 'Sencillo');
  expect(opening?.map(method => method.opening_amount)).toEqual(bases);
  expect(opening?.map(method => method.register_id)).toEqual(methods.map(method => method.register_id));
});

test('closing totals compare counted and sold amounts, and an unreadable count has no total', () => {
  const cash = { opening_amount: 50_000, net_sales_amount: 22_700.1, counted: 22_000 };
  const card = { opening_amount: 0, net_sales_amount: 0.2, counted: 0.2 };
  expect(closingTotals([cash, card])).toEqual({
    ...{ opening_amount: 50_000, net_sales_amount: 22_700.3, counted: 22_000.2 },
  });
  const unreadable = closingTotals([cash, { ...card, counted: Number.NaN }]);
  expect(unreadable.counted).toBeNaN();
});

test.each([
  { text: '2000', changed: '-2000' },
  { text: '-3.000', changed: '3.000' },
  { text: '', changed: '-' },
  { text: '0', changed: '-' },
  { text: '2..000', changed: '-2..000' },
])('changing the sign of "$text" gives "$changed"', ({ text, changed }) => {
  expect(changeSign(text)).toBe(changed);
});

type Columns = ReturnType<typeof useVisibleColumns>;

function Closing({ onOpen }: { onOpen: (columns: Columns) => void }) {
  onOpen(useVisibleColumns());
  return null;
}

/** Renders the closing form and returns its visible columns and the function that changes them. */
function openClosing() {
  const opened: Columns[] = [];
  renderToStaticMarkup(createElement(Closing, { onOpen: columns => opened.push(columns) }));
  const [[visible, show] = []] = opened;
  return { visible, show };
}

test('a device remembers the visible columns, and never loses those needed to close a register', () => {
  const storage = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => storage.get(key) ?? null,
    setItem: (key: string, value: string) => storage.set(key, value),
  });
  expect(openClosing().visible).toEqual(CLOSE_COLUMNS);
  openClosing().show?.(['note']);
  expect(openClosing().visible).toEqual(['name', 'amount', 'note']);
  storage.set('pos_cash_close_visible_columns', '{"note":true}');
  expect(openClosing().visible).toEqual(CLOSE_COLUMNS);
});
