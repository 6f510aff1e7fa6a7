import type { Locator } from 'playwright-core';
import { expect, test } from 'vitest';
import { untilAnswered } from '../support/browser.ts';
import { aColleague, anOwner } from '../support/server.ts';
import { anOpenShop } from '../support/shop.ts';
import { fill, press, visit } from '../support/visit.ts';

test('the client still works if the notice of an update fails to load', async () => {
  const page = await visit('/login');
  const data = { updateAvailable: true, currentVersion: '9.0.0', platform: 'web' };
  await page.route('**/api/app-version?*', route => route.fulfill({ json: { success: true, data } }));
  await page.route('**/AppUpdateDialog*', route => route.abort());
  await Promise.all([page.waitForEvent('requestfailed'), page.reload()]);
  await page.getByLabel('Idioma').selectOption('en');
  await page.getByLabel('Language').waitFor();
});

test('a user who may not read the company sees prices in its currency, too', async () => {
  const owner = await anOwner();
  await owner.put(`/api/companies/${owner.user.company_id}`, { currency: 'USD' });
  await owner.post('/api/products', { name: 'Arroz', selling_price: 5, cost_price: 3 });
  await owner.post('/api/roles', { name: 'helper', permissions: ['products.read', 'profile.read'] });
  const page = await visit('/products', { person: await aColleague(owner, 'helper') });
  await page.getByRole('cell', { name: '$5.00' }).waitFor();
});

test('the menu that covers a narrow window takes the focus, and gives it back when it closes', async () => {
  const page = await visit('/products', {
    person: await anOwner(),
    viewport: { width: 390, height: 844 },
    reducedMotion: 'no-preference',
  });
  const expectFocus = (control: Locator) => control.and(page.locator(':focus')).waitFor();
  const opener = page.getByRole('button', { name: 'Abrir menú' });
  for (const closing of ['Escape', 'Shift+Tab']) {
    await opener.press('Enter');
    await expectFocus(page.getByRole('navigation'));
    await page.keyboard.press('Shift+Tab');
    await expectFocus(page.getByRole('button', { name: 'Cerrar menú' }));
    await page.keyboard.press(closing);
    await expectFocus(opener);
  }
});

test('a filter set in one language hides no matching product in another', async () => {
  const owner = await anOwner();
  await owner.post('/api/products', { name: 'Arroz' });
  const page = await visit('/products', { person: owner });
  await press(page, 'Filtros');
  await page.getByLabel('Campo').selectOption('Foto');
  await page.getByLabel('Valor').selectOption('Sin foto');
  await press(page, 'Aplicar filtros');
  await page.getByText('Foto = Sin foto').waitFor();
  await page.getByLabel('Idioma').selectOption('en');
  await page.getByRole('button', { name: 'Filters' }).waitFor();
  await page.getByText('Arroz').waitFor();
});

test('a filter by a name with two spaces finds its product', async () => {
  const owner = await anOwner();
  for (const name of ['Pan  de yuca', 'Arroz']) await owner.post('/api/products', { name });
  const page = await visit('/products', { person: owner });
  await press(page, 'Filtros');
  await page.getByLabel('Valor').selectOption({ label: 'Pan de yuca' });
  await press(page, 'Aplicar filtros');
  await page.getByRole('cell', { name: 'Arroz' }).waitFor({ state: 'detached' });
  await page.getByRole('cell', { name: 'Pan de yuca' }).waitFor();
});

test('a record that failed to load cannot be saved, and a cleared field disappears from its list', async () => {
  const owner = await anOwner();
  const { body } = await owner.post('/api/clients', { name: 'Doña Rosa', phone: '300 555 1212' });
  const path = `/api/clients/${body.data.client_id}`;
  const page = await visit('/clients', { person: owner });
  const dialog = page.getByRole('dialog');

  await page.route(`**${path}`, route => route.abort());
  await press(page, 'Editar');
  await dialog.getByText('No pudimos cargar los datos').waitFor();
  expect(await dialog.getByRole('button', { name: 'Actualizar Cliente' }).isDisabled()).toBe(true);

  await page.unroute(`**${path}`);
  await press(page, 'Intentar de nuevo');
  await fill(page, 'Teléfono', '');
  await press(page, 'Actualizar Cliente');
  await page.getByRole('cell', { name: 'Sin teléfono proporcionado' }).waitFor();
  expect((await owner.get(path)).body.data.phone).toBeNull();

  await press(page, 'Añadir Cliente');
  await fill(page, 'Nombre del Cliente *', 'Nobody');
  await press(page, 'Cancelar');
  await press(page, 'Añadir Cliente');
  expect(await page.getByLabel('Nombre del Cliente *').inputValue()).toBe('');
});

test('without a network a list shows an error, and can be loaded again with it', async () => {
  const owner = await anOwner();
  await owner.post('/api/clients', { name: 'Doña Rosa' });
  const page = await visit('/clients', { person: owner });
  await page.getByText('Doña Rosa').waitFor();
  await page.context().setOffline(true);
  await page.getByRole('textbox').fill('Rosa');
  await page.getByText('No pudimos cargar los datos').waitFor();

  // The browser has not loaded the code of this screen yet.
  await page.getByRole('link', { name: 'Ubicaciones' }).click();
  await page.getByText('Ocurrió un error inesperado').waitFor();
  await page.context().setOffline(false);
  await press(page, 'Intentar de nuevo');
  await page.getByRole('heading', { name: 'Gestión de Ubicaciones' }).waitFor();
});

test('the button to sell works after a failed request for the terminals, and with a slow server', async () => {
  const { owner } = await anOpenShop();
  const page = await visit('/health', { person: owner });
  const terminals = '**/api/pos-terminals?limit=100*';
  await page.route(terminals, route => route.abort());
  await page.route('**/health', async route => {
    await new Promise(resolve => setTimeout(resolve, 2000));
    await route.continue();
  });
  await page.goto('/clients');
  await page.getByRole('heading', { name: 'Gestión de Clientes' }).waitFor();
  await page.unroute(terminals);
  await press(page, 'Vender');
  await page.getByRole('button', { name: /Arroz/ }).waitFor();
});

test('the language that was chosen last stays, whichever texts arrive first', async () => {
  const page = await visit('/login');
  const texts = '**/entrance-*.js';
  const { promise: hasChosen, resolve: choose } = Promise.withResolvers<void>();
  await page.route(texts, async route => {
    await hasChosen;
    await route.continue();
  });
  const language = page.getByLabel('Idioma');
  const [english] = await Promise.all([page.waitForRequest(texts), language.selectOption('en')]);
  await language.selectOption('es');
  choose();
  // Resolves after the client has loaded the same module.
  await page.evaluate(`import('${english.url()}').then(() => {})`);
  expect(await language.inputValue()).toBe('es');
});

test('a client is reported as missing only after the server has answered the search', async () => {
  const owner = await anOwner();
  await owner.post('/api/clients', { name: 'Rosa Pérez' });
  const page = await visit('/clients', { person: owner });
  const row = page.getByRole('cell', { name: 'Rosa Pérez' });
  const noMatches = page.getByText('No se encontraron clientes que coincidan con tu búsqueda.');
  const search = page.getByRole('textbox');
  const isSearched = (text: string) => page.waitForRequest(`**/api/clients?*search=${text}*`);
  await row.waitFor();
  await search.fill('Roza');
  await noMatches.waitFor();

  // The answers are late from now on.
  let answers = Promise.withResolvers<void>();
  let isLost = false;
  await page.route('**/api/clients?*', async route => {
    await answers.promise;
    await (isLost ? route.abort() : route.continue());
  });
  // A longer text cannot find more.
  await Promise.all([isSearched('Rozal'), search.fill('Rozal')]);
  expect(await noMatches.isVisible()).toBe(true);
  await search.fill('Ro');
  expect(await noMatches.count()).toBe(0);
  await Promise.all([isSearched('Ros'), search.fill('Ros')]);
  expect(await noMatches.count()).toBe(0);
  expect(await page.getByText('0 clientes').count()).toBe(0);
  answers.resolve();
  await row.waitFor();

  // The cache has an empty result for "Roza", but a colleague has added this client since.
  await owner.post('/api/clients', { name: 'Roza Díaz' });
  answers = Promise.withResolvers();
  await Promise.all([isSearched('Roza'), search.fill('Roza')]);
  expect(await noMatches.count()).toBe(0);
  answers.resolve();
  await page.getByRole('cell', { name: 'Roza Díaz' }).waitFor();

  isLost = true;
  await search.fill('Rozal');
  await page.getByText('No pudimos cargar los datos').waitFor();
});

test('clearing the search of a list returns to its first page', async () => {
  const owner = await anOwner();
  for (const number of [1, 2, 3, 4, 5, 6]) await owner.post('/api/clients', { name: `Cliente ${number}` });
  const page = await visit('/clients', { person: owner });
  await press(page, 'Siguiente');
  await page.getByText('6 - 6 de 6 clientes').waitFor();
  const search = page.getByRole('textbox');
  await search.fill('Cliente 4');
  await page.getByText('1 cliente', { exact: true }).waitFor();
  await search.fill('');
  await page.getByText('1 - 5 de 6 clientes').waitFor();
});

test('a user chooses a terminal when there are several, and can go back from it', async () => {
  const { owner, terminal_id, location_id, cash } = await anOpenShop();
  const page = await visit('/clients', { person: owner });
  await page.getByRole('heading', { name: 'Gestión de Clientes' }).waitFor();
  const registers = [{ name: 'Cajón', payment_method_ids: [cash] }];
  await owner.post('/api/pos-cash/terminals', { location_id, terminal_name: 'Caja 2', registers });
  await press(page, 'Vender');
  await page.getByRole('menuitem', { name: 'Caja 1' }).click();
  const leave = async () => {
    await press(page, 'Volver atrás');
    await page.getByRole('heading', { name: 'Gestión de Clientes' }).waitFor();
  };
  await leave();
  await page.goForward();
  // Dialogs add an entry to the history.
  await press(page, 'Cerrar caja');
  await press(page, 'Cancelar');
  await leave();
  await page.goForward();
  await page.getByRole('heading', { name: 'Venta POS' }).waitFor();
  await page.goBack();
  await page.getByRole('heading', { name: 'Gestión de Clientes' }).waitFor();

  // The previous page in the history does not belong to the client.
  await page.goto('about:blank');
  await page.goto(`/pos-sale/${terminal_id}`);
  await press(page, 'Volver atrás');
  await page.getByRole('heading', { name: 'Gestión de Terminales POS' }).waitFor();
});

test('a form that was opened while the terminals are being read stays open', async () => {
  const { owner } = await anOpenShop();
  const page = await visit('/clients', { person: owner });
  await untilAnswered(page);
  const line = Promise.withResolvers<void>();
  await page.route('**/api/pos-terminals?*', async route => {
    await line.promise;
    await route.continue();
  });
  await press(page, 'Vender');
  await press(page, 'Añadir Cliente');
  await fill(page, 'Nombre del Cliente *', 'Doña Luz');
  line.resolve();
  await page.locator('header [aria-busy=true]').waitFor({ state: 'detached' });
  await press(page, 'Crear Cliente');
  await page.getByRole('cell', { name: 'Doña Luz' }).waitFor();
});

test('while the server cannot be reached, the sign-in form keeps saying so', async () => {
  const page = await visit('/');
  const companies = '**/auth/login-companies*';
  await page.route(companies, route => route.abort());
  await page.goto('/login');
  await page.getByText('El servidor todavía no responde.').waitFor();
  // At the second request, the page already shows the state after the first.
  for (const _ of ['first', 'second']) await page.waitForRequest(companies);
  expect(await page.getByText('Esperando que el servidor cargue las empresas').count()).toBe(0);
});
