/*
 * Drives several browser windows of one device against a test shop and checks that they share the
 * open tables without losing or mixing them. The first window comes from `openCounter` or
 * `reopenSale`, and `openSecondWindow` derives further ones from an existing window. What one
 * window does reaches the other through the device's storage, so a step in one is often followed
 * by a wait in the other. The amounts from `collect` show which products an order held when it was
 * charged. The order of steps matters, because the table that a new window shows depends on what
 * the others show at that moment.
 */
import { expect } from 'vitest';
import { aBar, barTest, openCounter, openSecondWindow, readBooks, reopenSale } from '../support/bar.ts';
import { anOpenShop } from '../support/shop.ts';
import { accountsKey, readDiskCopy } from '../support/visit.ts';
import type { Waiter } from '../support/waiter.ts';

barTest(
  'a sale opened for editing is shown in the window that opened it, and not in another one',
  async () => {
    const shop = await aBar();
    // Gives the list its five rows. The loop below picks row `wish % 5`, so its 13 rounds go
    // through rows 0 to 4 twice and then through rows 0 to 2 again, which also covers sales that
    // were opened before.
    for (let sold = 0; sold < 5; sold += 1) await shop.sell(shop.products[0] ?? 0, 1);
    const bar = await openCounter(shop, shop.owner);
    await bar.order('Agua');
    const desk = await openSecondWindow(bar, '/pos-orders');
    const fronts: string[] = [];
    for (let wish = 0; wish < 13; wish += 1) {
      const row = desk.page.getByRole('row', { name: 'POS-' }).nth(wish % 5);
      const [invoice = ''] = /POS-\S+/.exec(await row.innerText()) ?? [];
      await row.getByRole('button', { name: 'Restaurar en POS' }).click();
      const isThere = desk.main.getByRole('heading', { name: invoice }).waitFor();
      // A miss is noted instead of thrown, so that the loop goes on and the final comparison with
      // an empty list names the invoice.
      await isThere.catch(() => fronts.push(`${invoice} is not in front`));
      // `isVisible` answers at once, without waiting, so it shows the first window as it is when
      // the wait for the second one has ended.
      if (!(await bar.main.getByRole('heading', { name: 'Mesa 1' }).isVisible()))
        fronts.push('Mesa 1 has gone');
      await desk.press('Volver atrás');
    }
    expect(fronts).toEqual([]);
  },
);

barTest('idle windows write nothing to the device', async () => {
  const shop = await aBar();
  const { sale_id } = (await shop.sell(shop.products[0] ?? 0, 2)).body.data.sale;
  const bar = await reopenSale(sale_id, shop.owner);
  // An init script runs before the page's own code, but not until the next load, hence the reload
  // below. It belongs to the context, so a window opened later counts its notes, too.
  await bar.page.context().addInitScript(() => {
    const notes: string[] = [];
    const { setItem } = Storage.prototype;
    // This must not be an arrow function: `this` has to be the storage that the page called, and
    // it is handed on to the built-in method, so that the windows still save as usual.
    Storage.prototype.setItem = function (key, value) {
      notes.push(`writes ${key}`);
      setItem.call(this, key, value);
    };
    // The browser sends this event to the other windows of the same origin, not to the one that
    // wrote. A write that changes a value is therefore noted in both windows.
    window.addEventListener('storage', ({ key }) => notes.push(`hears of ${key}`));
    Object.assign(window, { notes });
  });
  await bar.page.reload();
  const desk = await openSecondWindow(bar);
  // Another device changes the sale, and only one of the two windows loads it again.
  const tablet = await reopenSale(sale_id, shop.owner);
  await tablet.order('Pan');
  await tablet.collect();
  await bar.page.reload();
  await bar.charge.waitFor();
  // The string is evaluated inside the page, where `notes` is a property of the window. The counts
  // come back in the order bar, desk.
  const countNotes = () => Promise.all([bar, desk].map(({ page }) => page.evaluate<number>('notes.length')));
  const newNotes = async () => {
    const before = await countNotes();
    await bar.page.waitForTimeout(3000);
    // Here `window` is an index. With counts of [4, 7] before and [4, 9] three seconds later, the
    // result is [0, 2], and the poll goes on until it is [0, 0].
    return (await countNotes()).map((count, window) => count - (before[window] ?? 0));
  };
  // Polls, because on a slow machine the windows take longer to finish.
  await expect.poll(newNotes).toEqual([0, 0]);
});

/** Browsers have no Web Locks over plain HTTP. */
for (const protocol of ['https', 'http']) {
  barTest(`two windows of a device that sell simultaneously over ${protocol} lose nothing`, async () => {
    const shop = await aBar();
    const bar = await openCounter(shop, shop.owner);
    if (protocol === 'http') {
      // `navigator` inherits `locks` from its prototype, so it has to be deleted there. The page
      // has already started with it and must be loaded again.
      await bar.page.context().addInitScript(() => Reflect.deleteProperty(Navigator.prototype, 'locks'));
      await bar.page.reload();
    }
    // Each window sells at its own table.
    await bar.charge.waitFor();
    const desk = await openSecondWindow(bar);
    await desk.press('Crear mesa');
    const serve = async ({ page }: Waiter, product: string) => {
      const tile = page.getByRole('region', { name: 'Productos' }).getByRole('button', { name: product });
      // Thirty times Agua at 3000 makes 90.000, and thirty times Pan at 2000 makes 60.000, so a
      // single lost press shows in the totals below.
      for (let pressed = 0; pressed < 30; pressed += 1) await tile.click();
    };
    // Both windows press at the same time, so that their saves overlap. One after the other,
    // neither could overwrite what the other has just stored.
    await Promise.all([serve(bar, 'Agua'), serve(desk, 'Pan')]);
    await expect.poll(() => bar.charge.innerText()).toMatch('90.000');
    await expect.poll(() => desk.charge.innerText()).toMatch('60.000');
    // The durable copy, which is used after a power cut, is complete, too.
    const key = accountsKey(shop.owner, shop.terminal_id);
    // Reads both copies again at each poll, because the disk copy may lag behind `localStorage`
    // for a moment.
    const isCopied = async () => {
      const accounts = await bar.page.evaluate(key => `${localStorage.getItem(key)}`, key);
      return (await readDiskCopy(bar.page)).includes(accounts);
    };
    await expect.poll(isCopied).toBe(true);
  });
}

/** Free products have to be stored, too, because they change the stock. */
for (const price of [2000, 0]) {
  barTest(
    `products for ${price} that another window adds to a table during its charge are charged, too`,
    async () => {
      const shop = await anOpenShop({
        products: [
          { name: 'Agua', price: 3000 },
          { name: 'Pan', price },
        ],
      });
      const bar = await openCounter(shop, shop.owner);
      await bar.order('Agua');
      const desk = await openSecondWindow(bar);
      await desk.openTable('Mesa 1');
      // Holds the lock of the accounts: the second window cannot save its product, so the first one does not show it.
      await desk.page.evaluate(
        key => {
          const isBusy = new Promise(done => Object.assign(window, { done }));
          // The braces matter: if the arrow function returned the promise of the request,
          // `evaluate` would wait for the lock to be released, which happens only when `done()` is
          // called further below.
          navigator.locks.request(key, () => isBusy);
        },
        accountsKey(shop.owner, shop.terminal_id),
      );
      await desk.order('Pan');
      // Not awaited yet, because the charge has to be under way while the lock is still held. Once
      // `done()` frees the lock, the late product is saved, and this first attempt has to collect
      // 0.
      const first = bar.collect();
      await bar.button(/^Guardando/).waitFor();
      await desk.page.evaluate('done()');
      expect(await first).toBe(0);
      expect(await bar.collect()).toBe(3000 + price);
      // For the free product, the money is 3000 with or without it, so only the count of goods
      // proves that Pan was sold.
      expect(await readBooks(shop)).toEqual({ goods: { Agua: 1, Pan: 1 }, money: 3000 + price });
    },
  );
}

barTest(
  'each window keeps its own table, also after a reload, and each customer gets a new one',
  async () => {
    const shop = await aBar();
    const left = await openCounter(shop, shop.owner);
    const right = await openSecondWindow(left);
    // A window that is opened later continues the last order.
    await right.charge.waitFor();
    await left.order('Agua');
    await right.order('Pan');
    for (const { page, charge } of [left, right]) {
      await page.reload();
      await charge.waitFor();
    }
    // The array is filled from left to right, so the second charge starts after the first has
    // finished.
    const paid = [await left.collect(), await right.collect()];
    await left.order('Cerveza');
    // Two Aguas must give 6000. If the paid Pan were still on the table, it would be 8000.
    await right.order('Agua', 'Agua');
    expect([...paid, await left.collect(), await right.collect()]).toEqual([3000, 2000, 20_000, 6000]);
  },
);

barTest('a new window continues the last order, unless another one shows it', async () => {
  const shop = await aBar();
  const left = await openCounter(shop, shop.owner);
  await left.order('Agua');
  const right = await openSecondWindow(left);
  await right.main.getByRole('heading', { name: 'Mesa 2' }).waitFor();
  await right.order('Pan');
  // The last order is free once its window shows another screen.
  await right.press('Volver atrás');
  // The window is derived from the left one, but it has to show Mesa 2, which the right window has
  // just left, and not Mesa 1, which is still in front on the left.
  const next = await openSecondWindow(left);
  await next.main.getByRole('heading', { name: 'Mesa 2' }).waitFor();
  expect(await next.collect()).toBe(2000);
  expect(await left.collect()).toBe(3000);
});

barTest('an order that a closed window had open is shown in the next window', async () => {
  const shop = await aBar();
  const left = await openCounter(shop, shop.owner);
  await left.order('Agua');
  const right = await openSecondWindow(left);
  await right.main.getByRole('heading', { name: 'Mesa 2' }).waitFor();
  await left.page.close();
  // Derived from the right window, because the left page is closed. Mesa 2 is still shown there,
  // so Mesa 1 is the order that nobody shows.
  const next = await openSecondWindow(right);
  await next.main.getByRole('heading', { name: 'Mesa 1' }).waitFor();
  expect(await next.collect()).toBe(3000);
});

barTest('two windows of one terminal share its tables, and a charged table disappears in both', async () => {
  const shop = await aBar();
  const left = await openCounter(shop, shop.owner);
  const right = await openSecondWindow(left);
  await left.order('Agua');
  await right.main.getByRole('heading', { name: 'Mesa 2' }).waitFor();
  await right.openTable('Mesa 1');
  await right.main.getByText('Agua', { exact: true }).waitFor();
  await right.press('Crear mesa');
  await right.order('Pan');
  // Waits until the left window has heard of the second table, so that the charge below happens
  // with both tables known there.
  await left
    .button(/^Mesas/)
    .getByText('2')
    .waitFor();
  await left.collect();
  await right.button('Mesa 1').waitFor({ state: 'detached' });
  await right.button('Mesa 2').waitFor();
});

barTest('the form for sharing a product closes when another window removes the product', async () => {
  const shop = await aBar();
  const bar = await openCounter(shop, shop.owner);
  await bar.order('Cerveza');
  const desk = await openSecondWindow(bar);
  await desk.openTable('Mesa 1');
  await bar.press('Dividir producto');
  // The product is removed while its form is open in the first window, which has to close the form
  // without a press there.
  await desk.press('Eliminar artículo: Cerveza');
  await bar.page.getByRole('dialog').waitFor({ state: 'detached' });
});

barTest('a cashier who has a table open is told when another window has charged it', async () => {
  const shop = await aBar();
  const bar = await openCounter(shop, shop.owner);
  await bar.order('Agua');
  await bar.press('Crear mesa');
  await bar.order('Cerveza');
  const desk = await openSecondWindow(bar);
  // Mesa 2 with the Cerveza is in front in the first window, so the second one must ask before it
  // takes the table over.
  await desk.main.getByText('La cuenta Mesa 2 está abierta en otra ventana').waitFor();
  await desk.press('Abrir aquí');
  expect(await desk.collect()).toBe(20_000);
  await bar.page
    .getByText(/Mesa 2/)
    .first()
    .waitFor();
});
