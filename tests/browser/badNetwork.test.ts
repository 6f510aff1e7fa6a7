/*
 * A whole working day runs on connections that lose requests and responses, to show that repeated
 * attempts neither lose nor double a change. Two tills sell, a third page collects credit payments
 * and a fourth one cancels sales, adds stock and changes prices, all at the same time. Each worker
 * repeats a step until it is stored, and the totals are then compared with fixed sums of goods and
 * money.
 */
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { searchAndChoose } from '../support/browser.ts';
import { anOpenShop } from '../support/shop.ts';
import { cutPower, readLocalStorage, visit } from '../support/visit.ts';
import { aWaiter, type Waiter } from '../support/waiter.ts';

const ANSWER_DELAY_MS = 500;

/** Delays all responses. Of ten requests that change data, one is lost, and the response to another one. */
function degradeNetwork(page: Page) {
  let sent = 0;
  return page.route('**/api/**', async route => {
    // Requests that only read pass untouched and do not count towards the ten.
    if (route.request().method() === 'GET') return route.continue();
    sent += 1;
    // This request is lost before the server sees it, so nothing is stored and the page has to
    // send it again.
    if (sent % 10 === 3) return route.abort();
    // The server has handled the request by now. If the response is dropped below, the change is
    // stored but the page does not know it, and its next attempt must not store it twice.
    const response = await route.fetch();
    await new Promise(resolve => setTimeout(resolve, ANSWER_DELAY_MS));
    return sent % 10 === 7 ? route.abort() : route.fulfill({ response });
  });
}

/** Presses a button until the change is stored and the button disappears. */
async function pressUntilStored(confirm: Locator) {
  while (await confirm.isVisible()) {
    await confirm.click();
    // The button may disappear between the two checks: the short timeout keeps the second one from waiting for it.
    const isFree = () => confirm.isEnabled({ timeout: 500 }).catch(() => false);
    // Either the button is gone, which means stored, or it can be pressed again, which means that
    // the attempt failed and the loop has to repeat it.
    await expect.poll(async () => !(await confirm.isVisible()) || (await isFree())).toBe(true);
  }
}

test('after a day on a bad network, the stored sales match the goods and money that changed hands', async () => {
  const shop = await anOpenShop({
    products: [
      { name: 'Agua', price: 3000, stock: 100 },
      { name: 'Pan', price: 2000, stock: 100 },
      { name: 'Queso', price: 9000, stock: 100 },
    ],
  });
  const { owner, products, terminal_id, location_id } = shop;
  const [water = 0, bread = 0, cheese = 0] = products;
  // Three loans of 5 loaves at 2.000 make a debt of 30.000. The six payments of 3.000 reduce it by
  // 18.000, which leaves the 12.000 checked at the end.
  for (let lent = 0; lent < 3; lent += 1) await shop.lend(bread, 5);
  const cheeses: string[] = [];
  while (cheeses.length < 3) cheeses.push((await shop.sell(cheese, 1)).body.data.sale.invoice_number);

  const serve = async (till: Waiter, guests: number) => {
    let drawer = 0;
    for (let guest = 0; guest < guests; guest += 1) {
      await till.order('Agua', 'Pan');
      // Sales that were not stored are sent again.
      for (let taken = 0; taken === 0; drawer += taken) taken = await till.collect(50_000);
    }
    return drawer;
  };
  const sellAllDay = async (till: Waiter) => {
    await degradeNetwork(till.page);
    // Read before the first sale, so cutPower receives a state of the storage that knows nothing
    // of the three sales made since.
    const written = await readLocalStorage(till.page);
    const before = await serve(till, 3);
    await cutPower(till.page, written);
    return before + (await serve(till, 3));
  };
  const collectAllDay = async (page: Page) => {
    await degradeNetwork(page);
    for (let payment = 0; payment < 6; payment += 1) {
      await page.getByRole('button', { name: 'Abonar', exact: true }).first().click();
      await page.getByLabel('Valor del abono').fill('3.000');
      await pressUntilStored(page.getByRole('dialog').locator('button[type=submit]'));
    }
    return 18_000;
  };
  /** Three times: cancels a sale of cheese, adds 5 to its stock and changes its price. */
  const keepOrder = async (page: Page) => {
    await degradeNetwork(page);
    // A locator is looked up anew at each use, so this one serves the dialogs of both the stock
    // and the product page.
    const store = page.getByRole('dialog').locator('button[type=submit]');
    for (const [round, invoice] of cheeses.entries()) {
      await page.goto('/pos-orders');
      await page.getByLabel('Buscar').fill(invoice);
      const sale = page.getByRole('row', { name: invoice });
      await sale.getByRole('button', { name: 'Anular venta' }).click();
      await pressUntilStored(page.getByRole('alertdialog').getByRole('button', { name: 'Anular venta' }));
      // The refund stays at 9.000 in each round, although the price has gone up after the first:
      // what counts is the price that was paid.
      await page
        .getByRole('dialog')
        .getByText(/Hay que devolver \$\s9\.000/)
        .waitFor();

      await page.goto('/stock-movements');
      await page.getByRole('button', { name: 'Añadir Movimiento' }).first().click();
      await page.getByLabel('Tipo *').selectOption('ORDER_PURCHASE');
      await searchAndChoose(page, 'Producto *', 'Queso');
      await page.getByLabel('Ubicación *').selectOption(`${location_id}`);
      await page.getByLabel('Cantidad *').fill('5');
      await pressUntilStored(store);

      await page.goto('/products');
      await page.getByRole('row', { name: /Queso/ }).getByRole('button', { name: 'Editar' }).click();
      // The rounds set 9.100, 9.200 and 9.300. The last one is the price expected at the end.
      await page.getByLabel('Precio de venta').fill(`9.${round + 1}00`);
      await pressUntilStored(store);
    }
  };

  const phone = { width: 390, height: 844 };
  // Both tills work on the same terminal, one of them in a window the size of a phone.
  const [bar, desk] = await Promise.all(
    [{}, { viewport: phone }].map(async size =>
      aWaiter(await visit(`/pos-sale/${terminal_id}`, { person: owner, ...size })),
    ),
  );
  const [credits, office] = await Promise.all(
    ['/credit-accounts', '/pos-orders'].map(place => visit(place, { person: owner })),
  );
  const taken = await Promise.all([
    sellAllDay(bar as Waiter),
    sellAllDay(desk as Waiter),
    collectAllDay(credits as Page),
    keepOrder(office as Page),
  ]);
  // Each till serves 6 guests, who pay 3.000 + 2.000 each, so 30.000. Keeping order takes no
  // money, hence undefined.
  expect(taken).toEqual([30_000, 30_000, 18_000, undefined]);

  const { page, press } = bar as Waiter;
  await press('Cerrar caja');
  // The drawer should hold 30.000 + 30.000 + 18.000. The cancelled sales of cheese leave nothing
  // in it.
  await page.getByLabel('Cajón · Efectivo · Valor que tiene').fill('78.000');
  const closing = page.getByRole('dialog');
  const totals = closing.getByRole('row', { name: 'Totales' });
  await expect.poll(() => totals.innerText()).not.toMatch(/falta|sobra/);
  await pressUntilStored(closing.getByRole('button', { name: 'Cerrar caja' }));
  await page.getByText('La caja está cerrada').waitFor();

  const closed = (await owner.get(`/api/pos-cash/sessions/${shop.session_id}`)).body.data;
  expect(closed).toMatchObject({
    session: { status: 'CLOSED' },
    totals: { net_sales_amount: 78_000, real_amount: 78_000 },
  });
  expect((await owner.get('/api/credit-accounts/totals')).body.data.balance).toBe(12_000);
  expect((await owner.get(`/api/products/${cheese}`)).body.data.selling_price).toBe(9300);
  // Water: 100 − 12 sold = 88. Bread: 100 − 12 sold − 15 lent = 73. Cheese: 100 − 3 sold + 3
  // returned + 3 × 5 added = 115. A change stored twice or lost would shift one of these.
  expect(await Promise.all([water, bread, cheese].map(shop.stockOf))).toEqual([88, 100 - 12 - 15, 115]);
});
