/*
 * Drives several tills through the browser as different people, adds up the money that their
 * screens report, and compares the sum with the records on the server. In the long test `drawer`
 * holds what the first register session must contain and `late` what the second must contain, so a
 * payment has to be added to the one in whose session it is taken. The steps depend on their
 * order, because tables, permissions and sales from one step are used by later ones. The two
 * shorter tests cover restoring a cancelled sale and two windows that hold the same sale.
 */
import { expect } from 'vitest';
import { aBar, barTest, openCounter, openSecondWindow, readBooks, reopenSale } from '../support/bar.ts';
import { aColleague } from '../support/server.ts';
import type { Waiter } from '../support/waiter.ts';

const PHONE = { width: 390, height: 844 };
const TABLET = { width: 820, height: 1180 };

/**
 * Returns a locator, not a fixed row: `nth(1)` is looked up again at each use, so the caller has
 * to press its button before a newer sale moves into that place. The wait for "Cancelado" ensures
 * that the cancellation is shown before the sale is restored.
 */
async function cancelNewest({ page }: Waiter) {
  const newest = page.getByRole('row').nth(1);
  await newest.getByRole('button', { name: 'Anular venta' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Anular venta' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Cerrar' }).click();
  await newest.getByText('Cancelado').last().waitFor();
  return newest;
}

barTest('after a night with twelve tables, the stored sales match the drinks and the money', async () => {
  const shop = await aBar();
  const { owner, terminal_id, session_id } = shop;
  const [carla, tomas] = [await aColleague(owner, 'cashier'), await aColleague(owner, 'cashier')];
  // Sends the grants of both cashiers each time, so a call without arguments leaves Tomás with
  // credit sales alone and does not touch what Carla may do.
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
    openCounter(shop, owner),
    openCounter(shop, carla, PHONE),
    openCounter(shop, tomas, TABLET),
  ]);
  /** Expected cash since the register was opened. */
  let drawer = 0;

  // Twelve tables order, six of them in two windows of the bar's device.
  const serve = async (waiter: Waiter, tables: number) => {
    for (let table = 0; table < tables; table += 1) {
      // A window starts with one table, so three tables need two presses.
      if (table > 0) await waiter.press('Crear mesa');
      await waiter.order('Agua', 'Cerveza');
    }
  };
  await Promise.all([serve(bar, 3), serve(phone, 3), serve(tablet, 3)]);
  const desk = await openSecondWindow(bar);
  await desk.main.getByRole('heading', { name: 'Mesa 4' }).waitFor();
  await serve(desk, 3);

  // The phone is offline while a guest pays with a large note.
  await phone.page.context().setOffline(true);
  await phone.order('Pan');
  // Awaited later, so that the notice can be checked and the connection restored in the meantime.
  const taken = phone.collect(50_000);
  await phone.main.getByText('La respuesta se perdió').waitFor();
  await phone.page.context().setOffline(false);
  expect(await taken).toBe(0);
  await phone.press(/^Enviar de nuevo/);
  // Agua and Cerveza cost 23 000 and Pan 2000, so 25 000 of the note stay in the drawer.
  drawer += 50_000 - (await phone.readChange());

  // Two friends share their beer, and each pays a half.
  await bar.openTable('Mesa 1');
  await bar.share(2);
  for (const friend of [0, 1]) {
    await bar.button('Cobrar').nth(friend).click();
    await bar.press('Agregar cobro');
    // For the second friend `nth(1)` needs two paid shares, so the first share cannot satisfy the
    // wait.
    await bar.page.getByText('Pagada').nth(friend).waitFor();
    drawer += 10_000;
  }
  await bar.press('Cerrar');
  // The halves covered the beer, 2 × 10 000, which leaves 3000 for the Agua.
  drawer += await bar.collect();

  // A beer comes back after it was paid.
  await desk.openTable('Mesa 4');
  await desk.order('Cerveza');
  // One Agua and two beers make 43 000. This amount does not go into `drawer`, because the sale is
  // cancelled and replaced by the restored one of 23 000.
  const paid = await desk.collect();
  await desk.page.goto('/pos-orders');
  const sale = await cancelNewest(desk);
  await sale.getByRole('button', { name: 'Restaurar en POS' }).click();
  // Another table is shown until the restored sale has opened.
  await desk.button(/^Cobrar pedido \$\s43\.000/).waitFor();
  await desk.press('Disminuir cantidad');
  expect(await desk.collect()).toBe(paid - 20_000);
  drawer += paid - 20_000;

  // Doña Rosa buys on credit, and pays a part.
  await tablet.charge.click();
  await tablet.press(/^Fiar \$/);
  await tablet.page.getByLabel('Cliente para fiado').selectOption({ label: 'Doña Rosa' });
  await tablet.press(/^Fiar \$/);
  // The result is ignored: a sale on credit brings no cash, and the part payment of 10 000 is
  // counted below.
  await tablet.readChange();
  await desk.page.goto('/credit-accounts');
  await desk.button('Abonar').first().click();
  await desk.page.getByLabel('Valor del abono').fill('10.000');
  await desk.press('Confirmar abono');
  await desk.page.getByText('Abono registrado').waitFor();
  drawer += 10_000;

  // Tomás loses the permission to reduce quantities, and continues to sell.
  await tablet.openTable('Mesa 2');
  await letTomas();
  await tablet.returnToWindow();
  // Polled, because the button changes some time after the window has returned, not at once.
  await expect.poll(() => tablet.button('Disminuir cantidad').first().isDisabled()).toBe(true);
  drawer += await tablet.collect();

  // At midnight the register is closed, while seven tables are still open.
  await bar.press('Cerrar caja');
  // The sum is 104 000 here: 25 000 from the phone, 23 000 each from Mesa 1, Mesa 4 and the
  // tablet, and 10 000 paid on credit.
  await bar.page.getByLabel('Cajón · Efectivo · Valor que tiene').fill(`${drawer}`);
  const dialog = bar.page.getByRole('dialog');
  const totals = dialog.getByRole('row', { name: 'Totales' });
  await expect.poll(() => totals.innerText()).not.toMatch(/falta|sobra/);
  await dialog.getByRole('button', { name: 'Cerrar caja' }).click();
  await bar.page.getByText('La caja está cerrada').waitFor();
  await phone.openTable('Mesa 2');
  expect(await phone.collect()).toBe(0);
  await phone.press('Abrir caja');
  await phone.page.getByRole('dialog').getByRole('button', { name: 'Abrir caja' }).click();
  await phone.page.getByText('La caja está cerrada').waitFor({ state: 'detached' });

  // All open tables pay.
  await Promise.all([bar.returnToWindow(), tablet.returnToWindow()]);
  // Seven tables of 23 000 make 161 000: two on the phone, one on the tablet and four on the bar's
  // device, where `bar` also collects those of `desk`.
  const late = (await phone.collectAll()) + (await tablet.collectAll()) + (await bar.collectAll());

  const { data: opened } = (await owner.get(`/api/pos-cash/sessions/open?terminal_id=${terminal_id}`)).body;
  const readSales = async (session: number) =>
    (await owner.get(`/api/pos-cash/sessions/${session}`)).body.data.totals.net_sales_amount;
  expect(await readSales(session_id)).toBe(drawer);
  expect(await readSales(opened.session_id)).toBe(late);
  // Thirteen beers were ordered and one came back. The money is 104 000 + 161 000 = 265 000, which
  // is 13 000 less than the price of the goods, the part that Doña Rosa still owes.
  expect(await readBooks(shop)).toEqual({ goods: { Cerveza: 12, Agua: 12, Pan: 1 }, money: drawer + late });
  const { data: debts } = (await owner.get('/api/credit-accounts/totals')).body;
  expect(debts).toMatchObject({ balance: 13_000, clients: 1 });
});

barTest('a cancelled sale is restored completely, whatever was added to it before', async () => {
  const shop = await aBar();
  const bar = await openCounter(shop, shop.owner);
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
  // The waters have to be paid again after the cancellation, and the Pan was never paid: 2 × 3000
  // + 2000.
  expect(await bar.collectAll()).toBe(8000);
  expect(await readBooks(shop)).toEqual({ goods: { Agua: 2, Pan: 1 }, money: 8000 });
});

barTest('goods charged by a colleague are not refunded by a cashier who has the same sale open', async () => {
  const shop = await aBar();
  const { sale_id } = (await shop.sell(shop.products[0] ?? 0, 2)).body.data.sale;
  const bar = await reopenSale(sale_id, shop.owner);
  const tablet = await reopenSale(sale_id, shop.owner);
  await bar.order('Cerveza');
  await tablet.order('Pan');
  expect(await bar.collect()).toBe(20_000);
  // The first attempt may be refused, because the tablet does not know about the beer yet.
  const first = await tablet.collect();
  expect(await tablet.charge.innerText()).not.toMatch('Devolver');
  // Either attempt may take the 2000 for the Pan, so the sum is checked. Together with 6000 from
  // the first sale and 20 000 for the beer, the books hold 28 000.
  expect(first + (await tablet.collectAll())).toBe(2000);
  expect(await readBooks(shop)).toEqual({ goods: { Agua: 2, Cerveza: 1, Pan: 1 }, money: 28_000 });
});
