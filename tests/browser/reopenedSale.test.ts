/*
 * Checks what happens when a stored sale is opened again on the sale screen, changed and paid,
 * lent or left alone. Sales are made through the API, reopened by their address or from the list
 * of orders, changed with the buttons of the screen and then read back through the API. The first
 * tests cover money, debt and stock; those run by `barTest` follow a till with its tables and ask
 * where new goods end up when a saved sale is open beside other orders. Amounts are chosen so that
 * a wrong destination or a double charge gives a different total, number of items or list of
 * payments.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { aBar, barTest, openCounter, openScreen, openSecondTill, openSecondWindow } from '../support/bar.ts';
import { untilAnswered } from '../support/browser.ts';
import { aColleague, anOwner } from '../support/server.ts';
import { anOpenShop } from '../support/shop.ts';
import { fillSignIn, visit } from '../support/visit.ts';
import { pauseBetweenPresses } from '../support/waiter.ts';

/**
 * Takes the last match in document order, so a button in a dialog that comes after the page wins
 * over one of the same name behind it. A string matches any part of the name: 'Cobrar' also fits
 * "Cobrar pedido", while the patterns with `^` and the currency sign pick one step of the payment.
 */
const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).last().click();

test('a sale on credit that is edited and paid counts in the open register, once', async () => {
  const shop = await anOpenShop({ products: [{ name: 'Arroz', stock: 3, price: 1000 }] });
  const [rice = 0] = shop.products;
  // Two of the three pieces are lent, which leaves exactly one for the increase below.
  const { sale_id, invoice_number } = await shop.lend(rice, 2);

  const cashier = await aColleague(shop.owner, 'cashier');
  const grants = [{ user_id: cashier.user.user_id, actions: ['session.open'] }];
  await shop.owner.put('/api/pos-cash/terminals/access-grants', { terminal_id: shop.terminal_id, grants });
  const page = await visit(`/pos-orders/edit/${sale_id}`, { person: cashier });
  await page.getByText(`Venta restaurada desde ${invoice_number}`).waitFor();
  // The cashier may not lower the account and is told whom to ask. The decrease has no effect: the
  // stored quantity is 3, which is 2 + 1, whereas a decrease that counted would have led back to
  // 2.
  await press(page, 'Disminuir cantidad');
  await page.getByText('pide a un administrador que anule la venta').waitFor();
  await press(page, 'Aumentar cantidad');

  // The server stores the change, but its response is lost.
  await page.route(`**/pos-sales/${sale_id}`, async route => {
    // Loading the sale uses the same address, so other methods pass through; otherwise the page
    // could not read the sale either.
    if (route.request().method() !== 'PUT') return route.continue();
    await route.fetch();
    await route.abort();
  });
  // Payment takes three presses: the button of the order, the one that bears the amount, and the
  // final confirmation that sends the change.
  await press(page, /^Cobrar pedido/);
  await press(page, /^Cobrar \$/);
  await press(page, 'Cobrar');
  await page.getByRole('article').waitFor();

  // The receipt appears although the response was lost. One payment of 3 × 1000 shows that the
  // change was not charged a second time.
  const sale = (await shop.owner.get(`/api/pos-sales/${sale_id}`)).body.data;
  expect(sale).toMatchObject({
    payment_status: 'PAID',
    status: 'COMPLETED',
    saleItems: [{ quantity: 3 }],
    payments: [{ amount: 3000 }],
  });
  const summary = (await shop.owner.get(`/api/pos-cash/sessions/${shop.session_id}`)).body.data;
  // The two pieces that were lent earlier count along with the new one, because their money comes
  // in now.
  expect(summary.totals.net_sales_amount).toBe(3000);
  expect(await shop.stockOf(rice)).toBe(0);

  await page.goto(`/pos-orders/edit/${sale_id}`);
  await page.getByText(`Venta restaurada desde ${invoice_number}`).waitFor();
  // The stock is used up, so a further increase is blocked. The state is polled because it may
  // settle only after the sale is on the screen.
  await expect.poll(() => page.getByRole('button', { name: 'Aumentar cantidad' }).isDisabled()).toBe(true);
});

test('a credit in the name of the wrong client moves to the right one', async () => {
  const { owner, products, lend } = await anOpenShop();
  const { client_id } = (await owner.post('/api/clients', { name: 'Doña Marta' })).body.data;
  const { sale_id } = await lend(products[0] ?? 0, 1);
  const page = await visit(`/pos-orders/edit/${sale_id}`, { person: owner });
  await press(page, /^Cobrar pedido/);
  // The first press opens the choice of client and the second one, after the selection, confirms
  // it. The same pattern fits both buttons.
  await press(page, /^Fiar/);
  await page.getByLabel('Cliente para fiado').selectOption('Doña Marta');
  await press(page, /^Fiar/);
  await page.getByRole('article').waitFor();
  const sale = (await owner.get(`/api/pos-sales/${sale_id}`)).body.data;
  // The debtor is replaced in the same sale, and no payment is recorded by moving the debt.
  expect(sale).toMatchObject({ client_id, payment_status: 'PENDING', payments: [] });
});

test('the payment method of a stored sale can be corrected from cash to card', async () => {
  const { owner, products, card, sell } = await anOpenShop({ products: [{ price: 1000 }] });
  const { sale_id } = (await sell(products[0] ?? 0, 2)).body.data.sale;
  const page = await visit(`/pos-orders/edit/${sale_id}`, { person: owner });
  await press(page, 'Cambiar el pago');
  await page.getByText('Pago único').click();
  await page.getByText('Tarjeta').click();
  // Cancelling closes the dialog but keeps the choice of card, which the next press brings up
  // again. Nothing has been stored at this point.
  await press(page, 'Cancelar');
  // The chosen payment method is shown again, to be confirmed.
  await press(page, 'Guardar cambios');
  expect(await page.getByRole('radio', { name: 'Tarjeta' }).isChecked()).toBe(true);
  // The second press confirms. The single card payment of 2 × 1000 in the check shows that the
  // cash payment was replaced and not joined by another.
  await press(page, 'Guardar cambios');
  await page.getByRole('article').waitFor();
  const { payments } = (await owner.get(`/api/pos-sales/${sale_id}`)).body.data;
  expect(payments).toMatchObject([{ payment_method_id: card, amount: 2000 }]);
});

test.each([
  { paid: 'by card', reason: 'Sin efectivo no se puede dar cambio' },
  { paid: 'into a register that is closed', reason: 'Una caja cerrada ya contó más dinero' },
])('lowering a sale that was paid $paid offers no refund', async ({ paid, reason }) => {
  const { owner, products, card, cash, sell, session_id, terminal_id } = await anOpenShop();
  const isClosed = paid !== 'by card';
  const sale = await sell(products[0] ?? 0, 8, { payment_method_id: isClosed ? cash : card });
  // The register that took the cash is closed and a new one opened at the same terminal, so a
  // register is open but it is not the one that holds this money.
  if (isClosed) await owner.post(`/api/pos-cash/sessions/${session_id}/close`, {});
  if (isClosed) await owner.post('/api/pos-cash/sessions/open', { terminal_id });
  const page = await visit(`/pos-orders/edit/${sale.body.data.sale.sale_id}`, { person: owner });
  await press(page, 'Ajustar precio');
  // 8 × 1000 less 5 % is 7600, so 400 would be due back to the customer.
  await page.getByLabel('Descuento (%)').fill('5');
  await page.keyboard.press('Enter');
  await page.getByText('$ 7.600').first().waitFor();
  // Read after the new total has appeared, because `count()` does not wait and would find no
  // button on an unfinished page either.
  expect(await page.getByRole('button', { name: /^Devolver/ }).count()).toBe(0);
  await press(page, 'Guardar cambios');
  await page.getByText(reason).waitFor();
  // Besides the missing button, the dialog must not mention the 400 as an amount, since the
  // cashier could take it for money to hand out.
  expect(await page.getByRole('dialog').getByText('$ 400').count()).toBe(0);
});

test('editing a sale of yesterday charges only the difference, which can also be sold on credit and paid later', async () => {
  const shop = await anOpenShop({ products: [{ name: 'Arroz', stock: 10, price: 10_000 }] });
  const { owner, card, cash, terminal_id } = shop;
  const byCard = { payments: [{ payment_method_id: card, amount: 10_000 }], client_id: shop.client_id };
  const { sale_id } = (await shop.sell(shop.products[0] ?? 0, 1, byCard)).body.data.sale;
  // Closing the register and opening another stands for the change of day. The card payment stays
  // with the closed one, which matters for the sum at the end.
  await owner.post(`/api/pos-cash/sessions/${shop.session_id}/close`);
  const register = await owner.post('/api/pos-cash/sessions/open', { terminal_id });
  const { session_id } = register.body.data.session;
  // Reduces the payments to pairs of method and amount, in the order in which the server lists
  // them, so the tests below can compare the whole list exactly.
  const paymentsOf = async () => {
    const { payments } = (await owner.get(`/api/pos-sales/${sale_id}`)).body.data;
    return payments.map((payment: Record<string, number>) => [payment.payment_method_id, payment.amount]);
  };

  const page = await visit(`/pos-orders/edit/${sale_id}`, { person: owner });
  // Loads the sale anew after each step. The next change therefore starts from what the server has
  // stored and not from what the screen still remembers.
  const finish = async () => {
    await page.getByRole('article').waitFor();
    await page.keyboard.press('Escape');
    await page.goto(`/pos-orders/edit/${sale_id}`);
  };
  // Saving without a change must add no payment, not even one of zero.
  await press(page, 'Guardar cambios');
  await finish();
  expect(await paymentsOf()).toEqual([[card, 10_000]]);

  // Two pieces make 20 000, of which 10 000 are already paid by card, so just the other 10 000 are
  // asked for, this time in cash.
  await press(page, 'Aumentar cantidad');
  await press(page, /^Cobrar pedido \$\s10\.000/);
  await press(page, /^Cobrar \$\s10\.000/);
  await press(page, 'Cobrar');
  await finish();
  expect(await paymentsOf()).toEqual([
    [card, 10_000],
    [cash, 10_000],
  ]);

  await press(page, 'Cambiar el pago');
  // A split payment is chosen and then given up. It must not leak into the credit that follows,
  // and the list of payments at the end has no trace of it.
  await page.getByText('Pago dividido').click();
  await page.getByRole('button', { name: 'Cancelar' }).click();
  await press(page, 'Aumentar cantidad');
  await press(page, /^Cobrar pedido/);
  // The third piece goes on credit: total 30 000, paid 20 000, open 10 000. The first press opens
  // the form and the second confirms it.
  await press(page, /^Fiar \$\s10\.000/);
  await press(page, /^Fiar \$\s10\.000/);
  await finish();

  // The customer buys one more and pays the whole balance.
  await page.getByText('Esta cuenta fiada ya tiene abonos').waitFor();
  await press(page, 'Ajustar precio');
  // With part of the account already paid, a discount can no longer be given.
  expect(await page.getByLabel('Descuento').isDisabled()).toBe(true);
  // Before anything is added, the open balance of 10 000 can be collected. The dialog is cancelled
  // here, and one more piece raises the amount to 20 000.
  await press(page, /^Cobrar pedido \$\s10\.000/);
  await page.getByRole('button', { name: 'Cancelar' }).click();
  await press(page, 'Aumentar cantidad');
  await press(page, /^Cobrar pedido \$\s20\.000/);
  await press(page, /^Cobrar \$\s20\.000/);
  await press(page, 'Cobrar');
  await page.getByRole('article').waitFor();
  // The old debt and the new piece are paid together as one entry of 20 000. The four pieces cost
  // 40 000, which is the sum of the three payments.
  expect(await paymentsOf()).toEqual([
    [card, 10_000],
    [cash, 10_000],
    [cash, 20_000],
  ]);
  const today = (await owner.get(`/api/pos-cash/sessions/${session_id}`)).body.data;
  // Just what came in after the new register was opened: 10 000 + 20 000. The 10 000 by card
  // belong to the register that was closed.
  expect(today.totals.net_sales_amount).toBe(30_000);
});

test('an edited sale names its deleted client, and can be sold on credit only to another one', async () => {
  const shop = await anOpenShop({ products: [{ name: 'Arroz' }] });
  const { owner, client_id } = shop;
  const { sale_id } = (await shop.sell(shop.products[0] ?? 0, 1, { client_id })).body.data.sale;
  // Deleted after the sale, which therefore still refers to a client who cannot be chosen any
  // more.
  await owner.delete(`/api/clients/${client_id}`);
  const page = await visit(`/pos-orders/edit/${sale_id}`, { person: owner });
  await press(page, 'Aumentar cantidad');
  await press(page, /^Cobrar pedido/);
  await press(page, /^Fiar/);
  // A locator is looked up anew at each use, so this one serves both to wait for the message and
  // to wait until it is gone.
  const gone = page.getByText('Doña Rosa ya no está entre los clientes.');
  await gone.waitFor();
  // The empty option takes the deleted client off the sale. The message goes with it, and without
  // a client the sale cannot be lent.
  await page.getByLabel('Cliente para fiado').selectOption('');
  await gone.waitFor({ state: 'detached' });
  expect(await page.getByRole('button', { name: /^Fiar/ }).isDisabled()).toBe(true);
});

test('the server stores the debtor and the shares of a sale, and keeps them when the sale is changed', async () => {
  const shop = await anOpenShop({ products: [{ name: 'Pizza', price: 30_000 }] });
  const { owner, terminal_id, client_id } = shop;
  const page = await visit(`/pos-sale/${terminal_id}`, { person: owner });
  // Returns the first sale of the list after the receipt has been closed. This works because the
  // list starts with the newest: the second call gets the shared pizza and not the earlier credit.
  const finish = async () => {
    await page.getByRole('article').waitFor();
    await page.keyboard.press('Escape');
    return (await owner.get('/api/pos-sales')).body.data[0];
  };
  await press(page, /Pizza/);
  await press(page, /^Cobrar pedido/);
  await press(page, /^Fiar \$/);
  await page.getByLabel('Cliente para fiado').selectOption('Doña Rosa');
  await press(page, /^Fiar \$/);
  expect(await finish()).toMatchObject({ client_id, payment_status: 'PENDING' });

  // A second order of its own. The pizza is divided between two people, and both shares are marked
  // as paid at once to complete the sale.
  await press(page, /Pizza/);
  await press(page, 'Dividir producto');
  await page.getByLabel('Personas a crear').fill('2');
  await press(page, 'Repartir entre personas');
  await page.getByText('Pendiente').last().waitFor();
  await page.keyboard.press('Escape');
  await press(page, /^Cobrar pedido/);
  await press(page, /^Cobrar \$/);
  await press(page, 'Cobrar');
  await press(page, 'Marcar todo como pagado y completar');
  const shared = await finish();
  expect(shared.notes).toBe('Producto repartido entre 2 personas: Pizza');

  // The note about the shares is not entered again. It has to come back from the server with the
  // sale and survive being saved.
  await page.goto(`/pos-orders/edit/${shared.sale_id}`);
  await press(page, 'Aumentar cantidad');
  await press(page, /^Cobrar pedido/);
  await press(page, /^Cobrar \$/);
  await press(page, 'Cobrar');
  const { sale_id, notes } = shared;
  // The same sale now has two pizzas of 30 000. An equal id shows that it was changed and not sold
  // again as a new one.
  expect(await finish()).toMatchObject({ sale_id, notes, total_amount: 60_000 });
});

test('an open account is closed when a colleague has collected its debt or cancelled its sale', async () => {
  const shop = await anOpenShop({
    products: [
      { name: 'Arroz', price: 1000 },
      { name: 'Leche', price: 700 },
    ],
  });
  const { owner, cash, terminal_id } = shop;
  const { sale_id } = await shop.lend(shop.products[0] ?? 0, 2);
  const page = await visit(`/pos-orders/edit/${sale_id}`, { person: owner });
  await press(page, 'Aumentar cantidad');
  await press(page, /^Cobrar pedido/);
  await press(page, /^Cobrar \$/);
  // The colleague pays the debt of 2 × 1000 in full while this page already shows the payment for
  // three pieces. The last press is then sent for an account that is settled.
  const payments = [{ payment_method_id: cash, amount: 2000, notes: 'Abono cuenta Doña Rosa' }];
  await owner.post(`/api/pos-cash/sales/${sale_id}/settle`, { terminal_id, payments });
  await press(page, 'Cobrar');
  await page.getByText('No se puede editar una cuenta fiada ya pagada').waitFor();
  // After the refusal the sale must leave the screen, or the cashier would go on working on an
  // account that can no longer be edited.
  await page.getByText('Venta restaurada desde').waitFor({ state: 'detached' });

  const sold = (await shop.sell(shop.products[0] ?? 0, 1)).body.data.sale;
  await page.goto(`/pos-orders/edit/${sold.sale_id}`);
  // The milk is added while the sale is still valid; the cancellation comes afterwards, so the
  // page finds out only when it tries to collect.
  await press(page, /Leche/);
  await untilAnswered(page);
  await owner.post(`/api/pos-sales/${sold.sale_id}/cancel`);
  await press(page, /^Cobrar pedido/);
  await press(page, /^Cobrar \$/);
  await press(page, 'Cobrar');
  await page.getByText('La venta fue anulada').waitFor();
  // The added products become a sale of their own.
  await page.getByRole('button', { name: /^Cobrar pedido \$\s700/ }).waitFor();
  // The rice of the cancelled sale is not in the 700 that remain, and what is on the screen no
  // longer counts as a change to that sale.
  expect(await page.getByText('Venta restaurada desde').count()).toBe(0);
});

barTest('goods of the next customer are never added to a saved sale that was only looked at', async () => {
  const shop = await aBar();
  const { sale_id } = (await shop.sell(shop.products[2] ?? 0, 1)).body.data.sale;
  const till = await openCounter(shop, shop.owner);
  // Opens the saved sale from the list without changing it, which is the state that each way of
  // leaving has to clean up.
  const look = async () => {
    await till.page.goto('/pos-orders');
    await till.button('Restaurar en POS').last().click();
    await till.main.getByText('Venta restaurada desde').waitFor();
  };
  // Three ways out that pass through different code: the button of the page, the history of the
  // browser and a newly loaded address.
  const leave = [
    () => till.press('Volver atrás'),
    () => till.page.goBack(),
    () => till.page.goto('/pos-orders'),
  ];
  for (const goBack of leave) {
    await look();
    // The opened sale outlives a reload, so it is kept outside the memory of the page. Leaving
    // must therefore also clear what was kept.
    await till.page.reload();
    await till.main.getByText('Venta restaurada desde').waitFor();
    await goBack();
    await till.press('Vender');
    await till.order('Agua');
    expect(await till.collect()).toBe(3000);
  }
  const beside = await openSecondWindow(till);
  await beside.order('Agua');
  expect(await beside.collect()).toBe(3000);
  // The totals alone cannot prove it: water added to the paid sale would also be charged as a
  // difference of 3000. The saved sale still having one item is what shows that the four waters
  // went elsewhere.
  const { saleItems } = (await shop.owner.get(`/api/pos-sales/${sale_id}`)).body.data;
  expect(saleItems).toHaveLength(1);
});

barTest(
  'a saved sale that was only looked at is not selected when Back leads to the sale screen',
  async () => {
    const shop = await aBar();
    const { sale_id } = (await shop.sell(shop.products[2] ?? 0, 1)).body.data.sale;
    const till = await openCounter(shop, shop.owner);
    // Builds the history that the loop below walks back through: the sale screen, the terminals,
    // the list of orders, and on top the restored sale.
    await till.press('Volver atrás');
    await till.page.getByRole('link', { name: 'Pedidos POS' }).click();
    await till.press('Restaurar en POS');
    await till.main.getByText('Venta restaurada desde').waitFor();
    // Each step waits for its address before the next one goes back, since two quick steps could
    // skip a page. The last stop is the sale screen, reached without pressing any button there.
    for (const place of ['**/pos-orders', '**/pos-terminals', '**/pos-sale/*']) {
      await till.page.goBack();
      await till.page.waitForURL(place);
    }
    await till.order('Agua');
    expect(await till.collect()).toBe(3000);
    const { saleItems } = (await shop.owner.get(`/api/pos-sales/${sale_id}`)).body.data;
    expect(saleItems).toHaveLength(1);
  },
);

barTest(
  'an order that was interrupted for a sale of yesterday is in front of the cashier again',
  async () => {
    const shop = await aBar();
    const { sale_id } = (await shop.sell(shop.products[2] ?? 0, 1)).body.data.sale;
    const till = await openScreen('/pos-orders', shop.owner);
    const { page, press, main } = till;
    await press('Vender');
    // Two waters at 3000 are the order that gets interrupted. They belong to "Mesa 1" and have to
    // be found there at the end.
    await till.order('Agua', 'Agua');
    const reopen = async () => {
      await press('Volver atrás');
      await press('Restaurar en POS');
      await main.getByText('Venta restaurada desde').waitFor();
    };
    await reopen();
    // The sale was merely looked at this time, so selling again leads to the table and not to the
    // sale.
    await press('Volver atrás');
    await press('Vender');
    await main.getByRole('heading', { name: 'Mesa 1' }).waitFor();

    // She gives up a first change. What she adds then stays in front of her until it is paid.
    await reopen();
    await till.order('Agua');
    await reopen();
    // Reopening a sale with an unfinished change offers its stored version. Choosing it drops the
    // water that was added just before.
    await press('Abrirla como está guardada');
    await till.order('Pan');
    // The bread now is a change that is not yet paid. Neither the reload nor going back and
    // selling again may put the table in front of it.
    await page.reload();
    await press('Volver atrás');
    await press('Vender');
    // Just the bread. If the water that was given up had stayed, the amount would be 5000.
    expect(await till.collect(10_000)).toBe(2000);
    // Above the goods of another customer, the change names the sale.
    const change = main.getByText(/^Cambio Factura POS-/);
    await change.waitFor();
    // The first product for the table removes the notice about the change, so it does not look
    // like part of this customer's bill.
    await till.order('Pan');
    await change.waitFor({ state: 'detached' });
    // The interrupted order is complete: two waters and a bread, 2 × 3000 + 2000.
    expect(await till.collect()).toBe(8000);
    await main.getByText('Selecciona productos para iniciar').waitFor();
    const { saleItems } = (await shop.owner.get(`/api/pos-sales/${sale_id}`)).body.data;
    // The original item and the bread. The dropped water and the goods of the table are not among
    // them.
    expect(saleItems).toHaveLength(2);
  },
);

barTest('the table that is shown stays selected when the cashier signs in again', async () => {
  // With several companies on the server, the sign-in form asks for one.
  await anOwner();
  const shop = await aBar();
  const { owner } = shop;
  await shop.sell(shop.products[2] ?? 0, 1);
  const till = await openScreen('/pos-orders', owner);
  await till.press('Vender');
  await till.order('Agua');
  await till.press('Volver atrás');
  await till.press('Restaurar en POS');
  await till.main.getByText('Venta restaurada desde').waitFor();
  // The saved sale is still open when the table is selected, so there are two candidates for what
  // is shown after signing in.
  await till.openTable('Mesa 1');
  const json = { success: false, message: 'Token has expired' };
  // From here on each API request is answered as if the session had expired, whatever the server
  // would say.
  await till.page.route('**/api/**', route => route.fulfill({ status: 401, json }));
  await till.returnToWindow();
  await till.page.getByText('Sesión vencida').first().waitFor();
  // Must come before signing in, because the request for that goes to the API as well and would be
  // refused too.
  await till.page.unroute('**/api/**');
  await till.press(new RegExp(owner.email));
  await fillSignIn(till.page, owner);
  await till.order('Agua');
  // Both waters were on the table, the one from before the session ended and the one from after
  // it. Had the second gone to the saved sale, the table would come to 3000.
  expect(await till.collect()).toBe(6000);
});

barTest(
  'a sale of another till is not left with new goods unasked, and then the computer is at its own again',
  async () => {
    const shop = await aBar();
    const other = await openSecondTill(shop);
    await shop.sell(shop.products[2] ?? 0, 1, { terminal_id: other });
    const till = await openCounter(shop, shop.owner);
    // A sale at its own till comes first. It gives the list a row for "Caja 1", which is restored
    // in the second part.
    await till.order('Agua');
    await till.collect();
    const restore = async (terminal: string, tryToLeave = async () => {}) => {
      await till.page.goto('/pos-orders');
      await till.page
        .getByRole('row', { name: terminal })
        .getByRole('button', { name: 'Restaurar en POS' })
        .click();
      await till.main.getByText('Venta restaurada desde').waitFor();
      // The sale screen of another till is only for this sale.
      expect(await till.button('Crear mesa').count()).toBe(Number(terminal === 'Caja 1'));
      // The way out is tried between adding the bread and collecting it, while there are unpaid
      // goods to lose. The bread must still be there afterwards, hence the 2000.
      await till.order('Pan');
      await tryToLeave();
      expect(await till.collect()).toBe(2000);
      await pauseBetweenPresses(till.page);
    };
    const questions: string[] = [];
    // Dismissing means staying on the page. A listener has to answer the dialog itself, because
    // the page stands still until someone does.
    till.page.on('dialog', dialog => {
      questions.push(dialog.message());
      return dialog.dismiss();
    });
    await restore('Caja 2', async () => {
      const place = till.page.url();
      // The button of the page and the Back of the browser must each ask, and each question is
      // counted before the next attempt is made.
      await till.press('Volver atrás');
      await expect.poll(() => questions).toHaveLength(1);
      // The refused navigation is undone by another one, which takes a moment.
      await till.page.waitForFunction(url => location.href === url, place);
      await till.page.goBack();
      await expect.poll(() => questions).toHaveLength(2);
      expect(questions.at(-1)).toMatch(
        /tiene productos sin cobrar\. Se quedan en este dispositivo, con las mesas de Caja 2\./,
      );
    });
    // Once the sale of the other till is paid, the screen leaves that till by itself and does not
    // stay there for the next customer.
    await till.page.waitForURL('**/pos-orders');
    await restore('Caja 1');
    await till.order('Agua');
    await till.collect();
    // The water after the second sale is sold at "Caja 1", so the visit to the other till has not
    // changed where this computer sells.
    expect(till.page.url()).toContain(`/pos-sale/${shop.terminal_id}`);
  },
);

barTest('at another place, a bill says whose register takes its money and whose goods it sells', async () => {
  const shop = await aBar();
  const { owner, products, session_id } = shop;
  const { sale_id } = (await shop.sell(products[0] ?? 0, 1)).body.data.sale;
  const { location_id } = (await owner.post('/api/locations', { name: 'Norte' })).body.data;
  // The spread replaces the location of the shop, so the second till stands in "Norte" while the
  // sale belongs to "Caja 1".
  const till = await openScreen(`/pos-sale/${await openSecondTill({ ...shop, location_id })}`, owner);
  await till.charge.waitFor();
  const edit = () => till.page.goto(`/pos-orders/edit/${sale_id}`);
  const dialog = till.page.getByRole('dialog');
  const moneyNote = 'Esta cuenta es de Caja 1: su dinero entra en esa caja o sale de ella.';
  await edit();
  await till.order('Pan');
  await till.charge.click();
  // With goods added, the bill has to say two things: the money goes to the register of the sale,
  // and the bread leaves from Counter and not from the place where the cashier stands.
  await dialog.getByText(`${moneyNote} Los productos salen de Counter.`).waitFor();
  await till.page.keyboard.press('Escape');
  await till.press('Disminuir cantidad');
  // With the register of the sale closed, the change cannot be paid into it. The screen then asks
  // to open "Caja 1", even though the cashier is at another till.
  await owner.post(`/api/pos-cash/sessions/${session_id}/close`);
  await edit();
  // `exact` compares the whole text, so the note about the money must stand here without the
  // sentence about the goods.
  await dialog.filter({ hasText: 'Abrir caja: Caja 1' }).getByText(moneyNote, { exact: true }).waitFor();
});
