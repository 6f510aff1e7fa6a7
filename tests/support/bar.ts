import type { Page } from 'playwright-core';
import { test } from 'vitest';
import type { Person } from './server.ts';
import { anOpenShop, type OpenShop } from './shop.ts';
import { visit } from './visit.ts';
import { aWaiter, type Waiter } from './waiter.ts';

const SCREEN = { width: 1280, height: 800 };

export const aBar = () =>
  anOpenShop({
    products: [
      { name: 'Agua', price: 3000, stock: 100 },
      { name: 'Pan', price: 2000, stock: 100 },
      { name: 'Cerveza', price: 20_000, stock: 100 },
    ],
  });

let windows: Page[] = [];

/** A moment at the counter. When something goes wrong, every window says what can be read on it. */
export const moment = (name: string, live: () => Promise<void>) =>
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

export async function stand(place: string, person: Person, viewport = SCREEN): Promise<Waiter> {
  const page = await visit(place, { person, viewport });
  windows.push(page);
  return aWaiter(page);
}

export const atCounter = ({ terminal_id }: OpenShop, person: Person, viewport = SCREEN) =>
  stand(`/pos-sale/${terminal_id}`, person, viewport);

/** Another window of the same device. */
export const besideOf = async ({ page }: Waiter, place = page.url()) => {
  const beside = await page.context().newPage();
  await beside.goto(place);
  windows.push(beside);
  return aWaiter(beside);
};

export async function reopen(saleId: number, person: Person): Promise<Waiter> {
  const waiter = await stand(`/pos-orders/edit/${saleId}`, person);
  await waiter.main.getByText('Venta restaurada desde').waitFor();
  return waiter;
}

/** What the shop has stored of the sales that stand: the goods, and the money that came in for them. */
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
