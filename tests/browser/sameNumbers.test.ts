/*
 * Runs a browser against a server whose address stays the same while its database is replaced, so
 * that the same ids come to stand for other records. `anAddress` starts, stops and copies the
 * databases, and `anOwnerAt` fills the one that is open through the API. The browser page lives
 * through the changes and keeps its stored accounts, and the tests check that these are charged
 * only to the shop, sale, product or client they were made for. A database has to be open before
 * `anOwnerAt` is called and closed before it is copied.
 */
import { copyFileSync, existsSync } from 'node:fs';
import { expect, onTestFinished, test } from 'vitest';
import type { ProductChoice } from '../../client/catalog/catalogTypes.ts';
import { newLine } from '../../client/pos/bill/cart.ts';
import { createPosTab } from '../../client/pos/bill/posTab.ts';
import { freePort } from '../support/freePort.ts';
import type { Person } from '../support/server.ts';
import { type ServerProcess, startServer } from '../support/serverProcess.ts';
import { fillSignIn, visit } from '../support/visit.ts';
import { aWaiter } from '../support/waiter.ts';

/** A server address whose database can be replaced, as when another shop gets the same address. */
async function anAddress() {
  // The port is chosen once and used for each start, because the browser keeps its storage per
  // origin, and the port is part of that. Another port would show the page an empty storage.
  const PORT = `${await freePort()}`;
  let server: ServerProcess | undefined;
  // May be called repeatedly: without a server it does nothing. It waits for the process to end,
  // so that the port and the files are free afterwards.
  const stop = async () => {
    await server?.kill();
    server = undefined;
  };
  onTestFinished(stop);
  // The port in the name keeps the databases of different addresses apart. With port 4100, the
  // records "shop" end in `.4100.shop`, and their log in `.4100.shop-wal`.
  const files = `${process.env.DB_STORAGE}.${PORT}`;
  return {
    baseURL: `http://127.0.0.1:${PORT}`,
    /** Copies a database while the server is stopped. The latest changes are in the write-ahead log. */
    copy(from: string, to: string) {
      for (const part of ['', '-wal'])
        if (existsSync(`${files}.${from}${part}`))
          copyFileSync(`${files}.${from}${part}`, `${files}.${to}${part}`);
    },
    stop,
    // Stops the running server first, so tests can switch directly. A name that was used before
    // continues with its records.
    async open(records: string) {
      await stop();
      server = await startServer({ DB_DIALECT: 'sqlite', DB_STORAGE: `${files}.${records}`, PORT });
    },
  };
}

type Goods = Record<string, number>;

/** Registers a shop with products at this address. In each new database, the records get the same keys. */
async function anOwnerAt(baseURL: string, goods: Goods, username = 'rosa') {
  // `send` reads this variable at each call, so the requests after the login carry the token
  // without being passed one.
  let token = '';
  // Returns the `data` of the answer and throws for a refused request, so a failed preparation
  // stops the test with the path and the server's message. Without a body, `JSON.stringify` gives
  // `undefined`, and none is sent.
  const send = async (method: string, path: string, body?: object) => {
    const response = await fetch(`${baseURL}/api${path}`, {
      method,
      headers: { 'content-type': 'application/json', authorization: `Bearer ${token}` },
      body: JSON.stringify(body),
    });
    const answer = await response.json();
    if (!response.ok) throw new Error(`${path}: ${answer.message}`);
    return answer.data;
  };
  const account = { email: `${username}@tienda.example`, password: 'secreto-1' };
  await send('POST', '/auth/register', { ...account, username, full_name: 'Rosa Díaz' });
  const { user, ...session } = await send('POST', '/auth/login', account);
  token = session.token;
  const { location_id } = await send('POST', '/locations', { name: 'Tienda' });
  const cash = await send('POST', '/payment-methods', { name: 'Efectivo', type: 'CASH' });
  // The products are sent one after the other, because their order decides their ids: in a new
  // database, `{ Agua, Pan }` gives Agua 1 and Pan 2, and the tests below rely on product 1.
  for (const [name, selling_price] of Object.entries(goods))
    await send('POST', '/products', { name, selling_price, item_type: 'service' });
  const register = { name: 'Cajón', payment_method_ids: [cash.payment_method_id] };
  const terminal = { location_id, terminal_name: 'Caja 1', registers: [register] };
  const { terminal_id } = await send('POST', '/pos-cash/terminals', terminal);
  await send('POST', '/pos-cash/sessions/open', { terminal_id });
  const person = { user, token, ...account } as Person;
  // Asks with the token of this owner. The lists expected below have the later sale first.
  const readTotals = async (): Promise<number[]> =>
    (await send('GET', '/pos-sales')).map((sale: { total_amount: number }) => sale.total_amount);
  return { person, send, readTotals, counter: `/pos-sale/${terminal_id}` };
}

test('two shops at the same address do not share open accounts or unconfirmed sales on the device', async () => {
  const { baseURL, open, stop } = await anAddress();
  await open('practice');
  const { person, counter, readTotals } = await anOwnerAt(baseURL, { Agua: 2500 });
  const page = await visit(counter, { baseURL, person });
  const till = aWaiter(page);
  await till.order('Agua');
  await till.press('Crear mesa');
  // The first table now holds 2500 and the second 5000. The second one is charged without a server
  // below, so one account stays open and one sale stays unconfirmed.
  await till.order('Agua', 'Agua');
  // Only checks that the button is enabled: without a server, the registers could not be loaded any more.
  await till.charge.click({ trial: true });
  await stop();
  await till.charge.click();
  await till.press(/^Cobrar \$/);
  await till.press('Cobrar');
  await till.main.getByText('La respuesta se perdió').waitFor();

  await open('shop');
  // The second shop registers the same username, email and password and gets the same ids, so
  // nothing but the database itself tells the two shops apart.
  await anOwnerAt(baseURL, { Whisky: 80_000 });
  const signIn = async () => {
    await fillSignIn(page, person);
    await page.getByRole('button', { name: 'Cerrar sesión' }).first().waitFor();
    await page.goto(counter);
  };
  await signIn();
  await till.order('Whisky');
  expect(await till.collect()).toBe(80_000);
  expect(await till.main.innerText()).not.toMatch(/Agua|guardad|perdió/);

  await open('practice');
  await signIn();
  // The server was down during the charge, so the sale of 5000 cannot be in its records. Both
  // accounts are still there to be collected, and the totals show that each was charged once.
  await till.main.getByText('No quedó guardado').waitFor();
  await till.collectAll();
  expect(await readTotals()).toEqual([2500, 5000]);
});

test('after an update, open tables belong to their company only, even with an expired session, a lost response and a renamed product', async () => {
  const { baseURL, open } = await anAddress();
  await open('shop');
  const { person, send, counter, readTotals } = await anOwnerAt(baseURL, { Agua: 2500 });
  const neighbour = await anOwnerAt(baseURL, { Agua: 2500 }, 'marta');
  // A page of this origin has to be open before the old accounts can be put into its
  // `localStorage`.
  const page = await visit('/health', { baseURL, person: neighbour.person });
  // Storage key and format of the previous version.
  const water = { product_id: 1, name: 'Agua', item_type: 'service', selling_price: 2500 } as ProductChoice;
  const terrace = { ...createPosTab('Terraza'), cartItems: [newLine(water)] };
  const accounts = JSON.stringify({ tabs: [terrace], activeTabId: terrace.id });
  await page.evaluate(text => localStorage.setItem('accounts:own:1', text), accounts);
  // Changes name and price after the table was stored, so that the stored 2500 and the current
  // 3000 can be told apart at the charge.
  await send('PUT', '/products/1', { name: 'Agua con gas', selling_price: 3000, item_type: 'service' });

  // Another company uses the same browser.
  await page.goto(counter);
  await page.getByText('Esta terminal ya no está disponible').waitFor();
  await page.goto(neighbour.counter);
  await aWaiter(page).order('Agua');
  expect(await aWaiter(page).collect()).toBe(2500);
  expect(await page.evaluate(() => localStorage.getItem('accounts:own:1'))).toContain('Terraza');

  const signOut = page.getByRole('button', { name: 'Cerrar sesión' }).first();
  const signIn = async () => {
    await page.getByText(person.email).click();
    await fillSignIn(page, person);
  };
  await page.goto('/dashboard');
  await signOut.click();
  await signIn();
  await signOut.waitFor();

  // Playwright uses the last added route first: status 401, then a network error.
  const terminal = '**/api/pos-terminals/1';
  // Each route answers once, so the first request gets the 401, the one after the new sign-in
  // fails, and a third one reaches the server.
  await page.route(terminal, route => route.abort(), { times: 1 });
  await page.route(terminal, route => route.fulfill({ status: 401, json: {} }), { times: 1 });
  await page.goto(counter);
  await signIn();
  await page.getByText('Ahora: Agua con gas, $ 3.000').waitFor();
  // The notice shows the new price, but the customer pays the 2500 that the table was opened with.
  expect(await aWaiter(page).collect()).toBe(2500);
  expect(await readTotals()).toEqual([2500]);
});

test('after a backup is restored, an edited sale is not charged to another sale with the same id', async () => {
  const { baseURL, open, stop, copy } = await anAddress();
  await open('shop');
  const { person, send, readTotals } = await anOwnerAt(baseURL, { Agua: 3000, Pan: 2000 });
  const sell = async (more?: object) => {
    const saleItems = [{ product_id: 1, quantity: 1, unit_price: 3000 }];
    const place = { location_id: 1, terminal_id: 1, payment_method_id: 1 };
    return (await send('POST', '/pos-cash/sales', { ...place, saleItems, ...more })).sale;
  };
  // The backup is made before the sale, so the restored database gives the next sale the same id.
  await stop();
  copy('shop', 'backup');
  await open('shop');
  const { sale_id } = await sell({ sale_date: '2026-01-05 10:00:00' });
  const page = await visit(`/pos-orders/edit/${sale_id}`, { baseURL, person });
  const till = aWaiter(page);
  // The edited sale is now worth 3000 + 2000 = 5000, and the wait below makes sure that the page
  // has loaded the sale before the database changes.
  await till.order('Pan');
  await page.getByText('$ 5.000').first().waitFor();
  await open('backup');
  // The new sale has the same product, price and id as the lost one. Of what is sent, only the
  // date differs, by one second.
  expect((await sell({ sale_date: '2026-01-05 10:00:01' })).sale_id).toBe(sale_id);
  await till.collect();
  // The refusal comes first, and the account changes with this message.
  await page.getByText('La venta ya no existe').waitFor();
  // Of the 5000, the 3000 of the lost sale are gone, and the added Pan is charged as a sale of its
  // own. The other sale with this id keeps its 3000.
  expect(await till.collect()).toBe(2000);
  expect(await readTotals()).toEqual([2000, 3000]);
});

test('after a backup is restored, an open order is not charged for a new product or client with the id of a lost one', async () => {
  const { baseURL, open, stop, copy } = await anAddress();
  await open('shop');
  const { person, send, counter } = await anOwnerAt(baseURL, { Agua: 3000 });
  await stop();
  // Pan and Doña Rosa are added after this copy, so the restored database does not know them and
  // gives their ids away again.
  copy('shop', 'backup');
  await open('shop');
  const add = (name: string) =>
    send('POST', '/products', { name, selling_price: 2000, item_type: 'service' });
  const { product_id } = await add('Pan');
  const { client_id } = await send('POST', '/clients', { name: 'Doña Rosa' });
  const page = await visit(counter, { baseURL, person });
  const till = aWaiter(page);
  const client = page.getByLabel('Cliente para fiado');
  const chooseCredit = async () => {
    await till.charge.click();
    await till.press(/^Fiar/);
  };
  // Chooses the client and then cancels the charge, so that the order stays open with the client
  // attached.
  const orderForRosa = async (...goods: string[]) => {
    await till.order(...goods);
    await chooseCredit();
    await client.selectOption('Doña Rosa');
    await till.press('Cancelar');
  };
  await orderForRosa('Agua', 'Pan');
  await till.press('Crear mesa');
  await orderForRosa('Agua');
  await open('backup');
  expect((await add('Queso')).product_id).toBe(product_id);
  expect((await send('POST', '/clients', { name: 'Marta' })).client_id).toBe(client_id);
  // A renamed product is still the same one: Agua has to remain chargeable, unlike Pan, whose id
  // now belongs to Queso.
  await send('PUT', '/products/1', { name: 'Agua con gas' });
  await page.reload();
  // A paid sale is refused once, so that the cashier knows that it will have no client.
  const lost = page.getByText('Doña Rosa ya no está entre los clientes.');
  // The second table, with one Agua, is in front. The first attempt collects 0 and shows the
  // message, and the next one collects 3000 without a client.
  expect(await till.collect()).toBe(0);
  await lost.waitFor();
  expect(await till.collect()).toBe(3000);

  await till.openTable('Mesa 1');
  await page.getByText('Pan ya no está en el catálogo.').waitFor();
  await till.press('Eliminar artículo: Pan');
  await chooseCredit();
  await page.getByRole('dialog').locator(lost).waitFor();
  // A sale on credit needs a client, so the button stays disabled until Marta is chosen by hand,
  // although she has the id of the lost client.
  expect(await till.button(/^Fiar/).isDisabled()).toBe(true);
  await client.selectOption('Marta');
  await till.press(/^Fiar/);
  await till.readChange();
  // The credit sale was made last and comes first. Both totals are 3000, because Pan was removed
  // from the first table.
  const sales = [{ client: { name: 'Marta' } }, { client: null }];
  expect(await send('GET', '/pos-sales')).toMatchObject(sales.map(sale => ({ ...sale, total_amount: 3000 })));
});
