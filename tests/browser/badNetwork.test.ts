import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { anOpenShop } from '../support/shop.ts';
import { visit } from '../support/visit.ts';
import { aWaiter, type Waiter } from '../support/waiter.ts';

/** How late each answer is, in milliseconds. */
const LATE = 1500;

/** Of ten changes that a page sends, one gets lost on the way there, and the answer of another one on the way back. */
function worsen(page: Page) {
  let sent = 0;
  return page.route('**/api/**', async route => {
    if (route.request().method() === 'GET') return route.continue();
    sent += 1;
    if (sent % 10 === 3) return route.abort();
    const response = await route.fetch();
    await new Promise(resolve => setTimeout(resolve, LATE));
    return sent % 10 === 7 ? route.abort() : route.fulfill({ response });
  });
}

test('after a day on a bad network the books say what was handed over', async () => {
  const shop = await anOpenShop({
    products: [
      { name: 'Agua', price: 3000, stock: 100 },
      { name: 'Pan', price: 2000, stock: 100 },
    ],
  });
  const { owner, products, terminal_id } = shop;
  const [water = 0, bread = 0] = products;
  for (let lent = 0; lent < 3; lent += 1) await shop.lend(bread, 5);

  const sellAllDay = async (till: Waiter) => {
    await worsen(till.page);
    let drawer = 0;
    for (let guest = 0; guest < 8; guest += 1) {
      await till.order('Agua', 'Pan');
      // What was not stored is sent again: the money lies there already.
      for (let taken = 0; taken === 0; drawer += taken) taken = await till.collect(50_000);
    }
    return drawer;
  };
  const collectAllDay = async (page: Page) => {
    await worsen(page);
    const confirm = page.getByRole('dialog').locator('button[type=submit]');
    let drawer = 0;
    for (let payment = 0; payment < 8; payment += 1) {
      await page.getByRole('button', { name: 'Abonar', exact: true }).first().click();
      await page.getByLabel('Valor del abono').fill('3.000');
      while (await confirm.isVisible()) {
        await confirm.click();
        // It is gone, or it says that nothing is stored. Between the two questions it may go, and nobody waits for it.
        const isFree = () => confirm.isEnabled({ timeout: 500 }).catch(() => false);
        await expect.poll(async () => !(await confirm.isVisible()) || (await isFree())).toBe(true);
      }
      drawer += 3000;
    }
    return drawer;
  };

  const [bar, desk] = await Promise.all(
    [1, 2].map(async () => aWaiter(await visit(`/pos-sale/${terminal_id}`, { person: owner }))),
  );
  const credits = await visit('/credit-accounts', { person: owner });
  const taken = await Promise.all([
    sellAllDay(bar as Waiter),
    sellAllDay(desk as Waiter),
    collectAllDay(credits),
  ]);
  expect(taken).toEqual([40_000, 40_000, 24_000]);

  const { totals } = (await owner.get(`/api/pos-cash/sessions/${shop.session_id}`)).body.data;
  expect(totals.net_sales_amount).toBe(104_000);
  expect((await owner.get('/api/credit-accounts/totals')).body.data.balance).toBe(6000);
  expect([await shop.stockOf(water), await shop.stockOf(bread)]).toEqual([100 - 16, 100 - 16 - 15]);
});
