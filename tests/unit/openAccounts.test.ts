/*
 * Follows the open accounts of a till: how a reopened sale is merged with newer data of the
 * server, which account a window shows next, how windows share one storage, and how older stored
 * forms are migrated. Most tests apply a function to a state of `tabs` and `activeTabId`, then
 * compare the texts of `accountsOf` or the totals of `billOf`. `beforeEach` empties the storage
 * and the outbox, but stores and listeners outlive a test. Tests with a store therefore use a
 * terminal id of their own, and those that change the mocked server set it back.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { ProductChoice } from '../../client/catalog/catalogTypes.ts';
import { type AccountsStore, accountsStoreOf } from '../../client/pos/account/accounts.ts';
import {
  keyOfAccounts,
  loadAccounts,
  type PosTabsState,
  saveAccounts,
} from '../../client/pos/account/accountsStorage.ts';
import { migrateAccounts, migrateRequests } from '../../client/pos/account/migrateAccounts.ts';
import {
  applyPosSaleRestore,
  refreshSavedSale,
  saleToPosTab,
} from '../../client/pos/account/restoredSale.ts';
import {
  closeAccount,
  firstSelection,
  selectForVisit,
  shownTabs,
  type WindowAccounts,
  withSelection,
} from '../../client/pos/account/selection.ts';
import { billOf as billIn } from '../../client/pos/bill/bill.ts';
import { newLine } from '../../client/pos/bill/cart.ts';
import { addLine, changeLine, removeLine } from '../../client/pos/bill/lineChanges.ts';
import { createPosTab, type PosTab, type SavedSale } from '../../client/pos/bill/posTab.ts';
import {
  createEntry,
  findAccountEntry,
  isOfCurrentCompany,
  loadAndSyncOutbox,
  type OutboxEntry,
  outboxEntries,
  removeEntry,
  storeEntry,
} from '../../client/shell/outbox/outboxEntries.ts';
import { type SignedInUser, signIn } from '../../client/shell/session/session.ts';
import { apiConfig, hasJoinedAnotherServer } from '../../client/shell/start/device.ts';

/**
 * The bills are in US dollars, so totals can have cents, such as the 1586.66 below.
 */
const billOf = (tab: PosTab) => billIn(tab, 'USD');

vi.mock('../../client/shell/start/device.ts', () => ({
  apiConfig: { apiBaseUrl: '' },
  hasJoinedAnotherServer: vi.fn(() => false),
}));

/** Fake `localStorage`, and the listeners of its `storage` events in other windows. */
const storage = new Map<string, string>();
const storageListeners: ((event: { key: string | null; newValue: string | null }) => void)[] = [];
/** Listeners of the `pagehide` event. */
const pageHideListeners: (() => void)[] = [];
/**
 * A spy, so that a test can count the writes.
 */
const setItem = vi.fn((key: string, value: string) => storage.set(key, value));
beforeEach(() => {
  // The outbox can hold its entries in memory too, so clearing the storage alone might leave some
  // for the next test.
  for (const sent of outboxEntries()) removeEntry(sent);
  storage.clear();
  setItem.mockClear();
  // Events other than `pagehide` are taken for `storage`. The listeners are not removed between
  // tests, so an event also reaches the stores of earlier tests.
  vi.stubGlobal('window', {
    addEventListener: (event: string, listen: never) =>
      (event === 'pagehide' ? pageHideListeners : storageListeners).push(listen),
  });
  vi.stubGlobal('localStorage', {
    // `length` and `key` allow code to go through the stored keys, as the migrations need to find
    // old entries.
    get length() {
      return storage.size;
    },
    key: (index: number) => [...storage.keys()][index],
    getItem: (key: string) => storage.get(key) ?? null,
    setItem,
    removeItem: (key: string) => storage.delete(key),
  });
});

/** Signs in a company with this creation time. */
const signInCompany = (company_id: number, created_at: string) =>
  signIn({ user_id: 1, company_id, company: { company_id, created_at } } as SignedInUser, 'token');
/**
 * The creation time of a company that existed before the requests of these tests were sent, in
 * contrast to the one of 2999 below.
 */
const LONG_AGO = '2026-01-05T14:00:00.000Z';

/**
 * Reads what is stored, which can differ from what a store holds in memory.
 */
const loadTerminalAccounts = (terminalId: string) => loadAccounts(keyOfAccounts(terminalId));

const productOf = (product_id: number, name: string, selling_price: number) =>
  ({ product_id, name, item_type: 'product', selling_price }) as ProductChoice;
const water = productOf(1, 'Agua', 2000);
const bread = productOf(2, 'Pan', 500);

/**
 * A line of a saved sale. When the sale is open, `changeLine` finds the line by the text of its
 * `item_id`, such as '1'.
 */
const soldLine = (item_id: number, { product_id, name, selling_price }: ProductChoice, quantity: number) => ({
  item_id,
  product_id,
  quantity,
  unit_price: selling_price ?? 0,
  discount: 0,
  tax: 0,
  product: { name },
});
/** A paid sale of two bottles of water, as read from the server at `readAt`. */
function savedSaleReadAt(readAt: number, more: object = {}) {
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
  // Calculated after `more` is merged, so the total fits replaced lines: two waters give 2 × 2000
  // = 4000. Discount and tax are taken from the sale, not from its lines, so tests that set them
  // on a line repeat them for the sale.
  const goods = sale.saleItems.reduce((sum, line) => sum + line.quantity * line.unit_price, 0);
  return { ...sale, total_amount: goods - sale.discount + sale.tax } as unknown as SavedSale;
}

const goodsOf = (tab: PosTab) => billOf(tab).lines.map(line => `${line.quantity} ${line.product.name}`);
const accountsOf = ({ tabs }: { tabs: readonly PosTab[] }) =>
  tabs.map(tab => `${tab.name}: ${goodsOf(tab).join(', ')}`);

/** The sale of two waters, reopened with one more water and a bread added. */
const opened = () => {
  // The empty account gives way to the sale, which becomes the only one. Its 4000 are paid, so the
  // added water and bread leave 2000 + 500 = 2500 due. The `readAt` of 10 is what later readings
  // are compared with.
  const state = applyPosSaleRestore(savedSaleReadAt(10))({ tabs: [createPosTab('Mesa 1')], activeTabId: '' });
  const added = (tab: PosTab) => addLine(addLine(tab, newLine(water)), newLine(bread));
  return { ...state, tabs: state.tabs.map(tab => (tab.restoreMovement ? added(tab) : tab)) };
};

// The additions are worth 2500 in each case, so the amount due stays the same while the goods
// around them change. With the bread of the other till, the goods cost 7000 and 4500 are paid.
// There the water also has a new `item_id`, so the added water can no longer join its line and
// gets one of its own. In the last three cases the sale is no longer the one that was opened, and
// its additions go on as a new order.
test.each([
  {
    event: 'nothing happens',
    sale: savedSaleReadAt(20),
    accounts: ['Factura F-7: 3 Agua, 1 Pan'],
    due: 2500,
  },
  {
    event: 'another till adds a bread',
    sale: savedSaleReadAt(20, {
      saleItems: [soldLine(2, water, 2), soldLine(3, bread, 1)],
      payments: [{ payment_method_id: 1, amount: 4500 }],
    }),
    accounts: ['Factura F-7: 2 Agua, 1 Pan, 1 Agua, 1 Pan'],
    due: 2500,
  },
  {
    event: 'an older response arrives late',
    sale: savedSaleReadAt(5, { saleItems: [], payments: [] }),
    accounts: ['Factura F-7: 3 Agua, 1 Pan'],
    due: 2500,
  },
  {
    event: 'it is cancelled',
    sale: savedSaleReadAt(20, { status: 'CANCELLED' }),
    accounts: ['Mesa 1: 1 Agua, 1 Pan'],
    due: 2500,
  },
  {
    event: 'its credit is paid on account',
    sale: savedSaleReadAt(20, {
      payments: [{ payment_method_id: 1, amount: 4000, notes: 'Abono factura F-7' }],
    }),
    accounts: ['Mesa 1: 1 Agua, 1 Pan'],
    due: 2500,
  },
  {
    event: 'a restored backup reuses its number',
    sale: savedSaleReadAt(20, { sale_date: '2026-03-10 10:00:01' }),
    accounts: ['Mesa 1: 1 Agua, 1 Pan'],
    due: 2500,
  },
])('additions to a saved sale are kept when $event', ({ sale, accounts, due }) => {
  // A reading counts if it is newer than the opened one. The late one of 5 has no lines and no
  // payments, and would otherwise empty the sale.
  const state = refreshSavedSale(sale)(opened());
  expect(accountsOf(state)).toEqual(accounts);
  expect(billOf(state.tabs[0] as PosTab).balance).toBe(due);
});

test('another sale with the id and number of an open one gets its own account', () => {
  // The `sale_date` differs, which is what tells this sale from the open one with id 7. The
  // additions to the open one move to Mesa 1, so that they do not end up on the bill of the other
  // sale.
  const other = savedSaleReadAt(20, { sale_date: '2026-03-10 10:00:01', saleItems: [soldLine(1, bread, 4)] });
  const accounts = ['Mesa 1: 1 Agua, 1 Pan', 'Factura F-7: 4 Pan'];
  expect(accountsOf(applyPosSaleRestore(other)(opened()))).toEqual(accounts);
});

test('a cancelled sale opens once as a new order, beside the additions to it', () => {
  const restore = applyPosSaleRestore(savedSaleReadAt(20, { status: 'CANCELLED' }));
  // The same function is applied twice. The second time it finds the order that it has already
  // made, so there is no Mesa 3, and Mesa 2 stays selected.
  const state = restore(restore(opened()));
  expect(accountsOf(state)).toEqual(['Mesa 1: 1 Agua, 1 Pan', 'Mesa 2: 2 Agua']);
  expect(state.tabs.findIndex(({ id }) => id === state.activeTabId)).toBe(1);
});

test('a removed order of a cancelled sale can be opened again, and its discount does not stay for the next one', () => {
  // Each call makes a new restore, like another opening by the user, whereas the test above
  // applies one restore twice.
  const restore = () => applyPosSaleRestore(savedSaleReadAt(20, { status: 'CANCELLED', discount: 1500 }));
  const state = restore()({ tabs: [], activeTabId: '' });
  const [tab] = state.tabs as [PosTab];
  // Two waters less the discount: 4000 − 1500.
  expect(billOf(tab).total).toBe(2500);
  // The removed line was the only one of the sale, so its discount has to go with it. Otherwise
  // the bread would not cost its full 500.
  const next = addLine(removeLine(tab, tab.cartItems[0]?.key ?? ''), newLine(bread));
  expect(billOf(next).total).toBe(500);
  // The first account now holds just the bread and no longer counts as the order of the sale, so
  // the waters open again beside it.
  expect(accountsOf(restore()({ ...state, tabs: [next] }))).toEqual(['Mesa 1: 1 Pan', 'Mesa 2: 2 Agua']);
});

test('a half of a cancelled sale is sold again with half of its discount and its tax', () => {
  // The tax of 684 is 19 % of 4000 − 400, so both waters cost 4284. One water has a discount of
  // 200 and a tax of 342, which gives 2142.
  const taxed = { discount: 400, tax: 684 };
  const saleItems = [{ ...soldLine(1, water, 2), ...taxed }];
  const restore = applyPosSaleRestore(savedSaleReadAt(20, { status: 'CANCELLED', saleItems, ...taxed }));
  const [tab] = restore({ tabs: [], activeTabId: '' }).tabs as [PosTab];
  const half = changeLine(tab, tab.cartItems[0]?.key ?? '', { quantity: 1 });
  expect([tab, half].map(each => billOf(each).total)).toEqual([4284, 2142]);
});

// Each list has the saved total first, then those after the further `changes` below. With 19 %
// tax, for example, three waters at 1500 cost 4500 + 855 = 5355.
test.each([
  { line: 'at half price', sold: { discount: 1000, tax: 0 }, totals: [1000, 750, 2250, 0, 1000] },
  { line: 'with 19 % tax', sold: { discount: 0, tax: 380 }, totals: [2380, 1785, 5355, 0, 2380] },
  {
    line: 'with both, in cents',
    sold: { discount: 666.67, tax: 253.33 },
    totals: [1586.66, 1190, 3569.98, 0, 1586.66],
  },
])(
  'a saved line $line keeps its price, and its discount and tax rates when it is changed',
  ({ sold, totals }) => {
    const saleItems = [{ ...soldLine(1, water, 1), ...sold }];
    const [tab] = applyPosSaleRestore(savedSaleReadAt(20, { saleItems, ...sold }))({
      tabs: [],
      activeTabId: '',
    }).tabs;
    // Each change applies to the result of the one before. A price of 0 also brings discount and
    // tax to 0, so the return to 2000 shows that rates are remembered and not amounts.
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
    // Rates go away when they are set to 0 explicitly, which leaves the plain price of one water.
    const without = changeLine(account, '1', { discount_rate: 0, tax_rate: 0 });
    expect(billOf(without).total).toBe(2000);
  },
);

test('a sale that is opened twice has one account, which stays unchanged while its request is unconfirmed', () => {
  const state = opened();
  expect(accountsOf(applyPosSaleRestore(savedSaleReadAt(20))(state))).toEqual(accountsOf(state));
  // The entry names the account by its id, and this link is what marks the account as having a
  // request without an answer.
  const account = { id: state.activeTabId, terminalId: '1', changeDue: 0 };
  storeEntry(createEntry({ path: '/pos-sales/7', method: 'PUT', body: {}, title: 'F-7', account }));
  const news = savedSaleReadAt(30, { saleItems: [soldLine(5, bread, 9)] });
  // `toBe` demands the same array. The reading of 30 is newer and has other goods, but the bill
  // must not change under a request that may already have been stored.
  expect(applyPosSaleRestore(news)(state).tabs).toBe(state.tabs);
});

test('a changed price stays on its line, and does not apply to other goods', () => {
  const [tab] = opened().tabs as [PosTab];
  // The line holds the two sold waters and the added one, and the new price applies to all three:
  // 3 × 1500 + 500 = 5000.
  const cheaper = changeLine(tab, '1', { unit_price: 1500 });
  expect(billOf(cheaper).total).toBe(5000);
  // A lower price does not apply to the sold lines of a partly paid debt.
  const lent = { ...cheaper, restoreMovement: savedSaleReadAt(20, { payment_status: 'PENDING' }) };
  // The added water shares the line, so it returns to the old price as well: 3 × 2000 + 500 =
  // 6500.
  expect(billOf(lent).total).toBe(6500);
  // The sold line now has the id 2, so the price that was set on line '1' does not reach it. The
  // added water keeps its 1500 on a line of its own.
  const moved = { ...cheaper, restoreMovement: savedSaleReadAt(20, { saleItems: [soldLine(2, water, 2)] }) };
  expect(billOf(moved).lines.map(line => [line.quantity, line.unit_price])).toEqual([
    [2, 2000],
    [1, 1500],
    [1, 500],
  ]);
});

/** A window at a terminal with several accounts, where the cashier has selected these one after the other. */
function aWindow(...selectedIds: string[]): WindowAccounts {
  // `id` and `name` come last, so that an account copied from another one does not keep the id of
  // that one. The id is also the name, which makes the cases below readable.
  const account = (id: string, more?: Partial<PosTab>) => ({ ...createPosTab(), ...more, id, name: id });
  const order = { cartItems: [newLine(water)] };
  const sale = account('sale', { restoreMovement: savedSaleReadAt(10) });
  // The accounts differ in whether work is left in them. `edited sale` has an added bread, while
  // `sale as before` got a water that was taken off again, so it equals the saved sale.
  const tabs = [
    account('terrace', order),
    account('bar', order),
    sale,
    account('other sale', { restoreMovement: savedSaleReadAt(10, { sale_id: 8 }) }),
    account('edited sale', addLine(sale, newLine(bread))),
    account('sale as before', changeLine(addLine(sale, newLine(water)), '1', { quantity: 2 })),
    account('cancelled sale', saleToPosTab(savedSaleReadAt(10, { status: 'CANCELLED' }))),
    account('charged', order),
    account('empty'),
  ];
  const charge = { id: 'charged', terminalId: '1', changeDue: 0 };
  const sent = createEntry({ path: '/pos-cash/sales', method: 'POST', title: 'charged', account: charge });
  // The server has stored this charge, so the account is settled although it still lists goods.
  storeEntry({ ...sent, fate: { state: 'stored', stored: {} } });
  const opened = { tabs, activeTabId: '', selectedIds: [], interruptedIds: [], draft: account('new') };
  // `withSelection` derives the history of a window from its previous state, so the accounts are
  // selected one by one. The empty id comes first, so each window begins with its draft `new`,
  // which is not among the `tabs`.
  return ['', ...selectedIds].reduce<WindowAccounts>(
    (now, activeTabId) => withSelection(now, { tabs, activeTabId }),
    opened,
  );
}

/**
 * Removes the account but leaves the selection on it, as when a change arrives from another
 * window. `withSelection` then has to find the next account, whereas `closeAccount` is told which
 * one the user closes.
 */
const closeElsewhere = (state: WindowAccounts, id: string) => ({
  ...state,
  tabs: state.tabs.filter(tab => tab.id !== id),
});

// Two rules decide most cases. A charged order leads to a new account, not to the order of another
// table. An account that merely interrupted an order, such as a saved sale, leads back to that
// order.
test.each<{ event: string; selected: string[]; change: (now: WindowAccounts) => PosTabsState; next: string }>(
  [
    {
      event: 'an order is charged',
      selected: ['bar', 'terrace'],
      change: now => closeAccount(now, 'terrace'),
      next: 'new',
    },
    {
      event: 'an order is charged after an empty table',
      selected: ['empty', 'bar', 'terrace'],
      // `empty` was selected earlier and has no goods, so it serves as the new account, while
      // `bar` holds an order and is passed over.
      change: now => closeAccount(now, 'terrace'),
      next: 'empty',
    },
    {
      event: 'another window charges the order',
      selected: ['bar', 'terrace'],
      change: now => closeElsewhere(now, 'terrace'),
      next: 'new',
    },
    {
      event: 'another window closes the empty table',
      selected: ['bar', 'empty'],
      // The user did not close this table herself, so the window does not go back to `bar`, as it
      // does when she closes it in the case below.
      change: now => closeElsewhere(now, 'empty'),
      next: 'new',
    },
    {
      event: 'another account is closed',
      selected: ['bar', 'terrace'],
      change: now => closeAccount(now, 'bar'),
      next: 'terrace',
    },
    {
      event: 'a table that was opened by mistake is closed',
      selected: ['terrace', 'bar', 'empty'],
      change: now => closeAccount(now, 'empty'),
      next: 'bar',
    },
    {
      event: 'a table that was opened by mistake after a saved sale is closed',
      selected: ['terrace', 'sale', 'empty'],
      // The saved sale in between has no changes, so the way back goes past it to the order.
      change: now => closeAccount(now, 'empty'),
      next: 'terrace',
    },
    {
      event: 'the user leaves an order and returns',
      selected: ['terrace'],
      // An empty id means a visit that asks for no particular account.
      change: now => selectForVisit(now, ''),
      next: 'terrace',
    },
    ...['sale', 'sale as before', 'cancelled sale', 'charged'].map(seen => ({
      event: `the user leaves the ${seen} account and returns`,
      selected: ['bar', 'terrace', seen],
      // Nothing is left to do in these four accounts, so a new visit goes back to the order before
      // them.
      change: (now: WindowAccounts) => selectForVisit(now, ''),
      next: 'terrace',
    })),
    {
      event: 'the user leaves a sale with changes and returns',
      selected: ['terrace', 'edited sale'],
      // The added bread is not charged yet, so this sale counts as work and is shown again.
      change: now => selectForVisit(now, ''),
      next: 'edited sale',
    },
    {
      event: 'the user leaves a sale that she opened before any order',
      selected: ['terrace', 'new', 'sale'],
      // `new` is the draft, so the way back also has to work for an account that is not in `tabs`.
      change: now => selectForVisit(now, ''),
      next: 'new',
    },
    ...['sale', 'edited sale', 'cancelled sale', 'charged'].map(seen => ({
      event: `the ${seen} that interrupted an order is paid`,
      selected: ['bar', 'terrace', 'sale', seen],
      // For `sale`, the list selects the same account twice in a row, which must not make it an
      // interruption of itself.
      change: (now: WindowAccounts) => closeAccount(now, seen),
      next: 'terrace',
    })),
    {
      event: 'a sale that interrupted the changes of another one is paid',
      selected: ['terrace', 'edited sale', 'other sale'],
      change: now => closeAccount(now, 'other sale'),
      next: 'edited sale',
    },
    {
      event: 'both sales that interrupted an order are paid',
      selected: ['terrace', 'edited sale', 'other sale'],
      // The result of the first closing passes through `withSelection`, so the second one starts
      // from a window that already shows `edited sale` and still remembers `terrace`.
      change: now => closeAccount(withSelection(now, closeAccount(now, 'other sale')), 'edited sale'),
      next: 'terrace',
    },
    {
      event: 'another window cancels the sale that interrupted an order',
      selected: ['terrace', 'sale'],
      change: now => closeElsewhere(now, 'sale'),
      next: 'terrace',
    },
    {
      event: 'another window has charged the interrupted order',
      selected: ['bar', 'terrace', 'sale'],
      // The order disappears while the sale covers it, so it must also leave the interrupted ones.
      // `bar` was selected before it but not interrupted by the sale, so it is not shown instead.
      change: now => closeAccount(withSelection(now, closeElsewhere(now, 'terrace')), 'sale'),
      next: 'new',
    },
    {
      event: 'an order is charged that was interrupted before',
      selected: ['bar', 'sale', 'terrace', 'sale', 'terrace'],
      // Returning to `terrace` ends its interruption. If it were still remembered as interrupted,
      // the window could try to go back to the order that was just charged.
      change: now => closeAccount(now, 'terrace'),
      next: 'new',
    },
    {
      event: 'the user opens a saved sale',
      selected: ['terrace'],
      change: now => selectForVisit(now, 'sale'),
      next: 'sale',
    },
  ],
)('when $event, the window shows "$next"', ({ selected, change, next }) => {
  const before = aWindow(...selected);
  // The state before is needed as well, because the changed one no longer tells which account was
  // shown and has gone.
  expect(withSelection(before, change(before)).activeTabId).toBe(next);
});

// `last` is the stored selection and `remembered` the one of this window, which wins if there is
// one. Otherwise a stored order is shown again, but an empty table gives an empty id, which means
// a new account.
test.each([
  { window: 'showed an order before', remembered: 'terrace', last: 'bar', first: 'terrace' },
  { window: 'showed a new account before', remembered: 'new', last: 'bar', first: 'new' },
  { window: 'remembers nothing, after an order', remembered: undefined, last: 'bar', first: 'bar' },
  { window: 'remembers nothing, after an empty table', remembered: undefined, last: 'empty', first: '' },
])('a window that $window begins with "$first"', ({ remembered, last, first }) => {
  expect(firstSelection({ ...aWindow(), activeTabId: last }, remembered)).toBe(first);
});

/** Adds a product to the account, as a click in a window does. */
const addProduct = (accounts: AccountsStore, product: ProductChoice) => {
  // Made outside the change, so the line keeps one key even if the function is applied again to
  // newer accounts.
  const line = newLine(product);
  // `shownTabs` also supplies the account that a window shows while nothing is stored. The product
  // goes to each shown account, so the callers keep to one.
  return accounts.change(state => ({ ...state, tabs: shownTabs(state).map(tab => addLine(tab, line)) }));
};

test("windows of one device keep each other's changes, and write only when something has changed", async () => {
  const left = accountsStoreOf('left');
  // Neither change waits for the other, and both waters have to be counted.
  await Promise.all([addProduct(left, water), addProduct(left, water)]);
  // Another window has added a bread; its `storage` event has not arrived here yet.
  const other = loadTerminalAccounts('left');
  // Written past the store `left`, which therefore still has two waters and no bread in memory.
  // Its next change has to start from the storage, or it would overwrite the bread.
  saveAccounts(keyOfAccounts('left'), {
    ...other,
    tabs: other.tabs.map(tab => addLine(tab, newLine(bread))),
  });
  await addProduct(left, water);
  expect(accountsOf(left.get())).toEqual(['Mesa 1: 3 Agua, 1 Pan']);

  // Nothing new happens from here on. The event repeats the text that is already stored, and no
  // open account belongs to the sale that is refreshed, so the number of writes must stay the
  // same.
  const writes = setItem.mock.calls.length;
  for (const listen of storageListeners)
    listen({ key: keyOfAccounts('left'), newValue: storage.get(keyOfAccounts('left')) ?? '' });
  await left.change(refreshSavedSale(savedSaleReadAt(50)));
  expect(accountsOf(left.get())).toEqual(['Mesa 1: 3 Agua, 1 Pan']);
  expect(setItem.mock.calls.length).toBe(writes);
});

test('a new account keeps the name that it shows when its first product is added', async () => {
  const [empty, order] = [createPosTab(), addLine(createPosTab('Mesa 2'), newLine(bread))];
  saveAccounts(keyOfAccounts('reloaded'), { tabs: [empty, order], activeTabId: order.id });
  const accounts = accountsStoreOf('reloaded');
  // With the order gone, the window shows an account without goods. Its number must not move on
  // when the first product turns it into an order.
  await accounts.change(state => closeAccount(state, order.id));
  const shownName = () => shownTabs(accounts.get()).find(({ id }) => id === accounts.get().activeTabId)?.name;
  const name = shownName();
  await addProduct(accounts, water);
  expect(shownName()).toBe(name);
});

test('a change made right before a window closes is stored, and only once', async () => {
  // Another window holds the cross-tab lock, so the change is written later.
  const request = (_: string, work: () => unknown) => Promise.resolve().then(work);
  vi.stubGlobal('navigator', { locks: { request } });
  const accounts = accountsStoreOf('closing');
  const isWritten = addProduct(accounts, water);
  // A closing window may not live to get the lock, so its listeners have to store the waiting
  // change at once.
  for (const leave of pageHideListeners) leave();
  expect(accountsOf(loadTerminalAccounts('closing'))).toEqual(['Mesa 1: 1 Agua']);
  await isWritten;
  // The lock has been granted by now. Applying the change again would give two waters.
  expect(accountsOf(loadTerminalAccounts('closing'))).toEqual(['Mesa 1: 1 Agua']);
});

test('when the browser data is cleared, a page stores its accounts and their charges again', async () => {
  loadAndSyncOutbox(vi.fn(), vi.fn());
  const accounts = accountsStoreOf('cleared');
  await addProduct(accounts, water);
  const account = { id: accounts.get().activeTabId, terminalId: 'cleared', changeDue: 0 };
  storeEntry(createEntry({ path: '/pos-cash/sales', method: 'POST', title: 'Mesa 1', account }));
  // The browser reports a cleared storage with a null key, in place of one event for each entry.
  const hearOfClearing = () => {
    for (const listen of storageListeners) listen({ key: null, newValue: null });
  };
  storage.clear();
  hearOfClearing();
  expect(accountsOf(loadTerminalAccounts('cleared'))).toEqual(['Mesa 1: 1 Agua']);
  expect(findAccountEntry(account.id)).toBeDefined();
  // A window that was frozen hears of it when the others have sold again.
  const tabs = [addLine(createPosTab('Mesa 2'), newLine(bread))];
  // This time the storage has accounts again when the event arrives. The page has to take them
  // over, as storing its own would erase the sales of the others.
  saveAccounts(keyOfAccounts('cleared'), { tabs, activeTabId: '' });
  hearOfClearing();
  expect(accountsOf(loadTerminalAccounts('cleared'))).toEqual(['Mesa 2: 1 Pan']);
});

test('accounts of the first versions are migrated once, with all their requests', async () => {
  signInCompany(1, LONG_AGO);
  // The `request_id` becomes the id of the entry in the outbox.
  const request = (request_id: string) => ({ path: '/pos-sales/7', method: 'PUT', body: { request_id } });
  // Lines of the first versions have no key, so the migration has to give each its own.
  const { key: _, ...line } = newLine(bread);
  // Two of the three waters belong to the saved sale and one was added. The two breads differ in
  // price alone, so they lead to the same key '2:base' at first.
  const tab = {
    id: 'old',
    name: 'Factura F-7',
    cartItems: [
      { ...newLine(water), sold_item_id: 1, quantity: 3, restored_quantity: 2, discount: 600 },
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
  // Damaged entries do not prevent the migration of the others.
  const damaged = [
    null,
    { id: 'bare', name: 'Mesa 9' },
    { ...tab, id: 'bad', cartItems: [null], attempt: 1 },
  ];
  storage.set('pos-tabs:3', JSON.stringify({ tabs: [...damaged, tab] }));
  await migrateAccounts('3');
  expect(findAccountEntry('old')).toMatchObject({
    id: 'charge',
    account: { terminalId: '3', changeDue: 300 },
  });
  // Both requests of the attempt are kept, in the order in which they were made.
  expect(outboxEntries().map(({ id, title }) => [id, title])).toEqual([
    ['charge', 'Factura F-7'],
    ['payment', 'Factura F-7'],
  ]);
  const [left] = loadTerminalAccounts('3').tabs as [PosTab];
  // The cart keeps just the added water, since the sale itself accounts for the other two. The
  // second bread gets a suffix, because changes find a line by its key.
  expect(left.cartItems).toMatchObject([
    { quantity: 1 },
    { key: '2:base' },
    { key: '2:base:2', unit_price: 900 },
  ]);
  // A window of the old version may still be open: it finds an empty account, and its new accounts are migrated too.
  expect(accountsOf(loadAccounts('pos-tabs:3'))).toEqual(['Mesa 1: ']);
  const opened = { ...createPosTab('Terraza'), cartItems: [newLine(water)] };
  // The old window writes `tab` back under its known id, which must not add it again, and the
  // account without goods is left out. `slice(1)` skips the account that was migrated before.
  storage.set('pos-tabs:3', JSON.stringify({ tabs: [tab, opened, createPosTab()] }));
  await migrateAccounts('3');
  expect(accountsOf(loadTerminalAccounts('3')).slice(1)).toEqual(['Terraza: 1 Agua']);
  // A run that finds no new accounts leaves no old key behind.
  await migrateAccounts('3');
  expect([...storage.keys()].filter(key => key.startsWith('pos-tabs:'))).toEqual([]);

  // An account with an unconfirmed request stays as it is, so the entries have to go before the
  // refresh can reach it.
  for (const sent of outboxEntries()) removeEntry(sent);
  const state = refreshSavedSale(savedSaleReadAt(20))({ tabs: [left], activeTabId: 'old' });
  expect(accountsOf(state)).toEqual(['Factura F-7: 3 Agua, 1 Pan, 1 Pan']);
  expect(billOf(state.tabs[0] as PosTab).total).toBe(6000 - 600 + 500 + 900);
  // After the cancellation only the added unit remains, with its own share of the discount.
  const { tabs } = refreshSavedSale(savedSaleReadAt(30, { status: 'CANCELLED' }))(state);
  // The discount of 600 was for three waters, so 200 belong to the one that is left.
  expect(billOf(tabs[0] as PosTab).total).toBe(2000 - 200 + 500 + 900);
});

test('migrated accounts of the very first versions keep their total and their charge, and a paid one stays closed', async () => {
  signInCompany(1, LONG_AGO);
  const { key: _, ...line } = newLine(water);
  // Amounts are texts in this form, and an empty one counts as 0, so the total below is 2000 − 150
  // = 1850.
  const tab = {
    id: 'first',
    name: 'Mesa 1',
    cartItems: [line],
    orderLevelDiscount: '150.00',
    orderLevelTax: '',
  };
  // A single request without path and method. The migration has to fill in the path of a new sale
  // and keep the body unchanged, so that a repeated charge has the same content.
  const attempt = { request_id: 'charge', body: { saleItems: [] } };
  const restored = { ...line, quantity: 3, restored_quantity: 2 };
  const tabs = [
    { ...tab, attempt },
    { ...tab, id: 'paid', closed: true },
    { ...tab, id: 'sale', cartItems: [restored, { ...restored, product_id: 2 }] },
  ];
  storage.set('pos-tabs:4', JSON.stringify({ tabs }));
  await migrateAccounts('4');
  const [first, sale] = loadTerminalAccounts('4').tabs as [PosTab, PosTab];
  expect(loadTerminalAccounts('4').tabs.map(({ id }) => id)).toEqual(['first', 'sale']);
  expect(billOf(first).total).toBe(1850);
  expect(findAccountEntry('first')).toMatchObject({
    id: 'charge',
    path: '/pos-cash/sales',
    body: attempt.body,
  });
  // Both lines are copies of one line without a key and differ in their product. With a shared
  // key, a change of one could reach the other.
  expect(new Set(sale.cartItems.map(({ key }) => key)).size).toBe(2);
});

test('the status of requests from earlier versions is requested from the server and company that they were sent to', () => {
  const sendEarlier = (id: string, isGuest: boolean) => {
    // An earlier version named the company by its number and by whether the device had joined
    // another server, so `company` is empty here.
    const sent = { ...createEntry({ path: '/expenses', method: 'POST', title: id }, id), company: '' };
    storeEntry({ ...sent, company_id: 8, isGuest } as OutboxEntry);
  };
  const pay = (request_id: string, begunAt = Date.now()) =>
    JSON.stringify({ left: [{ invoice: 'F-8', amount: 8000, request: { body: { request_id } } }], begunAt });
  sendEarlier('expense', false);
  sendEarlier('expense there', true);
  storage.set('credit-payment::8:5', pay('payment'));
  // The address has colons of its own, so the company cannot be found by counting the parts of the
  // key from the left.
  storage.set('credit-payment:http://10.0.0.2:3000:8:5', pay('payment there'));
  // Too old to send: the server no longer knows its `request_id` and would store it twice.
  storage.set('credit-payment::8:6', pay('payment of last year', Date.now() - 365 * 86_400_000));
  // A damaged payment must not stop the migration of the others.
  storage.set('credit-payment::8:7', JSON.stringify({ left: [null], begunAt: Date.now() }));
  // Signs in at one server, migrates, and lists the requests that belong to this company. Those of
  // other companies have to stay for a later call, so the order of the calls below matters.
  const asks = (isGuest: boolean, company: number, madeAt: string) => {
    vi.mocked(hasJoinedAnotherServer).mockReturnValue(isGuest);
    signInCompany(company, madeAt);
    migrateRequests();
    return outboxEntries().flatMap(sent => (isOfCurrentCompany(sent) ? sent.id : []));
  };
  expect(asks(false, 9, LONG_AGO)).toEqual([]);
  // Requests belong to the company that existed when they were sent, not to a newer one with the same key.
  expect(asks(false, 8, '2999-01-01 09:00:00')).toEqual([]);
  // The same number 8 at the joined server is another company, so its two requests are not listed
  // yet.
  expect(asks(false, 8, LONG_AGO)).toEqual(['expense', 'payment']);
  expect(outboxEntries().find(({ id }) => id === 'payment')?.title).toBe('Abono factura F-8: 8.000');
  // The key of the payment contains this address, so it has to be set before the migration looks
  // for it.
  apiConfig.apiBaseUrl = 'http://10.0.0.2:3000';
  expect(asks(true, 8, '2026-01-07 09:00:00')).toEqual(['expense there', 'payment there']);
  apiConfig.apiBaseUrl = '';
  vi.mocked(hasJoinedAnotherServer).mockReturnValue(false);
});

test('accounts of the previous version are migrated to the terminal of their server, and are charged once', async () => {
  signInCompany(1, LONG_AGO);
  const open = (name: string) => ({ ...createPosTab(name), cartItems: [newLine(water)] });
  const [terrace, bar] = [open('Terraza'), open('Barra')];
  // The accounts belong to two servers: `own` to that of the device, `guest` to one that it has
  // joined, and those under `waiting` go by their `isGuest` flag. The first migration may take
  // just Terraza and Barra.
  storage.set('accounts:own:7', JSON.stringify({ tabs: [terrace, bar], activeTabId: bar.id }));
  storage.set('accounts:guest:7', JSON.stringify({ tabs: [open('Patio')] }));
  storage.set('pos-tabs:7:waiting', JSON.stringify({ tabs: [open('Sala')], isGuest: true }));
  // An entry of a window of the old version, whose device had a wrong clock.
  const account = { id: bar.id, terminalId: '7', changeDue: 0 };
  const charge = createEntry({ path: '/pos-cash/sales', method: 'POST', title: 'Barra', account });
  // A time of 0 lies before the creation of the company. By its time alone the charge would seem
  // to belong to an older company, and Barra could be charged again.
  storeEntry({ ...charge, company: '', sentAt: 0, ...{ company_id: 1, isGuest: false } });
  // Both runs start before either has finished, as in two windows, and each account must still
  // come out once.
  await Promise.all([migrateAccounts('7'), migrateAccounts('7')]);
  expect(accountsOf(loadTerminalAccounts('7'))).toEqual(['Terraza: 1 Agua', 'Barra: 1 Agua']);
  expect(loadTerminalAccounts('7').activeTabId).toBe(bar.id);
  expect(findAccountEntry(bar.id)).toMatchObject({ id: charge.id });
  expect(findAccountEntry(bar.id)).not.toHaveProperty('company_id');

  vi.mocked(hasJoinedAnotherServer).mockReturnValue(true);
  // The company and the terminal have the same numbers as before but belong to the other server.
  // Terminal 7 therefore begins without Terraza and Barra.
  signInCompany(1, '2026-01-07 09:00:00');
  await addProduct(accountsStoreOf('7'), bread);
  await migrateAccounts('7');
  // The bread was added before the migration, so this also shows that migrated accounts join the
  // existing ones and do not replace them.
  expect(accountsOf(loadTerminalAccounts('7'))).toEqual(['Mesa 1: 1 Pan', 'Patio: 1 Agua', 'Sala: 1 Agua']);
  vi.mocked(hasJoinedAnotherServer).mockReturnValue(false);
});
