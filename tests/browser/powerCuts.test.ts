import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { ProductChoice } from '../../client/catalog/catalogTypes.ts';
import { newLine } from '../../client/pos/bill/cart.ts';
import { createPosTab } from '../../client/pos/bill/posTab.ts';
import { anOpenShop } from '../support/shop.ts';
import { accountsKey, cutPower, readDiskCopy, readLocalStorage, visit } from '../support/visit.ts';
import { aWaiter } from '../support/waiter.ts';

const goods = (name: string) => ({ product_id: 1, name, item_type: 'product', selling_price: 3000 });

/** Stored open accounts of a terminal with these tables, in the format of all versions. */
function tables(...names: string[]) {
  const tabs = names.map(name => ({
    ...createPosTab(name),
    cartItems: [newLine(goods(`Plato de ${name}`) as ProductChoice)],
  }));
  return JSON.stringify({ tabs, activeTabId: tabs[0]?.id });
}

const shop = await anOpenShop({ products: [{ name: 'Agua', price: 3000, stock: 1000 }] });
const terminal = await shop.owner.post('/api/pos-cash/terminals', {
  location_id: shop.location_id,
  terminal_name: 'Terraza',
  registers: [{ name: 'Otro cajón', payment_method_ids: [shop.cash] }],
});
const [bar, terrace] = [shop.terminal_id, terminal.body.data.terminal_id as number];
await shop.owner.post('/api/pos-cash/sessions/open', { terminal_id: terrace });
const accountsOf = (terminal_id: number) => accountsKey(shop.owner, terminal_id);

/** Waits until the terminal shows exactly these tables. */
async function expectTables(page: Page, terminal_id: number, ...names: string[]) {
  await page.goto(`/pos-sale/${terminal_id}`);
  const { press, main } = aWaiter(page);
  await press(/^Mesas/);
  const shown = main.locator('.sale-tabs .name');
  await expect.poll(async () => (await shown.allInnerTexts()).sort()).toEqual(names);
}

/** Writes the durable copy in the format of the previous version: entries by key, with one common revision. */
const writeEarlierCopy = (page: Page, entries: Record<string, string | number>) =>
  page.evaluate(
    entries =>
      new Promise(resolve => {
        const opening = indexedDB.open('lasting');
        opening.onupgradeneeded = () => opening.result.createObjectStore('entries');
        opening.onsuccess = () => {
          const writing = opening.result.transaction('entries', 'readwrite');
          for (const [key, value] of Object.entries(entries)) writing.objectStore('entries').put(value, key);
          writing.oncomplete = resolve;
        };
      }),
    entries,
  );

/** Opens a device with data of an earlier version in localStorage and, optionally, in the durable copy. */
async function aDevice(left: Record<string, string>, copy?: Record<string, string | number>) {
  const page = await visit('/health', { person: shop.owner });
  await page.evaluate(kept => Object.assign(localStorage, kept), left);
  if (copy) await writeEarlierCopy(page, copy);
  return page;
}

test.each([
  { version: 'without a copy', number: undefined, copy: undefined },
  { version: 'whose copy had no tables', number: '3', copy: { lasting: 3, 'sent:x': '{}' } },
  {
    version: 'whose copy had some tables',
    number: '3',
    copy: { lasting: 3, [accountsOf(bar)]: tables() },
  },
])(
  'the first power cut after the update from a version $version loses no open table',
  async ({ number, copy }) => {
    const page = await aDevice(
      {
        ...(number && { lasting: number }),
        [accountsOf(bar)]: tables('Ana', 'Luis'),
        [accountsOf(terrace)]: tables('Rosa'),
      },
      copy,
    );
    const written = await readLocalStorage(page);
    await page.goto(`/pos-sale/${bar}`);
    await aWaiter(page).order('Agua');
    await page.getByText('$ 6.000').first().waitFor();
    await cutPower(page, written);
    await page.getByText('$ 6.000').first().waitFor();
    await expectTables(page, bar, 'Ana', 'Luis');
    await expectTables(page, terrace, 'Rosa');
  },
);

test('the copy of the previous version is restored when the update starts after a power cut', async () => {
  const page = await aDevice(
    { lasting: '3', [accountsOf(bar)]: tables('Paid'), [accountsOf(terrace)]: tables('Rosa') },
    { lasting: 5, [accountsOf(bar)]: tables('Ana') },
  );
  await expectTables(page, bar, 'Ana');
  await expectTables(page, terrace, 'Rosa');
});

test('changes made in a window from before the update survive a power cut', async () => {
  const page = await aDevice({ [accountsOf(bar)]: tables('Ana') });
  const earlier = await page.context().newPage();
  await earlier.goto('/health');
  await page.goto(`/pos-sale/${bar}`);
  await page.getByText('Plato de Ana').first().waitFor();
  const written = await readLocalStorage(page);
  // In the window from before the update, Ana's table is replaced by Luis's.
  await earlier.evaluate(([key, text]) => localStorage.setItem(key, text), [
    accountsOf(bar),
    tables('Luis'),
  ] as const);
  await expect.poll(() => readDiskCopy(page)).toMatch('Luis');
  await cutPower(page, written);
  await aWaiter(page).openTable('Luis');
  await expectTables(page, bar, 'Luis');
});

test('a user who has signed out stays signed out after a power cut', async () => {
  const page = await visit('/categories', { person: shop.owner });
  const signOut = page.getByRole('button', { name: 'Cerrar sesión' }).first();
  await signOut.waitFor();
  await expect.poll(() => readDiskCopy(page)).toMatch(shop.owner.token);
  const written = await readLocalStorage(page);
  await signOut.click();
  await page.waitForURL('**/login');
  await expect.poll(() => readDiskCopy(page)).not.toMatch(shop.owner.token);
  await cutPower(page, written);
  // If the server has several companies, the user chooses one first.
  const signInHeading = page.getByRole('heading', { name: /Bienvenido|Elige la empresa/ });
  await signInHeading.waitFor();
  await page.goto('/categories');
  await signInHeading.waitFor();
});

/** Blocks the durable copy for other windows, as a frozen page does, until the returned page is closed. */
async function blockDiskCopy(page: Page) {
  const holder = await page.context().newPage();
  await holder.goto('/health');
  await holder.evaluate(
    () =>
      new Promise<void>(resolve => {
        const opening = indexedDB.open('lasting');
        opening.onsuccess = () => {
          const entries = opening.result.transaction('entries', 'readwrite').objectStore('entries');
          const hold = () => {
            entries.count().onsuccess = hold;
            resolve();
          };
          hold();
        };
      }),
  );
  return holder;
}

test('a copy that is restored late overwrites no newer change, and still restores the rest', async () => {
  const page = await aDevice({ [accountsOf(bar)]: tables('Ana'), [accountsOf(terrace)]: tables('Rosa') });
  const till = aWaiter(page);
  await page.goto(`/pos-sale/${bar}`);
  await page.getByText('Plato de Ana').first().waitFor();
  const written = await readLocalStorage(page);
  await page.goto(`/pos-sale/${terrace}`);
  await till.order('Agua');
  await page.goto(`/pos-sale/${bar}`);
  await till.order('Agua');
  const holder = await blockDiskCopy(page);
  await cutPower(page, written);
  const beside = await page.context().newPage();
  await beside.goto(`/pos-sale/${terrace}`);
  await beside.getByText('Plato de Rosa').first().waitFor();
  // Selling works without the copy.
  await till.order('Agua', 'Agua');
  await page.getByText('$ 9.000').first().waitFor();
  await holder.close();
  await beside.getByText('$ 6.000').first().waitFor();
  await page.reload();
  await page.getByText('$ 9.000').first().waitFor();
});

test('tables restored from a late copy appear together with the one used in the meantime', async () => {
  const page = await aDevice({ [accountsOf(bar)]: tables('Ana') });
  const till = aWaiter(page);
  await page.goto(`/pos-sale/${bar}`);
  await page.getByText('Plato de Ana').first().waitFor();
  const written = await readLocalStorage(page);
  await till.press('Crear mesa');
  await till.order('Agua');
  await expect.poll(() => readDiskCopy(page)).toMatch('Agua');
  const holder = await blockDiskCopy(page);
  await cutPower(page, written);
  await till.openTable('Ana');
  await till.order('Agua');
  await page.getByText('$ 6.000').first().waitFor();
  await holder.close();
  await expect.poll(() => till.main.locator('.sale-tabs .name').allInnerTexts()).toEqual(['Ana', 'Mesa 1']);
  await page.reload();
  await page.getByText('$ 6.000').first().waitFor();
});

test.each([
  {
    browser: 'has no IndexedDB',
    spoil: () => Object.defineProperty(window, 'indexedDB', { value: undefined }),
  },
  {
    browser: 'has no BroadcastChannel',
    spoil: () => Object.defineProperty(window, 'BroadcastChannel', { value: undefined }),
  },
  {
    browser: 'never opens IndexedDB',
    spoil: () => Object.assign(IDBFactory.prototype, { open: () => ({}) }),
  },
  {
    browser: 'closes IndexedDB at random',
    spoil: () => {
      const { transaction } = IDBDatabase.prototype;
      let calls = 0;
      IDBDatabase.prototype.transaction = function (...options) {
        calls += 1;
        if (calls % 2 === 0) this.close();
        return transaction.apply(this, options);
      };
    },
  },
])('a shop can sell with a browser that $browser', async ({ spoil }) => {
  const page = await visit('/health', { person: shop.owner, shell: spoil });
  // Simulates plain HTTP without Web Locks, where the client uses such a database as a cross-tab lock.
  await page.context().addInitScript(() => Reflect.deleteProperty(Navigator.prototype, 'locks'));
  await page.goto(`/pos-sale/${bar}`);
  const till = aWaiter(page);
  for (let guest = 0; guest < 2; guest += 1) {
    await till.order('Agua');
    expect(await till.collect()).toBe(3000);
  }
});
