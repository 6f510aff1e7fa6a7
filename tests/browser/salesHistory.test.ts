/*
 * Checks the sales history and the credit accounts in a real browser: how sales are printed,
 * changed, cancelled and paid off. A test prepares its own shop and sales through the API, lets
 * the page do the work, and often reads the result back from the server, because a message on the
 * page does not prove what was stored. Several tests change a sale behind an open page, or lose a
 * request, to see that no money is booked twice or to the wrong client or till. Some clients and
 * past payment dates are written directly to the database.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { SalePayment } from '../../server/model/cash/salePayment.ts';
import { Client } from '../../server/model/catalog/client.ts';
import { openSecondTill } from '../support/bar.ts';
import { findAccessibilityViolations } from '../support/browser.ts';
import { aColleague } from '../support/server.ts';
import { anOpenShop, type OpenShop } from '../support/shop.ts';
import { visit } from '../support/visit.ts';
import { aWaiter, pauseBetweenPresses, returnToWindow } from '../support/waiter.ts';

/**
 * Takes the last match, which is the button of an open dialog when the page behind it has one of
 * the same name. It does not wait for the dialog, so wait for a text in it first where both exist.
 */
const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).last().click();

/** Creates this many credit sales of one piece each for the client of the shop. */
async function lend(shop: OpenShop, count: number) {
  const sales = [];
  // One after the other, so that the result runs from the oldest sale to the newest, as the check
  // of which debts are paid first needs it.
  for (let sold = 0; sold < count; sold += 1) sales.push(await shop.lend(shop.products[0] as number, 1));
  return sales;
}

/**
 * Pays cash towards a sale through the API, as another device would. The amount may be a part: 400
 * of 1000 leaves 600.
 */
const settle = ({ owner, cash }: OpenShop, saleId: number | undefined, amount: number) =>
  owner.post(`/api/pos-cash/sales/${saleId}/settle`, {
    payments: [{ payment_method_id: cash, amount, notes: 'Abono cuenta Doña Rosa' }],
  });

test('the owner finds an old sale by a piece of its number, prints it, changes it and voids it', async () => {
  const shop = await anOpenShop({ products: [{ price: 1000, stock: 50 }] });
  const { owner, products } = shop;
  const old = (await shop.sell(products[0] as number, 2)).body.data.sale;
  // With the sale of two pieces there are twelve, five to a page, so the oldest is on page 3. The
  // stock falls from 50 to 50 - 2 - 11 = 37.
  for (let sold = 0; sold < 11; sold += 1) await shop.sell(products[0] as number, 1);
  const readOld = async () => (await owner.get(`/api/pos-sales/${old.sale_id}`)).body.data;

  const page = await visit('/pos-orders', { person: owner, viewport: { width: 1280, height: 800 } });
  await page.getByText('1 - 5 de 12').waitFor();
  // A search returns to the first page.
  const day = old.invoice_number.slice(4, 12);
  // The wait for the response starts together with the typing. Page 3 is opened only after the
  // search has gone through, as its return to the first page would otherwise undo the click.
  await Promise.all([page.waitForResponse(RegExp(`search=${day}`)), page.getByLabel('Buscar').fill(day)]);
  await page.getByRole('button', { name: '3', exact: true }).click();
  const row = page.getByRole('row', { name: old.invoice_number });
  await row.waitFor();
  await page.getByLabel('Buscar').fill('Rosa');
  await page.getByText('usa los filtros, que cubren las 100 ventas más recientes.').waitFor();
  await page.getByLabel('Buscar').fill(old.invoice_number.slice(-7));
  await page.getByText('1 pedido POS').waitFor();
  expect(await findAccessibilityViolations(page)).toEqual([]);

  // The print dialog of the browser cannot be observed, so a call of print leaves a word in the
  // page instead. The replacement lasts until the page is loaded again.
  await page.evaluate(() => Object.assign(window, { print: () => document.body.append('Printed') }));
  await row.getByRole('button', { name: 'Imprimir' }).click();
  await page.getByRole('article').getByText(old.invoice_number).waitFor();
  await press(page, 'Imprimir');
  await page.getByText('Printed').waitFor();
  await page.keyboard.press('Escape');

  await row.getByRole('button', { name: 'Restaurar en POS' }).click();
  await page.getByText(`Venta restaurada desde ${old.invoice_number}`).waitFor();
  // The two pieces already paid for are the lower limit while the sale stands. Adding one makes 3
  // x 1000 = 3.000 on the same sale, not on a new one.
  await press(page, 'Disminuir cantidad');
  await page.getByText('conserva mínimo 2 unidades').waitFor();
  await page.getByText('Para devolver algo, anula la venta en Pedidos POS').waitFor();
  await press(page, 'Aumentar cantidad');
  // Charging takes three buttons whose names begin alike. The anchored patterns tell the first two
  // apart, since a plain Cobrar matches them as well.
  await press(page, /^Cobrar pedido/);
  await press(page, /^Cobrar \$/);
  await press(page, 'Cobrar');
  await page.getByRole('article').waitFor();
  expect(await readOld()).toMatchObject({ total_amount: 3000, saleItems: [{ quantity: 3 }] });

  await page.goto('/pos-orders');
  await page.getByLabel('Buscar').fill(old.invoice_number);
  await page.getByText('1 pedido POS').waitFor();
  await row.getByRole('button', { name: 'Anular venta' }).click();
  const handBack = page.getByText(/^Hay que devolver \$\s3\.000 al cliente\.$/);
  const question = page.getByRole('alertdialog').filter({ has: handBack });
  await question.getByText(old.invoice_number).waitFor();
  await press(page, 'Anular venta');
  const cancelled = page.getByRole('dialog', { name: 'Venta cancelada' }).filter({ has: handBack });
  await cancelled.getByRole('button', { name: 'Cerrar' }).click();
  await row.getByText('Cancelado').last().waitFor();
  expect(await readOld()).toMatchObject({ status: 'CANCELLED' });
  // Before the cancellation 50 - 3 - 11 = 36 pieces were left, and the three returned ones make
  // 39. The sum of 11.000 below comes from the eleven other sales.
  expect(await shop.stockOf(products[0] as number)).toBe(39);
  await page.getByText(/^\$\s11\.000$/).waitFor();

  // The returned piece is removed before the rest of the sale is sold again.
  await row.getByRole('button', { name: 'Restaurar en POS' }).click();
  // The cancelled sale no longer sets a lower limit, so its three pieces can become two. They are
  // sold for 2.000 and leave 39 - 2 = 37 in stock.
  await press(page, 'Disminuir cantidad');
  await press(page, /^Cobrar pedido \$\s2\.000/);
  await press(page, /^Cobrar \$/);
  await press(page, 'Cobrar');
  await page.getByRole('article').waitFor();
  expect(await shop.stockOf(products[0] as number)).toBe(37);
});

/**
 * CSS counts 96 pixels to the inch of 25.4 mm, so a millimetre is about 3.78 pixels.
 */
const MILLIMETRE = 96 / 25.4;

/** Distances between the text of the receipt and the edges of the paper, in millimetres. */
const marginsOfReceipt = (page: Page) =>
  page.getByRole('article').evaluate((receipt, unit) => {
    // A range measures the text itself, while the box of the article would include its padding.
    // The unit comes in as an argument because this function runs in the browser, where the
    // constants of this module do not exist.
    const words = document.createRange();
    words.selectNodeContents(receipt);
    const { left, right, top } = words.getBoundingClientRect();
    const side = Math.min(left, document.documentElement.clientWidth - right);
    // The viewport has whole pixels, so a margin can be a fraction short: 58 mm are 219.2 pixels,
    // set as 219. Rounding to a tenth of a millimetre keeps this from failing the test.
    return { top: top / unit, side: Number((side / unit).toFixed(1)) };
  }, MILLIMETRE);

test.each([
  { roll: 58, edge: 5 },
  { roll: 80, edge: 4 },
])('a receipt begins at the top of a roll of $roll mm and keeps off its edges', async ({ roll, edge }) => {
  const { owner, products, sell } = await anOpenShop({ products: [{ price: 12_345_678 }] });
  await sell(products[0] ?? 0, 1);
  const page = await visit('/pos-orders', { person: owner });
  await page.getByRole('row').getByRole('button', { name: 'Imprimir' }).click();
  await page.getByRole('article').waitFor();
  // The page must not set a paper size: browsers would shrink and center it on the printer's paper.
  const paper = { width: `${roll}mm`, height: '297mm', preferCSSPageSize: true };
  // With preferCSSPageSize, a page size in the styles would win over the paper given here, and the
  // sizes would differ. MediaBox gives each sheet in points, 72 to the inch, so 297 mm appear as
  // about 841.9. A single entry also means that there is no second sheet.
  const sheets = (await page.pdf(paper)).toString('latin1').match(/(?<=MediaBox \[0 0 )[\d. ]+/g);
  const sizes = sheets?.map(sheet =>
    sheet.split(' ').map(points => Math.round((Number(points) / 72) * 25.4)),
  );
  expect(sizes).toEqual([[roll, 297]]);

  // To measure the margins, the print styles are applied on screen, in a window as wide as the
  // roll.
  await page.emulateMedia({ media: 'print' });
  await page.setViewportSize({ width: Math.round(roll * MILLIMETRE), height: 1000 });
  const { top, side } = await marginsOfReceipt(page);
  expect(top).toBeLessThan(5);
  expect(side).toBeGreaterThanOrEqual(edge);

  // Without an open receipt, the whole page is printed.
  await page.keyboard.press('Escape');
  // Print styles are still in force here, so a visible row means that the page is no longer hidden
  // in favour of the receipt.
  await page.getByRole('row').first().waitFor();
});

test('after a slow cancellation, the keyboard is still at its sale', async () => {
  const shop = await anOpenShop();
  await shop.sell(shop.products[0] as number, 1);
  const page = await visit('/pos-orders', { person: shop.owner, viewport: { width: 390, height: 844 } });
  // The button loses the focus while it is disabled.
  await page.route('**/cancel', async route => {
    // Holding the request until the focus has fallen back to the body makes the cancellation slow
    // enough. A quick response could otherwise come before the focus is lost, and the test would
    // not cover the case.
    await page.waitForFunction(() => document.activeElement === document.body);
    await route.continue();
  });
  const actions = page.getByRole('button', { name: 'Acciones' });
  await actions.click();
  await page.getByRole('menuitem', { name: 'Anular venta' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Anular venta' }).click();
  await page.getByRole('dialog', { name: 'Venta cancelada' }).getByRole('button', { name: 'Cerrar' }).click();
  await actions.and(page.locator(':focus')).waitFor();
});

test('on a tablet the history pushes no button out of sight', async () => {
  const { owner, products, sell } = await anOpenShop({ products: [{ price: 12_345_678 }] });
  await sell(products[0] ?? 0, 1);
  const page = await visit('/pos-orders', { person: owner });
  for (const width of [768, 1024]) {
    await page.setViewportSize({ width, height: 768 });
    // The long amount must be in the table first, since an empty one would fit more easily. After
    // that, a scrollWidth above the width of the window means that something sticks out sideways.
    await page.getByRole('row').getByText('$ 12.345.678').waitFor();
    await expect.poll(() => page.evaluate(() => document.documentElement.scrollWidth)).toBe(width);
  }
});

test('a credit sale that was paid off cannot be edited, and for a partly paid one only the balance can be charged', async () => {
  const shop = await anOpenShop();
  const [open, partly, settled] = await lend(shop, 3);
  await settle(shop, partly?.sale_id, 400);
  await settle(shop, settled?.sale_id, 1000);
  const page = await visit('/pos-orders', { person: shop.owner, viewport: { width: 1280, height: 800 } });
  // Compares the complete list in its order, so a button too many fails as well as a missing one.
  // The poll allows for rows that are still loading.
  const expectActions = async (sale: typeof open, ...names: string[]) => {
    const buttons = page.getByRole('row', { name: sale?.invoice_number }).getByRole('button');
    const readNames = () => buttons.evaluateAll(all => all.map(button => button.getAttribute('aria-label')));
    await expect.poll(readNames).toEqual(names);
  };
  await expectActions(open, 'Ver', 'Imprimir', 'Editar', 'Anular venta');
  await expectActions(partly, 'Ver', 'Imprimir', 'Cobrar saldo', 'Anular venta');
  await expectActions(settled, 'Ver', 'Imprimir', 'Anular venta');

  // After its cancellation, the sale can be restored like any other.
  await shop.owner.post(`/api/pos-sales/${settled?.sale_id}/cancel`);
  await page.reload();
  const row = page.getByRole('row', { name: settled?.invoice_number });
  await row.getByRole('button', { name: 'Restaurar en POS' }).click();
  await press(page, /^Cobrar pedido \$\s1\.000/);
  await press(page, /^Cobrar \$/);
  await press(page, 'Cobrar');
  await page.getByRole('article').waitFor();
  const [sold] = (await shop.owner.get('/api/pos-sales')).body.data;
  expect(sold).toMatchObject({ payment_status: 'PAID', total_amount: 1000, client_id: shop.client_id });

  // Another device says that it was sold again, and asks before it does so once more.
  const other = await visit('/pos-orders', { person: shop.owner });
  // The second page is a visit of its own, so the notice cannot come from what the first page
  // remembers.
  const again = other.getByRole('row', { name: settled?.invoice_number });
  await again.getByText(`Vendida de nuevo: ${sold.invoice_number}`).waitFor();
  await again.getByRole('button', { name: 'Restaurar en POS' }).click();
  await press(other, 'Vender otra vez');
  await press(other, /^Cobrar pedido \$\s1\.000/);
  await press(other, /^Cobrar \$/);
  await press(other, 'Cobrar');
  await other.getByRole('article').waitFor();
});

test('the history of a client shows each payment with its day', async () => {
  const shop = await anOpenShop();
  const [sale] = await lend(shop, 1);
  await settle(shop, sale?.sale_id, 400);
  // Moves the payments that the sale has so far to this day, so it has to run before the second
  // one of 600 is made.
  await SalePayment.update({ received_at: '2026-03-14 10:05:00' }, { sale_id: sale?.sale_id });
  await settle(shop, sale?.sale_id, 600);
  await shop.sell(shop.products[0] as number, 1, { client_id: shop.client_id });
  const page = await visit('/credit-accounts', { person: shop.owner });
  await page.getByText(/^Abonado \$\s400 el sábado 14\/03\/2026$/).waitFor();
  await page.getByText(/^Abonado \$\s600 el /).waitFor();
  // The sale that was paid at once does not read like a debt.
  await page.getByText(/^Pagado \$\s1\.000 el /).waitFor();
  await press(page, 'Ver');
  await page
    .getByRole('dialog')
    .getByText(/Efectivo: \$\s400 · 14\/03\/2026 10:05/)
    .waitFor();
});

test('a sale can be edited only by users who may sell at its terminal, and cancelled only by administrators', async () => {
  const shop = await anOpenShop();
  const { owner, terminal_id, location_id, cash } = shop;
  const registers = [{ name: 'Caja 2', payment_method_ids: [cash] }];
  const other = await owner.post('/api/pos-cash/terminals', {
    location_id,
    terminal_name: 'Caja 2',
    registers,
  });
  const place = { terminal_id: other.body.data.terminal_id };
  await owner.post('/api/pos-cash/sessions/open', place);
  const here = (await shop.sell(shop.products[0] as number, 1)).body.data.sale;
  const there = (await shop.sell(shop.products[0] as number, 1, place)).body.data.sale;
  const permissions = ['posOrders.read', 'posOrders.create', 'posOrders.update', 'posTerminals.read'];
  await owner.post('/api/roles', { name: 'ayudante', permissions });
  const helper = await aColleague(owner, 'ayudante');
  // The role allows editing in general, but the grant covers only the first terminal. The helper
  // may therefore edit the sale made here and not the one made there.
  const grants = [{ user_id: helper.user.user_id, actions: ['session.open'] }];
  await owner.put('/api/pos-cash/terminals/access-grants', { terminal_id, grants });

  const page = await visit('/pos-orders', { person: helper, viewport: { width: 1280, height: 800 } });
  const restore = (sale: typeof here) =>
    page.getByRole('row', { name: sale.invoice_number }).getByRole('button', { name: 'Restaurar en POS' });
  await restore(here).waitFor();
  // Waiting for a detached element succeeds at once if it never appeared, so the row above must
  // have shown its button first.
  await restore(there).waitFor({ state: 'detached' });
  expect(await page.getByRole('button', { name: 'Anular venta' }).count()).toBe(0);
});

test('a payment for ten sales pays the oldest first, even if a request and a response are lost', async () => {
  const shop = await anOpenShop({ products: [{ price: 1000, stock: 50 }] });
  const sales = await lend(shop, 10);
  const page = await visit('/credit-accounts', { person: shop.owner });
  await page.getByText('1 - 5 de 10').first().waitFor();
  expect(await findAccessibilityViolations(page)).toEqual([]);

  let sent = 0;
  // The first request is dropped before it reaches the server. From the second on, route.fetch
  // lets the server handle the payment, but the page loses the response, so it has to find out in
  // another way that the payment is stored.
  await page.route('**/settle', async route => {
    sent += 1;
    if (sent > 1) await route.fetch();
    return route.abort();
  });
  await page.getByRole('button', { name: 'Abonar' }).first().click();
  await page.getByLabel('Valor del abono').fill('9.500');
  await press(page, 'Confirmar abono');
  await page.getByText('No quedó guardado.').waitFor();
  await pauseBetweenPresses(page);
  await press(page, 'Confirmar abono');
  await page.getByText('Abono registrado').waitFor();
  await page.getByRole('dialog').waitFor({ state: 'hidden' });

  const open = (await shop.owner.get(`/api/credit-accounts/open/${shop.client_id}`)).body.data;
  // The debts are 10 x 1000, and 9.500 pays nine of them and half of the last. That is sales[9],
  // the newest, so the older ones were paid first.
  expect(open).toMatchObject([{ sale_id: sales[9]?.sale_id, paid: 500, balance: 500 }]);
  const { totals } = (await shop.owner.get(`/api/pos-cash/sessions/${shop.session_id}`)).body.data;
  expect(totals.net_sales_amount).toBe(9500);
});

test('a debt can be paid into another open register while that of the sale is closed, and not without an open one', async () => {
  const shop = await anOpenShop();
  const { owner, location_id, cash } = shop;
  const [sale] = await lend(shop, 1);
  await owner.post(`/api/pos-cash/sessions/${shop.session_id}/close`);

  const page = await visit('/credit-accounts', { person: owner });
  await page.getByRole('button', { name: 'Abonar' }).first().click();
  await page.getByText('No hay ninguna caja abierta').waitFor();
  expect(await page.getByRole('button', { name: 'Confirmar abono' }).isDisabled()).toBe(true);
  await page.getByRole('link', { name: 'Abrir caja' }).click();
  await page.getByRole('dialog', { name: 'Abrir caja' }).waitFor();

  const elsewhere = (await owner.post('/api/locations', { name: 'Norte' })).body.data.location_id;
  const cashier = await aColleague(owner, 'cashier', { location_id: elsewhere });
  const hers = await visit('/credit-accounts', { person: cashier });
  await hers.getByRole('button', { name: 'Abonar' }).first().click();
  // Not to the terminal of the sale, which she has no access to.
  expect(await hers.getByRole('link', { name: 'Abrir caja' }).getAttribute('href')).toBe('/pos-terminals');

  // Two tills are opened, so that there is a choice: the payment cannot be confirmed until one is
  // picked. The ids keep the order of the names, which makes sessions[1] that of Caja 3.
  const sessions: number[] = [];
  for (const terminal_name of ['Caja 2', 'Caja 3']) {
    const registers = [{ name: terminal_name, payment_method_ids: [cash] }];
    const terminal = await owner.post('/api/pos-cash/terminals', { location_id, terminal_name, registers });
    const { terminal_id } = terminal.body.data;
    const opening = await owner.post('/api/pos-cash/sessions/open', { terminal_id });
    sessions.push(opening.body.data.session.session_id);
  }
  await page.goto('/credit-accounts');
  await page.getByRole('button', { name: 'Abonar' }).first().click();
  await page.getByText('La caja de la venta está cerrada').waitFor();
  expect(await page.getByRole('button', { name: 'Confirmar abono' }).isDisabled()).toBe(true);
  await page.getByLabel('Terminal').selectOption('Caja 3');
  await press(page, 'Confirmar abono');
  await page.getByText('Abono registrado').waitFor();
  expect((await owner.get(`/api/pos-sales/${sale?.sale_id}`)).body.data.payment_status).toBe('PAID');
  const { totals } = (await owner.get(`/api/pos-cash/sessions/${sessions[1]}`)).body.data;
  expect(totals.net_sales_amount).toBe(1000);
});

test('a payment on account says when it goes into the register of another till, which can be changed', async () => {
  const shop = await anOpenShop({ products: [{ name: 'Pan', price: 1000, stock: 50 }] });
  await lend(shop, 1);
  const other = await openSecondTill(shop);
  // Selling at Caja 2 makes it the till where this user works, while the debt comes from Caja 1.
  // That difference is what the note in the dialog is about.
  const counter = aWaiter(await visit(`/pos-sale/${other}`, { person: shop.owner }));
  await counter.order('Pan');
  await counter.collect();
  // A colleague's till that is only looked at.
  const context = counter.page.context();
  // Pages of one context share cookies and storage, so this visit could be mistaken for work at
  // Caja 1. The note below shows that it is not.
  const visited = await context.newPage();
  await visited.goto(`/pos-sale/${shop.terminal_id}`);
  await visited.getByText(`Caja 1 · ${shop.owner.user.full_name}`).waitFor();
  // The menu is in another window than the sale screen.
  const page = await context.newPage();
  await page.goto('/credit-accounts');
  await page.getByRole('button', { name: 'Abonar' }).first().click();
  const note = page.getByText('El abono entra en Caja 1.');
  await note.waitFor();
  await page.getByLabel('Terminal').selectOption('Caja 2');
  await note.waitFor({ state: 'detached' });
  await press(page, 'Confirmar abono');
  await page.getByText('Abono registrado').waitFor();
  const sessionPath = `/api/pos-cash/sessions/${shop.session_id}`;
  expect((await shop.owner.get(sessionPath)).body.data.totals.net_sales_amount).toBe(0);

  // The first debt is paid, so a new one is made while the tills are still open. Once both are
  // closed, the dialog names the till of the sale as the one to open.
  await lend(shop, 1);
  await shop.owner.post(`${sessionPath}/close`);
  const { session_id } = (await shop.owner.get(`/api/pos-cash/sessions/open?terminal_id=${other}`)).body.data;
  await shop.owner.post(`/api/pos-cash/sessions/${session_id}/close`);
  await page.reload();
  await page.getByRole('button', { name: 'Abonar' }).first().click();
  await page.getByText('Se abre Caja 1.').waitFor();
});

test('the selected client stays selected when a payment reorders the list, until the debt is paid at another register', async () => {
  const shop = await anOpenShop({ products: [{ price: 1000, stock: 50 }] });
  const [sale] = await lend(shop, 1);
  const { client_id } = await Client.create({ company_id: shop.company_id, name: 'Ana' });
  // Ana owes 5000 and Doña Rosa 1000, and Ana is selected when the page opens. A payment of 4.500
  // leaves 500, which puts Ana below Doña Rosa without changing the selection.
  await shop.sell(shop.products[0] as number, 5, { payment_status: 'PENDING', client_id });
  const page = await visit('/credit-accounts', { person: shop.owner });
  const pay = page.getByRole('button', { name: 'Abonar' }).first();
  await page.getByRole('heading', { name: 'Ana' }).waitFor();
  await pay.click();
  await page.getByLabel('Valor del abono').fill('4.500');
  await press(page, 'Confirmar abono');
  await page.getByRole('row').nth(1).getByText('Doña Rosa').waitFor();
  await page.getByRole('heading', { name: 'Ana' }).waitFor();

  await page.getByRole('button', { name: /^Doña Rosa/ }).click();
  await pay.click();
  await page.getByText('1 cuenta de Doña Rosa').waitFor();
  // The dialog is already open for a debt of 1000 when it is paid from elsewhere. Confirming then
  // books nothing more: the amount field goes away and the button is disabled.
  await settle(shop, sale?.sale_id, 1000);
  await press(page, 'Confirmar abono');
  await page.getByText('la deuda se pagó').waitFor();
  expect(await page.getByRole('button', { name: 'Confirmar abono' }).isDisabled()).toBe(true);
  expect(await page.getByLabel('Valor del abono').count()).toBe(0);
});

test('the selected client stays selected while others buy on credit, and each sale is shown under its own client', async () => {
  const shop = await anOpenShop({ products: [{ price: 1000, stock: 50 }] });
  const [sale] = await lend(shop, 1);
  const { client_id } = await Client.create({ company_id: shop.company_id, name: 'Ana' });
  await shop.lend(shop.products[0] as number, 5, client_id);
  const page = await visit('/credit-accounts', { person: shop.owner });
  const shown = page.getByRole('heading', { name: 'Ana' });
  await shown.waitFor();
  // Doña Rosa now owes 7 x 1000 and Ana 5000, so after the return to the window she leads the
  // list. The heading shows that Ana stays selected all the same.
  await lend(shop, 6);
  await returnToWindow(page);
  await page.getByRole('row').nth(1).getByText('Doña Rosa').waitFor();
  expect(await shown.count()).toBe(1);

  await page.getByRole('button', { name: /^Doña Rosa/ }).click();
  await page.getByText(`${sale?.invoice_number}`).last().waitFor();
  const history = page.getByRole('table').last();
  // This request never gets a response.
  await page.route(`**/credit-accounts/history?*client_id=${client_id}*`, () => {});
  // With Ana's history unanswered, the sales of Doña Rosa could still be shown under Ana's name.
  // They must go when the selection changes, not when the next ones arrive.
  await page.getByRole('button', { name: /^Ana/ }).click();
  await shown.waitFor();
  await history.getByText(`${sale?.invoice_number}`).waitFor({ state: 'detached' });
});

test('after a search, a payment goes to the client found, not to the one selected before', async () => {
  const shop = await anOpenShop();
  await lend(shop, 1);
  const { client_id } = await Client.create({ company_id: shop.company_id, name: 'Ana' });
  await shop.sell(shop.products[0] as number, 2, { payment_status: 'PENDING', client_id });
  const page = await visit('/credit-accounts', { person: shop.owner });
  const search = page.getByLabel('Buscar cliente o factura');
  await page.getByRole('heading', { name: 'Ana' }).waitFor();
  await search.fill('Rosa');
  await page.getByRole('heading', { name: 'Doña Rosa' }).waitFor();
  await page.getByRole('heading', { name: 'Ana' }).waitFor({ state: 'detached' });
  // A client whom the search finds stays chosen, also when it is cleared.
  await page.getByRole('button', { name: /^Doña Rosa/ }).click();
  await search.fill('');
  await page.getByRole('button', { name: /^Ana/ }).waitFor();
  await page.getByRole('heading', { name: 'Doña Rosa' }).waitFor();
  // Here the chosen client is not among those found, so the selection moves on. The dialog proves
  // for whom the payment would be.
  await search.fill('Ana');
  await page.getByRole('heading', { name: 'Doña Rosa' }).waitFor({ state: 'detached' });
  await page.getByRole('button', { name: 'Abonar' }).first().click();
  await page.getByRole('dialog').getByText('1 cuenta de Ana').waitFor();
  await press(page, 'Cancelar');
  await search.fill('Eva');
  await page.getByText('No se encontraron clientes ni cuentas abiertas').waitFor();
  await page.getByText('Selecciona un cliente para ver sus cuentas.').waitFor();
});

test('clients of the same name can be distinguished, and the history shows the whole amount of a payment for several sales', async () => {
  const shop = await anOpenShop();
  const [product = 0] = shop.products;
  const { company_id } = shop;
  for (const phone of ['300 111', '300 222']) {
    // Two debts of 1000 for each Ana. Only the phone number tells the two clients apart, in the
    // list and in the dialog alike.
    const { client_id } = await Client.create({ company_id, name: 'Ana', phone });
    for (let sold = 0; sold < 2; sold += 1) await shop.lend(product, 1, client_id);
  }
  const page = await visit('/credit-accounts', { person: shop.owner });
  await page.getByRole('button', { name: /^Ana.*300 222/ }).click();
  await page.getByText('300 222').nth(1).waitFor();
  await page.getByRole('button', { name: 'Abonar' }).first().click();
  await page.getByText('2 cuentas de Ana - 300 222').waitFor();
  await page.getByLabel('Valor del abono').fill('1.500');
  await press(page, 'Confirmar abono');
  // The 1.500 are split into 1.000 for one sale and 500 for the other. Each line names its own
  // share and the payment that it came from.
  await page.getByText(/^Abonado \$\s1\.000 el .*, de un pago de \$\s1\.500 que/).waitFor();
  await page
    .getByText(/^Abonado \$\s500 el .*, de un pago de \$\s1\.500 que/)
    .first()
    .waitFor();
});

test('sales on credit without a client are paid one by one, not starting with the oldest', async () => {
  const shop = await anOpenShop();
  const [product = 0] = shop.products;
  // null sells without a client. Such debts may belong to different people, so a payment must not
  // be spread over them.
  const oldest = await shop.lend(product, 3, null);
  const latest = await shop.lend(product, 1, null);
  const page = await visit('/credit-accounts', { person: shop.owner });
  await page.getByRole('table').last().getByText(oldest.invoice_number).waitFor();
  const pay = page.getByRole('button', { name: 'Abonar' });
  // One for each sale: a payment for all of them would go to the oldest.
  await expect.poll(() => pay.count()).toBe(2);
  await pay.last().click();
  await page.getByRole('dialog').getByText(`Factura ${latest.invoice_number}`).waitFor();
  await press(page, 'Confirmar abono');
  await page.getByText('Abono registrado').waitFor();
  const open = (await shop.owner.get('/api/credit-accounts/open/0')).body.data;
  // The 0 in this path stands for sales without a client. The array has to match in length too, so
  // the later sale is paid off and the older one is untouched.
  expect(open).toMatchObject([{ sale_id: oldest.sale_id, paid: 0 }]);
});

test('a cancellation refunds only the payments that its dialog lists, with money of the till that received them', async () => {
  const shop = await anOpenShop();
  const [sale] = await lend(shop, 1);
  await settle(shop, sale?.sale_id, 400);
  await SalePayment.update({ received_at: '2026-03-14 10:05:00' }, { sale_id: sale?.sale_id });
  // The user works at another till.
  const counter = `/pos-sale/${await openSecondTill(shop)}`;
  const page = await visit(counter, { person: shop.owner, viewport: { width: 1280, height: 800 } });
  await page.getByText(`Caja 2 · ${shop.owner.user.full_name}`).waitFor();
  await page.goto('/pos-orders');
  await press(page, 'Anular venta');
  const question = page.getByRole('alertdialog');
  await question.getByText(/^Efectivo: \$\s400 · 14\/03\/2026 10:05 · Caja 1$/).waitFor();
  await question.getByText(/^Devuelve \$\s400 con dinero de Caja 1, no de la caja/).waitFor();
  await question.getByText('Los productos vuelven a Counter.').waitFor();
  // A second payment arrives while the question still lists only the first. The 1.000 to hand back
  // no longer match the 400 that the user was shown, so the next press is refused and the sale
  // stays COMPLETED until the new values are confirmed.
  await settle(shop, sale?.sale_id, 600);
  await press(page, 'Anular venta');
  await page.getByText('La venta cambió en otra caja. Revisa los valores.').waitFor();
  await question.getByText(/^Hay que devolver \$\s1\.000 al cliente\.$/).waitFor();
  expect((await shop.owner.get(`/api/pos-sales/${sale?.sale_id}`)).body.data.status).toBe('COMPLETED');
  await pauseBetweenPresses(page);
  await press(page, 'Anular venta');
  await page
    .getByRole('dialog', { name: 'Venta cancelada' })
    .getByText(/^Efectivo: \$\s400 · 14\/03\/2026 10:05 · Caja 1\sEfectivo: \$\s600 · /)
    .waitFor();
});
