import { beforeEach, expect, test, vi } from 'vitest';
import type { ProductChoice } from '../../client/catalog/catalog.ts';
import { type Accounts, accountsAt } from '../../client/pos/account/accounts.ts';
import { keyOfAccounts, loadAccounts, saveAccounts } from '../../client/pos/account/accountsStorage.ts';
import { takeOverEarlier } from '../../client/pos/account/earlierAccounts.ts';
import { applyPosSaleRestore, takeReading } from '../../client/pos/account/restoredSale.ts';
import { billOf as billIn } from '../../client/pos/bill/bill.ts';
import { newLine } from '../../client/pos/bill/cart.ts';
import { changeLine, putIn, takeOut } from '../../client/pos/bill/goods.ts';
import { createPosTab, type PosTab, type SavedSale } from '../../client/pos/bill/posTab.ts';
import { allSent, forget, isOurs, keep, newSent, sentFor } from '../../client/shell/sending/sent.ts';
import { type SignedInUser, signIn } from '../../client/shell/session/session.ts';
import { hasJoinedAnotherServer } from '../../client/shell/start/device.ts';

const billOf = (tab: PosTab) => billIn(tab, 'USD');

vi.mock('../../client/shell/start/device.ts', () => ({
  apiConfig: { apiBaseUrl: '' },
  hasJoinedAnotherServer: vi.fn(() => false),
}));

/** The storage of a device, and the windows that hear of what others write. */
const storage = new Map<string, string>();
const windows: ((event: { key: string; newValue: string }) => void)[] = [];
/** What a window still does when it is closed. */
const farewells: (() => void)[] = [];
const setItem = vi.fn((key: string, value: string) => storage.set(key, value));
beforeEach(() => {
  for (const sent of allSent()) forget(sent);
  storage.clear();
  setItem.mockClear();
  vi.stubGlobal('window', {
    addEventListener: (event: string, listen: never) =>
      (event === 'pagehide' ? farewells : windows).push(listen),
  });
  vi.stubGlobal('localStorage', {
    get length() {
      return storage.size;
    },
    key: (index: number) => [...storage.keys()][index],
    getItem: (key: string) => storage.get(key) ?? null,
    setItem,
    removeItem: (key: string) => storage.delete(key),
  });
});

/** Somebody of a company signs in, whose server sells these products under their keys. */
function workFor(company_id: number, created_at: string, ...sold: string[]) {
  signIn({ user_id: 1, company_id, company: { company_id, created_at } } as SignedInUser, 'token');
  vi.stubGlobal('fetch', async (address: string) => {
    const name = sold[Number(address.split('/').at(-1)) - 1];
    return Response.json({ success: Boolean(name), data: { name } }, { status: name ? 200 : 404 });
  });
}
const LONG_AGO = '2026-01-05T14:00:00.000Z';

const accountsKept = (terminalId: string) => loadAccounts(keyOfAccounts(terminalId));

const productOf = (product_id: number, name: string, selling_price: number) =>
  ({ product_id, name, item_type: 'product', selling_price }) as ProductChoice;
const water = productOf(1, 'Agua', 2000);
const bread = productOf(2, 'Pan', 500);

const soldLine = (item_id: number, { product_id, name, selling_price }: ProductChoice, quantity: number) => ({
  item_id,
  product_id,
  quantity,
  unit_price: selling_price ?? 0,
  discount: 0,
  tax: 0,
  product: { name },
});
/** Two bottles of water that were paid, as the server tells them at a moment. */
function reading(readAt: number, more: object = {}) {
  const sale = {
    sale_id: 7,
    invoice_number: 'F-7',
    status: 'COMPLETED',
    payment_status: 'PAID',
    discount: 0,
    tax: 0,
    saleItems: [soldLine(1, water, 2)],
    payments: [{ payment_method_id: 1, amount: 4000, notes: null }],
    readAt,
    ...more,
  };
  const goods = sale.saleItems.reduce((sum, line) => sum + line.quantity * line.unit_price, 0);
  return { ...sale, total_amount: goods - sale.discount + sale.tax } as unknown as SavedSale;
}

const goodsOf = (tab: PosTab) => billOf(tab).lines.map(line => `${line.quantity} ${line.product.name}`);
const accountsOf = ({ tabs }: { tabs: readonly PosTab[] }) =>
  tabs.map(tab => `${tab.name}: ${goodsOf(tab).join(', ')}`);

/** The sale of two waters, opened again with one more of them and a bread. */
const opened = () => {
  const state = applyPosSaleRestore(reading(10))({ tabs: [createPosTab('Mesa 1')], activeTabId: '' });
  const added = (tab: PosTab) => putIn(putIn(tab, newLine(water)), newLine(bread));
  return { ...state, tabs: state.tabs.map(tab => (tab.restoreMovement ? added(tab) : tab)) };
};

test.each([
  {
    event: 'nothing happens',
    sale: reading(20),
    accounts: ['Factura F-7: 3 Agua, 1 Pan'],
    due: 2500,
  },
  {
    event: 'another till sells a bread for it',
    sale: reading(20, {
      saleItems: [soldLine(2, water, 2), soldLine(3, bread, 1)],
      payments: [{ payment_method_id: 1, amount: 4500 }],
    }),
    accounts: ['Factura F-7: 2 Agua, 1 Pan, 1 Agua, 1 Pan'],
    due: 2500,
  },
  {
    event: 'an older reading arrives late',
    sale: reading(5, { saleItems: [], payments: [] }),
    accounts: ['Factura F-7: 3 Agua, 1 Pan'],
    due: 2500,
  },
  {
    event: 'it is cancelled',
    sale: reading(20, { status: 'CANCELLED' }),
    accounts: ['Mesa 1: 1 Agua, 1 Pan'],
    due: 2500,
  },
  {
    event: 'its credit is paid on account',
    sale: reading(20, { payments: [{ payment_method_id: 1, amount: 4000, notes: 'Abono factura F-7' }] }),
    accounts: ['Mesa 1: 1 Agua, 1 Pan'],
    due: 2500,
  },
  {
    event: 'another sale has its key and its number, after a return to a backup',
    sale: reading(20, { sale_date: '2026-03-10 10:00:01' }),
    accounts: ['Mesa 1: 1 Agua, 1 Pan'],
    due: 2500,
  },
])('what was added to a saved sale stays when $event', ({ sale, accounts, due }) => {
  const state = takeReading(sale)(opened());
  expect(accountsOf(state)).toEqual(accounts);
  expect(billOf(state.tabs[0] as PosTab).balance).toBe(due);
});

test('a sale with the key and the number of one that is open gets an account of its own', () => {
  const other = reading(20, { sale_date: '2026-03-10 10:00:01', saleItems: [soldLine(1, bread, 4)] });
  const accounts = ['Mesa 1: 1 Agua, 1 Pan', 'Factura F-7: 4 Pan'];
  expect(accountsOf(applyPosSaleRestore(other)(opened()))).toEqual(accounts);
});

test('a cancelled sale opens as a new one, once, beside what was added to it', () => {
  const restore = applyPosSaleRestore(reading(20, { status: 'CANCELLED' }));
  const state = restore(restore(opened()));
  expect(accountsOf(state)).toEqual(['Mesa 1: 1 Agua, 1 Pan', 'Mesa 2: 2 Agua']);
  expect(state.tabs.findIndex(({ id }) => id === state.activeTabId)).toBe(1);
});

test('a cancelled sale that was cleared away opens again, and leaves the next guest no discount', () => {
  const restore = () => applyPosSaleRestore(reading(20, { status: 'CANCELLED', discount: 1500 }));
  const state = restore()({ tabs: [], activeTabId: '' });
  const [tab] = state.tabs as [PosTab];
  expect(billOf(tab).total).toBe(2500);
  const next = putIn(takeOut(tab, tab.cartItems[0]?.key ?? ''), newLine(bread));
  expect(billOf(next).total).toBe(500);
  expect(accountsOf(restore()({ ...state, tabs: [next] }))).toEqual(['Mesa 1: 1 Pan', 'Mesa 2: 2 Agua']);
});

test('a half of a cancelled sale is sold again with half of its discount and its tax', () => {
  const taxed = { discount: 400, tax: 684 };
  const saleItems = [{ ...soldLine(1, water, 2), ...taxed }];
  const restore = applyPosSaleRestore(reading(20, { status: 'CANCELLED', saleItems, ...taxed }));
  const [tab] = restore({ tabs: [], activeTabId: '' }).tabs as [PosTab];
  const half = changeLine(tab, tab.cartItems[0]?.key ?? '', { quantity: 1 });
  expect([tab, half].map(each => billOf(each).total)).toEqual([4284, 2142]);
});

test.each([
  { line: 'at half price', sold: { discount: 1000, tax: 0 }, totals: [1000, 750, 2250, 0, 1000] },
  { line: 'with 19 % tax', sold: { discount: 0, tax: 380 }, totals: [2380, 1785, 5355, 0, 2380] },
  {
    line: 'with both, in cents',
    sold: { discount: 666.67, tax: 253.33 },
    totals: [1586.66, 1190, 3569.98, 0, 1586.66],
  },
])(
  'a saved line $line costs what it cost, and takes that along to whatever it becomes',
  ({ sold, totals }) => {
    const saleItems = [{ ...soldLine(1, water, 1), ...sold }];
    const [tab] = applyPosSaleRestore(reading(20, { saleItems, ...sold }))({
      tabs: [],
      activeTabId: '',
    }).tabs;
    const changes = [
      { quantity: 1 },
      { unit_price: 1500 },
      { quantity: 3 },
      { unit_price: 0 },
      { unit_price: 2000, quantity: 1 },
    ];
    let account = tab as PosTab;
    const becomes = changes.map(values => {
      account = changeLine(account, '1', values);
      return billOf(account).total;
    });
    expect(becomes).toEqual(totals);
    const without = changeLine(account, '1', { discount_rate: 0, tax_rate: 0 });
    expect(billOf(without).total).toBe(2000);
  },
);

test('a sale that is opened twice has one account, which stays as it was sent while nobody knows more', () => {
  const state = opened();
  expect(accountsOf(applyPosSaleRestore(reading(20))(state))).toEqual(accountsOf(state));
  const account = { id: state.activeTabId, terminalId: '1', changeDue: 0 };
  keep(newSent({ path: '/pos-sales/7', method: 'PUT', body: {}, title: 'F-7', account }));
  const news = reading(30, { saleItems: [soldLine(5, bread, 9)] });
  expect(applyPosSaleRestore(news)(state).tabs).toBe(state.tabs);
});

test('a price that was changed stays on its goods, and takes no others with it', () => {
  const [tab] = opened().tabs as [PosTab];
  const cheaper = changeLine(tab, '1', { unit_price: 1500 });
  expect(billOf(cheaper).total).toBe(5000);
  // A debt that has received money only grows.
  const lent = { ...cheaper, restoreMovement: reading(20, { payment_status: 'PENDING' }) };
  expect(billOf(lent).total).toBe(6500);
  const moved = { ...cheaper, restoreMovement: reading(20, { saleItems: [soldLine(2, water, 2)] }) };
  expect(billOf(moved).lines.map(line => [line.quantity, line.unit_price])).toEqual([
    [2, 2000],
    [1, 1500],
    [1, 500],
  ]);
});

/** Puts a product into the account in front, as a press in a window does. */
const press = (accounts: Accounts, product: ProductChoice) => {
  const line = newLine(product);
  return accounts.change(state => ({ ...state, tabs: state.tabs.map(tab => putIn(tab, line)) }));
};

test('windows of one device lose nothing that somebody did in another one, and write only what was done', async () => {
  const left = accountsAt('left');
  await Promise.all([press(left, water), press(left, water)]);
  // Another window has added a bread, and this one has not heard of it yet.
  const other = accountsKept('left');
  saveAccounts(keyOfAccounts('left'), { ...other, tabs: other.tabs.map(tab => putIn(tab, newLine(bread))) });
  await press(left, water);
  expect(accountsOf(left.get())).toEqual(['Mesa 1: 3 Agua, 1 Pan']);

  const writes = setItem.mock.calls.length;
  for (const listen of windows)
    listen({ key: keyOfAccounts('left'), newValue: storage.get(keyOfAccounts('left')) ?? '' });
  await left.change(takeReading(reading(50)));
  expect(accountsOf(left.get())).toEqual(['Mesa 1: 3 Agua, 1 Pan']);
  expect(setItem.mock.calls.length).toBe(writes);
});

test('what was pressed right before a window closes is kept, and once', async () => {
  // Another window has its turn first.
  const request = (_: string, work: () => unknown) => Promise.resolve().then(work);
  vi.stubGlobal('navigator', { locks: { request } });
  const accounts = accountsAt('closing');
  const isWritten = press(accounts, water);
  for (const leave of farewells) leave();
  expect(accountsOf(accountsKept('closing'))).toEqual(['Mesa 1: 1 Agua']);
  await isWritten;
  expect(accountsOf(accountsKept('closing'))).toEqual(['Mesa 1: 1 Agua']);
});

test('what an earlier version left on the device is taken over once, with all that it had sent', async () => {
  workFor(1, LONG_AGO, 'Agua', 'Pan');
  const request = (request_id: string) => ({ path: '/pos-sales/7', method: 'PUT', body: { request_id } });
  const { key: _, ...line } = newLine(bread);
  const tab = {
    id: 'old',
    name: 'Factura F-7',
    cartItems: [
      { ...newLine(water), sold_item_id: 1, quantity: 3, restored_quantity: 2 },
      line,
      { ...line, unit_price: 900 },
    ],
    splitPayments: [{ id: 'row', payment_method_id: 1, amount: '2750' }],
    splitGuests: [],
    splitSourceKey: '2:base',
    restoreMovement: { sale_id: 7, invoice_number: 'F-7', payment_status: 'PAID', received: [] },
    orderLevelDiscount: 700,
    changeDue: 300,
    attempt: { requests: [request('charge'), request('payment')] },
  };
  const part = { invoice: 'F-8', amount: 8000, request: request('on account') };
  // Whatever else lies there, it takes no account with it.
  storage.set('pos-tabs:3', JSON.stringify({ tabs: [null, tab, { id: 'bare', name: 'Mesa 9' }] }));
  storage.set('credit-payment::1:5', JSON.stringify({ left: [part], isLost: true, begunAt: Date.now() }));
  await takeOverEarlier();
  expect(sentFor('old')).toMatchObject({ id: 'charge', account: { terminalId: '3', changeDue: 300 } });
  expect(allSent().map(({ id, title }) => [id, title])).toEqual([
    ['charge', 'Factura F-7'],
    ['payment', 'Factura F-7'],
    ['on account', 'Abono factura F-8: 8.000'],
  ]);
  const [left] = accountsKept('3').tabs as [PosTab];
  expect(left.cartItems).toMatchObject([
    { quantity: 1 },
    { key: '2:base' },
    { key: '2:base:2', unit_price: 900 },
  ]);
  // A window of that version may still be open. It charges none of these any more, and what it opens is not lost.
  expect(setItem.mock.calls).toContainEqual(['pos-tabs:3', '{}']);
  const opened = { ...createPosTab('Terraza'), cartItems: [newLine(water)] };
  storage.set('pos-tabs:3', JSON.stringify({ tabs: [tab, opened, createPosTab()] }));
  await takeOverEarlier();
  expect(accountsOf(accountsKept('3')).slice(1)).toEqual(['Terraza: 1 Agua']);
  expect([...storage.keys()].filter(key => !/^(accounts:|sent:|lasting$|token$|user$)/.test(key))).toEqual(
    [],
  );

  for (const sent of allSent()) forget(sent);
  const state = takeReading(reading(20))({ tabs: [left], activeTabId: 'old' });
  expect(accountsOf(state)).toEqual(['Factura F-7: 3 Agua, 1 Pan, 1 Pan']);
  // What was given on the sale is not given on what is left of it.
  const { tabs } = takeReading(reading(30, { status: 'CANCELLED' }))(state);
  expect(billOf(tabs[0] as PosTab).total).toBe(3400);
});

test('what an earlier version had sent is asked for by the server and the company that it was sent to', async () => {
  const request = (request_id: string, company_id?: number) => ({ body: { request_id, company_id } });
  const open = (id: string, isGuest: boolean) => {
    const attempt = { requests: [request(id, 8)] };
    return JSON.stringify({ tabs: [{ ...createPosTab(), attempt }], isGuest });
  };
  const pay = (id: string, begunAt = Date.now()) =>
    JSON.stringify({ left: [{ invoice: 'F-8', amount: 1, request: request(id) }], begunAt });
  storage.set('pos-tabs:4', open('charge', false));
  storage.set('pos-tabs:4:waiting', open('charge there', true));
  storage.set('credit-payment::9:5', pay('payment'));
  storage.set('credit-payment:http://10.0.0.2:3000:9:5', pay('payment there'));
  // The server has forgotten this one, and would store it again.
  storage.set('credit-payment::9:6', pay('payment of last year', Date.now() - 365 * 86_400_000));
  const asks = async (isGuest: boolean, company: number, madeAt: string) => {
    vi.mocked(hasJoinedAnotherServer).mockReturnValue(isGuest);
    workFor(company, madeAt);
    await takeOverEarlier();
    return allSent().flatMap(sent => (isOurs(sent) ? sent.id : []));
  };
  // Two shops that began when all of that had been sent, and those that have sent it.
  expect(await asks(false, 9, '2999-01-01 09:00:00')).toEqual([]);
  expect(await asks(true, 8, '2999-01-01 09:00:00')).toEqual([]);
  expect(await asks(false, 8, LONG_AGO)).toEqual(['charge']);
  expect(await asks(false, 9, LONG_AGO)).toEqual(['payment']);
  expect(await asks(true, 8, '2026-01-07 09:00:00')).toEqual(['charge there']);
  expect(await asks(true, 9, '2026-01-07 09:00:00')).toEqual(['payment there']);
  vi.mocked(hasJoinedAnotherServer).mockReturnValue(false);
});

test('tables wait for the company that has opened them, whatever numbers others give out', async () => {
  const open = (name: string, product: ProductChoice) =>
    accountsAt('1').change(state => ({
      ...state,
      tabs: state.tabs.map(tab => ({ ...putIn(tab, newLine(product)), name })),
    }));
  const practice = () => workFor(1, LONG_AGO, 'Agua', 'Pan');
  const shop = () => workFor(1, '2026-01-06 09:00:00', 'Whisky');
  // The version before knew no company.
  const left = [
    { ...createPosTab('Terraza'), cartItems: [newLine(water), newLine(bread)] },
    { ...createPosTab('Barra'), cartItems: [newLine({ ...water, name: 'Whisky' })] },
  ];
  storage.set('accounts:own:1', JSON.stringify({ tabs: left }));
  shop();
  await takeOverEarlier();
  practice();
  await takeOverEarlier();
  await open('Patio', bread);
  shop();
  expect(accountsOf(accountsAt('1').get())).toEqual(['Barra: 1 Whisky']);
  await takeOverEarlier();
  expect(accountsOf(accountsAt('1').get())).toEqual(['Barra: 1 Whisky']);
  practice();
  expect(accountsOf(accountsAt('1').get())).toEqual(['Patio: 1 Agua, 2 Pan']);
  expect(storage.has('accounts:own:1')).toBe(false);
});
