import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { aColleague, type Person } from '../support/server.ts';
import { anOpenShop, type OpenShop } from '../support/shop.ts';
import { visit } from '../support/visit.ts';
import { aWaiter, sumAfter, type Waiter } from '../support/waiter.ts';

const SCREEN = { width: 1280, height: 800 };
const PHONE = { width: 390, height: 844 };
const TABLET = { width: 820, height: 1180 };

const aBar = () =>
  anOpenShop({
    products: [
      { name: 'Agua', price: 3000, stock: 100 },
      { name: 'Pan', price: 2000, stock: 100 },
      { name: 'Cerveza', price: 20_000, stock: 100 },
    ],
  });

let windows: Page[] = [];

/** A moment at the counter. When something goes wrong, every window says what can be read on it. */
const moment = (name: string, live: () => Promise<void>) =>
  test(name, async () => {
    windows = [];
    try {
      await live();
    } catch (error) {
      for (const page of windows) (error as Error).message += `\n\n${await readScreen(page)}`;
      throw error;
    }
  });

async function readScreen(page: Page): Promise<string> {
  const parts = await page.locator('main, [role=alert], [role=status], [role=dialog]').allInnerTexts();
  return [page.url(), ...parts.map(text => text.replaceAll(/\s+/g, ' '))].join('\n  ');
}

async function stand(place: string, person: Person, viewport = SCREEN): Promise<Waiter> {
  const page = await visit(place, { person, viewport });
  windows.push(page);
  return aWaiter(page);
}

const atCounter = ({ terminal_id }: OpenShop, person: Person, viewport = SCREEN) =>
  stand(`/pos-sale/${terminal_id}`, person, viewport);

/** Another window of the same device. */
const besideOf = async ({ page }: Waiter, place = page.url()) => {
  const beside = await page.context().newPage();
  await beside.goto(place);
  windows.push(beside);
  return aWaiter(beside);
};

async function reopen(saleId: number, person: Person): Promise<Waiter> {
  const waiter = await stand(`/pos-orders/edit/${saleId}`, person);
  await waiter.main.getByText('Venta restaurada desde').waitFor();
  return waiter;
}

const lend = async (shop: OpenShop, product: number, client?: number): Promise<number> =>
  (await shop.lend(shop.products[product] ?? 0, 1, client)).sale_id;

/** Another till takes money on account. */
const settle = ({ owner, cash, terminal_id }: OpenShop, saleId: number, amount: number) =>
  owner.post(`/api/pos-cash/sales/${saleId}/settle`, {
    terminal_id,
    payments: [{ payment_method_id: cash, amount, notes: 'Abono cuenta Doña Rosa' }],
  });

/** What the shop has stored of the sales that stand: the goods, and the money that came in for them. */
async function readBooks({ owner }: OpenShop) {
  const { data } = (await owner.get('/api/pos-sales?limit=100')).body;
  const goods: Record<string, number> = {};
  let money = 0;
  for (const { status, saleItems, payments } of data) {
    if (status === 'CANCELLED') continue;
    for (const { product, quantity } of saleItems)
      goods[product.name] = (goods[product.name] ?? 0) + quantity;
    for (const { amount } of payments) money += amount;
  }
  return { goods, money };
}

async function cancelNewest({ page, press }: Waiter) {
  const newest = page.getByRole('row').nth(1);
  await newest.getByRole('button', { name: 'Anular venta' }).click();
  await press('Anular venta');
  await page.getByRole('dialog').getByRole('button', { name: 'Cerrar' }).click();
  await newest.getByText('Cancelado').last().waitFor();
  return newest;
}

moment('a night with twelve tables leaves in the books what was drunk and what was collected', async () => {
  const shop = await aBar();
  const { owner, terminal_id, session_id } = shop;
  const [carla, tomas] = [await aColleague(owner, 'cashier'), await aColleague(owner, 'cashier')];
  const letTomas = (...actions: string[]) =>
    owner.put('/api/pos-cash/terminals/access-grants', {
      terminal_id,
      grants: [
        { user_id: carla.user.user_id, actions: ['session.open'] },
        { user_id: tomas.user.user_id, actions: ['sale.credit.create', ...actions] },
      ],
    });
  await letTomas('cart.quantity.decrease');
  const [bar, phone, tablet] = await Promise.all([
    atCounter(shop, owner),
    atCounter(shop, carla, PHONE),
    atCounter(shop, tomas, TABLET),
  ]);
  /** The cash that was taken since the register was opened, counted by hand. */
  let drawer = 0;

  // Twelve tables order, six of them at the bar in two windows.
  const serve = async (waiter: Waiter, tables: number, isFirst = true) => {
    for (let table = 0; table < tables; table += 1) {
      if (table > 0 || !isFirst) await waiter.press('Crear mesa');
      await waiter.order('Agua', 'Cerveza');
    }
  };
  await Promise.all([serve(bar, 3), serve(phone, 3), serve(tablet, 3)]);
  const desk = await besideOf(bar);
  await serve(desk, 3, false);

  // The phone is out of reach while a guest pays with a large note.
  await phone.page.context().setOffline(true);
  await phone.order('Pan');
  const taken = phone.collect(50_000);
  await phone.main.getByText('La respuesta se perdió').waitFor();
  await phone.page.context().setOffline(false);
  expect(await taken).toBe(0);
  await phone.press(/^Enviar de nuevo/);
  drawer += 50_000 - (await phone.readChange());

  // Two friends share their beer, and each pays a half.
  await bar.turnTo('Mesa 1');
  await bar.share(2);
  for (const friend of [0, 1]) {
    await bar.button('Cobrar').nth(friend).click();
    await bar.press('Agregar cobro');
    await bar.page.getByText('Pagada').nth(friend).waitFor();
    drawer += 10_000;
  }
  await bar.press('Cerrar');
  drawer += await bar.collect();

  // A beer comes back after it was paid.
  await desk.turnTo('Mesa 4');
  await desk.order('Cerveza');
  const paid = await desk.collect();
  await desk.page.goto('/pos-orders');
  const sale = await cancelNewest(desk);
  await sale.getByRole('button', { name: 'Restaurar en POS' }).click();
  await desk.press('Disminuir cantidad');
  expect(await desk.collect()).toBe(paid - 20_000);
  drawer += paid - 20_000;

  // Doña Rosa drinks on credit, and brings a part of the money.
  await tablet.charge.click();
  await tablet.press(/^Fiar \$/);
  await tablet.page.getByLabel('Cliente para fiado').selectOption({ label: 'Doña Rosa' });
  await tablet.press(/^Fiar \$/);
  await tablet.readChange();
  await desk.page.goto('/credit-accounts');
  await desk.button('Abonar').first().click();
  await desk.page.getByLabel('Valor del abono').fill('10.000');
  await desk.press('Confirmar abono');
  await desk.page.getByText('Abono registrado').waitFor();
  drawer += 10_000;

  // Tomás loses the right to lower quantities, and sells on.
  await letTomas();
  await tablet.look();
  await expect.poll(() => tablet.button('Disminuir cantidad').first().isDisabled()).toBe(true);
  drawer += await tablet.collect();

  // At midnight the register is counted, while guests still sit at seven tables.
  await bar.press('Cerrar caja');
  await bar.page.getByLabel('Cajón · Efectivo · Valor que tiene').fill(`${drawer}`);
  const dialog = bar.page.getByRole('dialog');
  expect(await dialog.getByRole('row', { name: 'Totales' }).innerText()).not.toMatch(/falta|sobra/);
  await dialog.getByRole('button', { name: 'Cerrar caja' }).click();
  await bar.page.getByText('La caja está cerrada').waitFor();
  expect(await phone.collect()).toBe(0);
  await phone.press('Abrir caja');
  await phone.page.getByRole('dialog').getByRole('button', { name: 'Abrir caja' }).click();
  await phone.page.getByText('La caja está cerrada').waitFor({ state: 'detached' });

  // Everybody pays and goes home.
  await Promise.all([bar.look(), tablet.look()]);
  const late = (await phone.collectAll()) + (await tablet.collectAll()) + (await bar.collectAll());

  const { data: opened } = (await owner.get(`/api/pos-cash/sessions/open?terminal_id=${terminal_id}`)).body;
  const readSales = async (session: number) =>
    (await owner.get(`/api/pos-cash/sessions/${session}`)).body.data.totals.net_sales_amount;
  expect(await readSales(session_id)).toBe(drawer);
  expect(await readSales(opened.session_id)).toBe(late);
  expect(await readBooks(shop)).toEqual({ goods: { Cerveza: 12, Agua: 12, Pan: 1 }, money: drawer + late });
  const { data: debts } = (await owner.get('/api/credit-accounts/totals')).body;
  expect(debts).toMatchObject({ balance: 13_000, clients: 1 });
});

moment('a cancelled sale opens whole, whatever was added to it before', async () => {
  const shop = await aBar();
  const bar = await atCounter(shop, shop.owner);
  await bar.order('Agua', 'Agua');
  await bar.collect();
  await bar.page.goto('/pos-orders');
  await bar.press('Restaurar en POS');
  await bar.main.getByText('Venta restaurada desde').waitFor();
  await bar.order('Pan');
  await bar.page.goto('/pos-orders');
  const sale = await cancelNewest(bar);
  await sale.getByRole('button', { name: 'Restaurar en POS' }).click();
  await bar.main.getByText('Agua', { exact: true }).waitFor();
  expect(await bar.collectAll()).toBe(8000);
  expect(await readBooks(shop)).toEqual({ goods: { Agua: 2, Pan: 1 }, money: 8000 });
});

moment('a debt that grows is paid to its end, though another till takes a part of it', async () => {
  const shop = await aBar();
  const sale = await lend(shop, 2);
  const bar = await reopen(sale, shop.owner);
  await bar.order('Pan');
  await settle(shop, sale, 5000);
  expect(await bar.collectAll()).toBe(17_000);
  expect(await readBooks(shop)).toEqual({ goods: { Cerveza: 1, Pan: 1 }, money: 22_000 });
  expect((await shop.owner.get('/api/credit-accounts/totals')).body.data.balance).toBe(0);
});

moment('what a colleague has charged for a sale is not given back by whoever has it open, too', async () => {
  const shop = await aBar();
  const { sale_id } = (await shop.sell(shop.products[0] ?? 0, 2)).body.data.sale;
  const bar = await reopen(sale_id, shop.owner);
  const tablet = await reopen(sale_id, shop.owner);
  await bar.order('Cerveza');
  await tablet.order('Pan');
  expect(await bar.collect()).toBe(20_000);
  // It may be refused once, by which the tablet learns of the beer.
  const first = await tablet.collect();
  expect(await tablet.charge.innerText()).not.toMatch('Devolver');
  expect(first + (await tablet.collectAll())).toBe(2000);
  expect(await readBooks(shop)).toEqual({ goods: { Agua: 2, Cerveza: 1, Pan: 1 }, money: 28_000 });
});

moment(
  'a sale that is opened again comes to the front where it was asked for, and nowhere else',
  async () => {
    const shop = await aBar();
    for (let sold = 0; sold < 5; sold += 1) await shop.sell(shop.products[0] ?? 0, 1);
    const bar = await atCounter(shop, shop.owner);
    await bar.order('Agua');
    const desk = await besideOf(bar, '/pos-orders');
    const fronts: string[] = [];
    for (let wish = 0; wish < 13; wish += 1) {
      const row = desk.page.getByRole('row', { name: 'POS-' }).nth(wish % 5);
      const [invoice = ''] = /POS-\S+/.exec(await row.innerText()) ?? [];
      await row.getByRole('button', { name: 'Restaurar en POS' }).click();
      const isThere = desk.main.getByRole('heading', { name: invoice }).waitFor();
      await isThere.catch(() => fronts.push(`${invoice} is not in front`));
      if (!(await bar.main.getByRole('heading', { name: 'Mesa 1' }).isVisible()))
        fronts.push('Mesa 1 has gone');
      await desk.press('Volver atrás');
    }
    expect(fronts).toEqual([]);
  },
);

moment('when one of three shares comes back, all that the others pay has a name', async () => {
  const shop = await aBar();
  const bar = await atCounter(shop, shop.owner);
  await bar.order('Cerveza', 'Cerveza', 'Cerveza');
  await bar.share(3);
  await bar.button('Cobrar').first().click();
  await bar.press('Agregar cobro');
  await bar.page.getByText('Pagada').waitFor();
  await bar.press('Cerrar');
  await bar.press('Disminuir cantidad');
  await bar.charge.click();
  await bar.press(/^Cobrar \$/);
  await bar.press('Cobrar');
  const reminder = bar.page.getByRole('dialog', { name: 'Faltan personas por cobrar' });
  const others = sumAfter('pendientes?', await reminder.innerText());
  await bar.press('Marcar todo como pagado y completar');
  const collected = 20_000 + others - (await bar.readChange());
  expect(await readBooks(shop)).toEqual({ goods: { Cerveza: 2 }, money: collected });
});

moment(
  'whoever pays a share with a large note reads the change, and the others owe only the rest',
  async () => {
    const shop = await aBar();
    const bar = await atCounter(shop, shop.owner);
    await bar.order('Cerveza', 'Cerveza', 'Cerveza');
    await bar.share(3);
    await bar.button('Cobrar').first().click();
    await bar.page.getByLabel('Valor del pago').fill('50.000');
    const change = bar.page.getByText(/\$\s30\.000/).first();
    const isForeseen = await change.isVisible();
    await bar.press('Agregar cobro');
    if (!isForeseen) await change.waitFor();
    await bar.press('Cerrar');
    expect(sumAfter('Cobrar pedido', await bar.charge.innerText())).toBe(40_000);
  },
);

moment('whoever pays for all persons with a large note gets the change', async () => {
  const shop = await aBar();
  const bar = await atCounter(shop, shop.owner);
  await bar.order('Cerveza');
  await bar.share(2);
  await bar.press('Cerrar');
  await bar.charge.click();
  await bar.press(/^Cobrar \$/);
  await bar.page.getByLabel('Recibido para cambio').fill('50.000');
  await bar.press('Cobrar');
  await bar.press('Marcar todo como pagado y completar');
  expect(await bar.readChange()).toBe(30_000);
});

moment('the change of one table does not stand above the next one', async () => {
  const shop = await aBar();
  const bar = await atCounter(shop, shop.owner);
  await bar.order('Cerveza');
  await bar.press('Crear mesa');
  await bar.order('Agua');
  await bar.turnTo('Mesa 1');
  expect(await bar.collect(50_000)).toBe(20_000);
  await bar.turnTo('Mesa 2');
  expect(await bar.main.innerText()).not.toMatch('Cambio');
});

moment('the cancelled debt of a client who was deleted is sold again', async () => {
  const shop = await aBar();
  const sale = await lend(shop, 2);
  await shop.owner.post(`/api/pos-sales/${sale}/cancel`);
  await shop.owner.delete(`/api/clients/${shop.client_id}`);
  const bar = await stand('/pos-orders', shop.owner);
  await bar.press('Restaurar en POS');
  await bar.main.getByText('Cerveza', { exact: true }).waitFor();
  expect(await bar.collect()).toBe(20_000);
  expect(await readBooks(shop)).toEqual({ goods: { Cerveza: 1 }, money: 20_000 });
});

moment('whoever takes money on account learns that another till has taken a part of the debt', async () => {
  const shop = await aBar();
  const sale = await lend(shop, 2);
  const bar = await stand('/credit-accounts', shop.owner);
  await bar.button('Abonar').first().click();
  await bar.page.getByLabel('Valor del abono').fill('20.000');
  await settle(shop, sale, 5000);
  await bar.press('Confirmar abono');
  await bar.page
    .getByRole('dialog')
    .getByText(/ya se abonaron/i)
    .waitFor();
  await bar.press('Confirmar abono');
  await bar.page.getByText('Abono registrado').waitFor();
  expect((await readBooks(shop)).money).toBe(20_000);
});

moment('a search for one client leaves no debt of another one beside her', async () => {
  const shop = await aBar();
  const ana = (await shop.owner.post('/api/clients', { name: 'Ana' })).body.data;
  await lend(shop, 0);
  await lend(shop, 2, ana.client_id);
  const bar = await stand('/credit-accounts', shop.owner);
  await bar.page.getByRole('heading', { name: 'Ana' }).waitFor();
  await bar.page.getByLabel('Buscar cliente o factura').fill('Rosa');
  await bar.page.getByRole('heading', { name: 'Ana' }).waitFor({ state: 'detached' });
});

moment('while nobody does anything, no window writes to the device', async () => {
  const shop = await aBar();
  const { sale_id } = (await shop.sell(shop.products[0] ?? 0, 2)).body.data.sale;
  const bar = await reopen(sale_id, shop.owner);
  await bar.page.context().addInitScript(() => {
    const notes: string[] = [];
    const { setItem } = Storage.prototype;
    Storage.prototype.setItem = function (key, value) {
      notes.push(`writes ${key}`);
      setItem.call(this, key, value);
    };
    window.addEventListener('storage', ({ key }) => notes.push(`hears of ${key}`));
    Object.assign(window, { notes });
  });
  await bar.page.reload();
  const desk = await besideOf(bar);
  // A colleague changes the sale, and only one of the two windows asks for it again.
  const tablet = await reopen(sale_id, shop.owner);
  await tablet.order('Pan');
  await tablet.collect();
  await bar.page.reload();
  await bar.charge.waitFor();
  const countNotes = () => Promise.all([bar, desk].map(({ page }) => page.evaluate<number>('notes.length')));
  const newNotes = async () => {
    const before = await countNotes();
    await bar.page.waitForTimeout(3000);
    return (await countNotes()).map((count, window) => count - (before[window] ?? 0));
  };
  // A slow machine takes longer until both are done.
  await expect.poll(newNotes).toEqual([0, 0]);
});

/** Over plain http a browser offers no locks. */
for (const protocol of ['https', 'http']) {
  moment(`two windows of a device that sell at the same time over ${protocol} lose nothing`, async () => {
    const shop = await aBar();
    const bar = await atCounter(shop, shop.owner);
    if (protocol === 'http') {
      await bar.page.context().addInitScript(() => Reflect.deleteProperty(Navigator.prototype, 'locks'));
      await bar.page.reload();
    }
    const desk = await besideOf(bar);
    await desk.press('Crear mesa');
    const serve = async ({ page }: Waiter, product: string) => {
      const tile = page.getByRole('region', { name: 'Productos' }).getByRole('button', { name: product });
      for (let pressed = 0; pressed < 30; pressed += 1) await tile.click();
    };
    await Promise.all([serve(bar, 'Agua'), serve(desk, 'Pan')]);
    await expect.poll(() => bar.charge.innerText()).toMatch('90.000');
    await expect.poll(() => desk.charge.innerText()).toMatch('60.000');
  });
}

/** What is on the house leaves the shelf, too. */
for (const price of [2000, 0]) {
  moment(
    `what another window puts into a table for ${price} while it is charged is charged, too`,
    async () => {
      const shop = await anOpenShop({
        products: [
          { name: 'Agua', price: 3000 },
          { name: 'Pan', price },
        ],
      });
      const bar = await atCounter(shop, shop.owner);
      await bar.order('Agua');
      const desk = await besideOf(bar);
      await desk.charge.waitFor();
      // The device is slow to write down what the desk puts in, and the bar does not know of it yet.
      await desk.page.evaluate(terminal => {
        const isBusy = new Promise(done => Object.assign(window, { done }));
        navigator.locks.request(`accounts:own:${terminal}`, () => isBusy);
      }, shop.terminal_id);
      await desk.order('Pan');
      const first = bar.collect();
      await bar.button(/^Guardando/).waitFor();
      await desk.page.evaluate('done()');
      expect(await first).toBe(0);
      expect(await bar.collect()).toBe(3000 + price);
      expect(await readBooks(shop)).toEqual({ goods: { Agua: 1, Pan: 1 }, money: 3000 + price });
    },
  );
}

moment('nobody shares a product that another window has taken out', async () => {
  const shop = await aBar();
  const bar = await atCounter(shop, shop.owner);
  await bar.order('Cerveza');
  const desk = await besideOf(bar);
  await bar.press('Dividir producto');
  await desk.press('Eliminar artículo');
  await bar.page.getByRole('dialog').waitFor({ state: 'detached' });
});

moment('whoever serves a table is told when another window has charged it', async () => {
  const shop = await aBar();
  const bar = await atCounter(shop, shop.owner);
  await bar.order('Agua');
  await bar.press('Crear mesa');
  await bar.order('Cerveza');
  const desk = await besideOf(bar);
  await desk.turnTo('Mesa 2');
  await desk.collect();
  await bar.page
    .getByText(/Mesa 2/)
    .first()
    .waitFor();
});
