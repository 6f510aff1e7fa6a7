import type { Page } from 'playwright-core';
import { test } from 'vitest';
import type { Person } from './server.ts';
import { anOpenShop, type OpenShop } from './shop.ts';
import { visit } from './visit.ts';
import { aWaiter, type Waiter } from './waiter.ts';

const SCREEN = { width: 1280, height: 800 };

/** An open shop that sells water (3000), bread (2000) and beer (20,000). */
export const aBar = () =>
  anOpenShop({
    products: [
      { name: 'Agua', price: 3000, stock: 100 },
      { name: 'Pan', price: 2000, stock: 100 },
      { name: 'Cerveza', price: 20_000, stock: 100 },
    ],
  });

/** Windows opened by the current test, for the report of a failure. */
let windows: Page[] = [];

/** A test with several windows of the counter. If it fails, the error includes the text on each window. */
export const barTest = (name: string, runTest: () => Promise<void>) =>
  test(name, async () => {
    windows = [];
    try {
      await runTest();
    } catch (error) {
      for (const page of windows) (error as Error).message += `\n\n${await readScreen(page)}`;
      throw error;
    }
  });

async function readScreen(page: Page): Promise<string> {
  const parts = await page.locator('main, [role=alert], [role=status], [role=dialog]').allInnerTexts();
  return [page.url(), ...parts.map(text => text.replaceAll(/\s+/g, ' '))].join('\n  ');
}

/** Opens a screen as this user, on a new device. */
export async function openScreen(place: string, person: Person, viewport = SCREEN): Promise<Waiter> {
  const page = await visit(place, { person, viewport });
  windows.push(page);
  return aWaiter(page);
}

/** Opens the counter of the shop's terminal as this user, on a new device. */
export const openCounter = ({ terminal_id }: OpenShop, person: Person, viewport = SCREEN) =>
  openScreen(`/pos-sale/${terminal_id}`, person, viewport);

/** Opens another window on the same device: it shares the session and storage. */
export const openSecondWindow = async ({ page }: Waiter, place = page.url()) => {
  const beside = await page.context().newPage();
  await beside.goto(place);
  windows.push(beside);
  return aWaiter(beside);
};

/** Creates another terminal of the shop and opens its register. Returns its id. */
export async function openSecondTill({ owner, location_id, cash }: OpenShop): Promise<number> {
  const registers = [{ name: 'Otro cajón', payment_method_ids: [cash] }];
  const terminal = { location_id, terminal_name: 'Caja 2', registers };
  const { terminal_id } = (await owner.post('/api/pos-cash/terminals', terminal)).body.data;
  await owner.post('/api/pos-cash/sessions/open', { terminal_id });
  return terminal_id;
}

/** Opens a stored sale at the counter that sold it, to change it. */
export async function reopenSale(saleId: number, person: Person): Promise<Waiter> {
  const { terminal_id } = (await person.get(`/api/pos-sales/${saleId}`)).body.data;
  const waiter = await openScreen(`/pos-sale/${terminal_id}`, person);
  await waiter.charge.waitFor();
  await waiter.page.goto(`/pos-orders/edit/${saleId}`);
  await waiter.main.getByText('Venta restaurada desde').waitFor();
  return waiter;
}

/** Totals of the stored sales that are not cancelled: quantities by product name, and the sum of the payments. */
export async function readBooks({ owner }: OpenShop) {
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
