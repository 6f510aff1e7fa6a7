/*
 * Checks the accounts of what clients owe: the list with its totals and search, the open sales,
 * the history, and the registers where debts can be paid. The tests sell on credit and pay over
 * the API, then compare the lists with sums that can be followed by hand. The last one writes
 * sales and payments directly through the models and compares the balances that the API reports
 * with those that debtOf calculates, in two currencies.
 */
import { expect, test } from 'vitest';
import { Company } from '../../server/model/access/company.ts';
import { SalePayment } from '../../server/model/cash/salePayment.ts';
import { Client } from '../../server/model/catalog/client.ts';
import { PosSale } from '../../server/model/sales/posSale.ts';
import { debtOf } from '../../server/services/sales/saleDebts.ts';
import { formatBusinessDateTime } from '../../server/utils/businessTime.ts';
import { roundMoney } from '../../shared/amounts.ts';
import { freezeClock } from '../support/clock.ts';
import { aColleague } from '../support/server.ts';
import { anOpenShop, type OpenShop } from '../support/shop.ts';

/** Sells on credit, to a client or without one. */
const lend = (shop: OpenShop, quantity: number, client: number | null = null) =>
  shop.lend(shop.products[0] as number, quantity, client);

/**
 * Pays towards one sale, unlike the settlement for a client, which spreads over several.
 */
const pay = (shop: OpenShop, saleId: number, amount: number) =>
  shop.owner.post(`/api/pos-cash/sales/${saleId}/settle`, {
    payments: [{ payment_method_id: shop.cash, amount }],
  });

test('the list adds up the debts of each client, the highest first and those without a client in one row', async () => {
  // The date of the payments is compared with one that is taken later, and a running clock could
  // pass midnight in between.
  freezeClock();
  const shop = await anOpenShop({ products: [{ price: 1000, stock: 500 }] });
  const { owner, company_id, client_id } = shop;
  const { client_id: ana } = await Client.create({ company_id, name: 'Ana', phone: '300' });
  const { client_id: luz } = await Client.create({ company_id, name: 'Luz' });
  // Has no sales at all and must not appear in the list.
  await Client.create({ company_id, name: 'Never here' });
  const first = await lend(shop, 5, ana);
  await lend(shop, 4, ana);
  // Ana owes 5000 + 4000 − 2000 = 7000.
  await pay(shop, first.sale_id, 2000);
  // These two have no client and share the row with client 0: 3000 + 1000 = 4000.
  await lend(shop, 3);
  await lend(shop, 1);
  // By far the highest debt, but cancelled. It is this client's only sale, so she has to be absent
  // from the list and from the history.
  const cancelled = await lend(shop, 50, client_id);
  await owner.post(`/api/pos-sales/${cancelled.sale_id}/cancel`);
  // Paid in full, so Luz stays in the list with a balance of 0.
  const settled = await lend(shop, 6, luz);
  await pay(shop, settled.sale_id, 6000);

  const read = async (query = '') => (await owner.get(`/api/credit-accounts${query}`)).body;
  const { data, pagination } = await read();
  const created_at = expect.any(String);
  expect(data).toEqual([
    { client_id: ana, name: 'Ana', phone: '300', email: null, created_at, sales: 2, balance: 7000 },
    { client_id: 0, name: null, phone: null, email: null, created_at: null, sales: 2, balance: 4000 },
    { client_id: luz, name: 'Luz', phone: null, email: null, created_at, sales: 0, balance: 0 },
  ]);
  expect(pagination).toMatchObject({ totalItems: 3, totalPages: 1 });
  // Only rows with a debt count: Ana and the one without a client, with two sales each. Luz adds
  // nothing.
  expect((await read('/totals')).data).toEqual({ balance: 11_000, clients: 2, sales: 4 });
  // With two rows to a page, the second page holds just the third row.
  expect((await read('?page=2&limit=2')).data).toMatchObject([{ client_id: luz }]);
  // The number of an invoice finds the client who owes it.
  expect((await read(`?search=${first.invoice_number}`)).data).toMatchObject([{ client_id: ana }]);
  expect((await read('?search=lu')).data).toMatchObject([{ client_id: luz }]);

  const today = expect.stringContaining(formatBusinessDateTime().slice(0, 10));
  const payments = [{ amount: 2000, received_at: today }];
  expect((await read(`/open/${ana}`)).data).toMatchObject([
    { sale_id: first.sale_id, payments, paid: 2000, balance: 3000, terminal_name: 'Caja 1' },
    { payments: [], paid: 0, balance: 4000 },
  ]);
  expect((await read('/open/0')).data).toHaveLength(2);
  expect((await read(`/history?client_id=${client_id}`)).data).toEqual([]);
  // Two sales of Ana, two without a client and the settled one of Luz make five, which is two
  // pages of four.
  expect((await read('/history?limit=4')).pagination).toMatchObject({ totalItems: 5, totalPages: 2 });
});

test('users cannot read the debts owed to another company', async () => {
  const shop = await anOpenShop();
  await lend(shop, 1, shop.client_id);
  const { owner } = await anOpenShop();
  for (const path of ['', `/open/${shop.client_id}`, `/history?client_id=${shop.client_id}`]) {
    // The id of a foreign client gives an empty list and not an error.
    expect((await owner.get(`/api/credit-accounts${path}`)).body.data).toEqual([]);
  }
});

test('debts can be paid into the open registers that the user can access, with the methods of these registers', async () => {
  const shop = await anOpenShop();
  const { owner, terminal_id, cash, card } = shop;
  const registers = async (person = owner) => (await person.get('/api/credit-accounts/registers')).body.data;
  expect(await registers()).toMatchObject([
    {
      terminal_id,
      terminal_name: 'Caja 1',
      methods: [{ payment_method_id: cash }, { payment_method_id: card }],
    },
  ]);
  // A colleague who has been given no register gets an empty list, even while the session is open.
  expect(await registers(await aColleague(owner, 'cashier'))).toEqual([]);
  // Without an open session the register disappears for the owner as well.
  await owner.post(`/api/pos-cash/sessions/${shop.session_id}/close`);
  expect(await registers()).toEqual([]);
});

test('statements and services agree on what is still owed', async () => {
  const shop = await anOpenShop();
  const { owner, company_id, location_id, cash: payment_method_id } = shop;
  const place = { company_id, location_id, cashier_id: owner.user.user_id };
  // Two payment statuses, three statuses and six paid amounts give 36 sales. The amounts lie
  // around the total of 3986.5: nothing, a part, just below, exact and above.
  const rows = ['PAID', 'PENDING'].flatMap(payment_status =>
    ['COMPLETED', 'PENDING', 'CANCELLED'].flatMap(status =>
      [0, 0.4, 1993.25, 3986.4, 3986.5, 4000].map(paid => ({ payment_status, status, paid })),
    ),
  );
  for (const currency of ['COP', 'USD']) {
    // How small a rest still counts as a debt can depend on the currency, so each pass switches
    // the company and gets a client of its own.
    await Company.update({ currency }, { company_id });
    const { client_id } = await Client.create({ company_id, name: currency });
    const owed: number[] = [];
    for (const [index, { paid, ...statuses }] of rows.entries()) {
      const sale = { ...statuses, total_amount: 3986.5 } as const;
      const invoice_number = `${company_id}-${currency}-${index}`;
      // Written through the model, so that every combination is stored exactly as it stands in the
      // table of cases.
      const { sale_id } = await PosSale.create({ ...place, ...sale, client_id, invoice_number } as never);
      // A sale with nothing paid has no payment row at all, and the statement has to cope with
      // that.
      if (paid > 0) await SalePayment.create({ sale_id, payment_method_id, amount: paid });
      // Cancelled sales are missing from the history, so they are left out of the expected
      // balances, but debtOf must still give 0 for them.
      if (sale.status !== 'CANCELLED') owed.push(debtOf(sale, paid, currency));
      else expect(debtOf(sale, paid, currency)).toBe(0);
    }
    // The limit keeps all sales of the client on one page.
    const { body } = await owner.get(`/api/credit-accounts/history?client_id=${client_id}&limit=100`);
    const balances = body.data.map(({ balance }: { balance: number }) => balance);
    // The history begins with the newest sale, while the expected balances are in the order of
    // creation.
    expect(balances.toReversed()).toEqual(owed);
    const account = (await owner.get('/api/credit-accounts')).body.data.find(
      (each: { client_id: number }) => each.client_id === client_id,
    );
    // Settled sales stand in the history with a balance of 0, but the account does not count them.
    const debts = owed.filter(balance => balance > 0);
    const sum = debts.reduce((total, balance) => total + balance, 0);
    expect(account).toMatchObject({ sales: debts.length, balance: roundMoney(sum) });
  }
});
