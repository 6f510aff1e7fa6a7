/*
 * Works through the tabs of the organization settings in a real browser: company data, billing,
 * connections, the event log and the stored key. The tests share one shop, and what they save
 * stays with it; the first one renames the company and changes its currency. Values go in through
 * the form and are read back through the API, while `page.route` stands in for a failed connection
 * or an updated server. A small TCP server in the test process plays the scale.
 */
import { once } from 'node:events';
import { rmSync } from 'node:fs';
import { type AddressInfo, createServer } from 'node:net';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { MeasurementUnit } from '../../../server/model/catalog/measurementUnit.ts';
import { DomainEventLog } from '../../../server/model/domainEventLog.ts';
import { getUploadsDir } from '../../../server/utils/pathUtils.ts';
import { findAccessibilityViolations, untilAnswered } from '../../support/browser.ts';
import { aColleague } from '../../support/server.ts';
import { anOpenShop } from '../../support/shop.ts';
import { visit } from '../../support/visit.ts';

/** The first registered company administers the server, so it may read its scales. */
const { owner, company_id } = await anOpenShop({ products: [{ name: 'Arroz', price: 1000 }] });
const SETTINGS = '/organization-settings';

/**
 * The last match wins, so a button in an open dialog is preferred to one of the same name behind
 * it.
 */
const press = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true }).last().click();
const fill = (page: Page, label: string, text: string) =>
  page.getByLabel(label, { exact: true }).last().fill(text);
const openTab = (page: Page, name: string) => page.getByRole('tab', { name, exact: true }).click();

const PICTURE = Buffer.from(
  '<svg xmlns="http://www.w3.org/2000/svg" width="40" height="40"><rect width="40" height="40" fill="teal"/></svg>',
);
const LOGO = { name: 'rosa.svg', mimeType: 'image/svg+xml', buffer: PICTURE };

test('the new name, logo and currency of the company show at once on every screen', async () => {
  const page = await visit(SETTINGS, { person: owner, bypassCSP: true });
  // The picture is found by a text that contains the new name, so it appears only when both the
  // name and the logo have reached the side area.
  const logo = page.getByRole('complementary').getByAltText(/Doña Rosa/);
  // An empty name must be refused before anything is saved; the message below proves that the
  // first press changed nothing.
  await fill(page, 'Nombre de la Empresa *', '');
  await press(page, 'Guardar Cambios');
  await page.getByText('Este campo es obligatorio').waitFor();
  await fill(page, 'Nombre de la Empresa *', 'Doña Rosa');
  await page.getByLabel('Moneda').selectOption('USD');
  await page.locator('#logo-upload').setInputFiles(LOGO);
  expect(await findAccessibilityViolations(page)).toEqual([]);
  await press(page, 'Guardar Cambios');
  await logo.waitFor();
  const { body } = await owner.get('/api/companies/current');
  expect(body.data).toMatchObject({ name: 'Doña Rosa', currency: 'USD' });

  // The file of the logo is missing on the server.
  rmSync(join(getUploadsDir(), body.data.logo_url.replace('/uploads/', '')));
  await owner.delete(`/api/files/${body.data.logo_url.replace('/uploads/', '')}`);
  await press(page, 'Eliminar Logotipo');
  await logo.waitFor({ state: 'detached' });
  // Falsy accepts `null` as well as an empty text, as both mean that the company has no logo.
  expect((await owner.get('/api/companies/current')).body.data.logo_url).toBeFalsy();

  await page.getByRole('link', { name: 'Productos' }).click();
  // The price of 1000 now follows the format for dollars, with a comma for thousands and two
  // decimals. The link keeps the page open, so the new currency must be known without a reload.
  await page.getByText('$1,000.00').first().waitFor();
});

test('an outdated window changes the phone of the company, and leaves the new logo', async () => {
  const page = await visit('/health', { person: owner });
  // The window reads the company here, before the logo changes, and from now on holds an old copy.
  await Promise.all([page.waitForResponse('**/api/companies/current'), page.goto('/profile')]);
  const company = `/api/companies/${owner.user.company_id}`;
  await owner.put(company, { logo_url: '/uploads/new.png' });
  // The request that would show that the data of this window is outdated fails.
  await page.route('**/api/companies/current', route => route.abort());
  // Uses the link because opening the address anew would discard the old copy that this test is
  // about.
  await page.getByRole('link', { name: 'Configuración' }).click();
  await fill(page, 'Teléfono', '300 555 1212');
  await press(page, 'Guardar Cambios');
  await page.getByText('Empresa actualizada').waitFor();
  // A form that sent back its whole old copy would overwrite the logo. Phone and logo must both be
  // the latest ones.
  expect((await owner.get(company)).body.data).toMatchObject({
    phone: '300 555 1212',
    logo_url: '/uploads/new.png',
  });
});

test('typed text stays while the user looks at other tabs, also after an update of the server', async () => {
  const page = await visit(SETTINGS, { person: owner });
  const phone = page.getByLabel('Teléfono', { exact: true }).first();
  await phone.fill('310 555');
  await untilAnswered(page);
  // The server no longer has the files of this page, and its own page names others.
  await page.route('**/assets/*', route => route.fulfill({ status: 404 }));
  // The start page tells the window that it is outdated, which would normally lead to a reload at
  // the next change of screen. The typed phone has to prevent that.
  await page.route('/', route => route.fulfill({ body: '<script src="/assets/new.js"></script>' }));
  await openTab(page, 'Facturación');
  await page.getByRole('tabpanel', { name: 'Facturación' }).getByRole('heading').first().waitFor();
  await openTab(page, 'Gestionar Conexiones');
  await page.waitForURL('**/gestionar-conexiones');
  // The field may be hidden or removed while another tab is open; what counts is that its text is
  // back at the end.
  await phone.waitFor({ state: 'hidden' });
  await openTab(page, 'Empresas');
  await openTab(page, 'Organización');
  await phone.waitFor();
  expect(await phone.inputValue()).toBe('310 555');
});

test('company data that failed to load cannot be overwritten', async () => {
  // Opens another address of the server first, because the route has to be in place before the
  // settings ask for the company.
  const page = await visit('/health', { person: owner });
  await page.route('**/api/companies/current', route => route.abort());
  await page.goto(SETTINGS);
  await page.getByText('No pudimos cargar los datos').waitFor();
  // Without the loaded data the form would hold empty fields, and saving them would replace the
  // real values. So there must be no button to save.
  expect(await page.getByRole('button', { name: 'Guardar Cambios' }).count()).toBe(0);
  await page.unroute('**/api/companies/current');
  await press(page, 'Intentar de nuevo');
  await page.getByLabel('Nombre de la Empresa *').waitFor();
});

test('a scale on the network is connected, weighs, and says when it is away', async () => {
  await MeasurementUnit.create({ company_id, code: 'kg', name: 'Kilogramo', symbol: 'kg', family: 'weight' });
  // Port 0 lets the system choose a free one. Each connection receives a single reading and is
  // then closed.
  const scale = createServer(socket => socket.end('Peso: 2,345 kg\r\n')).listen(0, '127.0.0.1');
  // The port is known only once the server listens; before that `address()` gives `null`.
  await once(scale, 'listening');
  const { port } = scale.address() as AddressInfo;

  const page = await visit(SETTINGS, { person: owner, bypassCSP: true });
  await openTab(page, 'Gestionar Conexiones');
  await page.waitForURL('**/gestionar-conexiones');
  await openTab(page, 'Balanzas y peso');
  await press(page, 'Agregar conector');
  await page.getByRole('dialog', { name: 'Agregar conector' }).waitFor();
  await fill(page, 'Nombre', 'Mostrador');
  await fill(page, 'Puerto', String(port));
  expect(await findAccessibilityViolations(page)).toEqual([]);
  await press(page, 'Guardar');
  await page.getByRole('dialog').waitFor({ state: 'hidden' });
  const row = page.getByRole('row').filter({ hasText: `127.0.0.1:${port}` });
  await row.getByRole('button', { name: 'Probar lectura' }).click();
  // The comma is the decimal sign, so this is 2.345 kilograms, the value taken out of the line
  // "Peso: 2,345 kg".
  await row.getByText('2,345 kg').waitFor();

  // No new connection is accepted from here on, so the next test of the same connector finds
  // nobody at its port.
  scale.close();
  await row.getByRole('button', { name: 'Editar' }).click();
  await press(page, 'Probar');
  await page
    .getByRole('dialog')
    .getByText(/No pudimos llegar a la balanza/)
    .waitFor();
});

test('of the stored key of the language model only the end is shown', async () => {
  const page = await visit(SETTINGS, { person: owner });
  await openTab(page, 'Configuración Adicional');
  await fill(page, 'OPEN AI API KEY', 'sk-secret-0123456789');
  await press(page, 'Guardar Cambios');
  await page.getByText('¡Configuraciones adicionales guardadas exitosamente!').waitFor();
  await page.getByText('Clave guardada: …6789.').waitFor();
  // The field is emptied after saving, so the full key does not stay on the screen. Polling gives
  // the page time to do it.
  await expect.poll(() => page.getByLabel('OPEN AI API KEY').inputValue()).toBe('');
  const { body } = await owner.get(`/api/settings/${company_id}/open_ai_api_key`);
  // The shortening happens on the server too: even the owner gets only the last four characters,
  // "6789", through the API.
  expect(body.data.setting_value).toBe('…6789');
});

test('the events of a trace are found and read together', async () => {
  const event = { company_id, trace_id: 'abc', entity_type: 'sale', entity_id: 19, source: 'sales' };
  // The payload cannot be parsed on purpose. The screen must show it under "raw" instead of
  // failing.
  await DomainEventLog.create({ ...event, event_name: 'sale.create.started', payload_json: 'not JSON' });
  await DomainEventLog.create({ ...event, event_name: 'sale.commit.failed', status: 'error' });
  const page = await visit(SETTINGS, { person: owner, bypassCSP: true });
  await openTab(page, 'Eventos');
  await page.getByLabel('Estado').selectOption('emitted');
  await page.getByRole('button', { name: /sale.create.started/ }).click();
  await page.getByText('"raw": "not JSON"').waitFor();
  // The filter admits only emitted events, and the failed one has the status "error". It is still
  // listed here because both share the trace "abc".
  expect(await page.getByRole('listitem').filter({ hasText: 'sale.commit.failed' }).count()).toBe(1);

  await page.getByLabel('Estado').selectOption('all');
  for (const [name, width] of [
    ['sale.commit.failed', 1280],
    ['sale.create.started', 390],
  ] as const) {
    // The same choice is made on a wide and on a narrow screen, and the row must be selectable in
    // both layouts.
    await page.setViewportSize({ width, height: 800 });
    const row = page.getByRole('row').filter({ hasText: name });
    await row.click();
    await row.getByRole('button', { pressed: true }).waitFor();
  }
  expect(await findAccessibilityViolations(page)).toEqual([]);
});

test('users who may only read the settings find the fields locked, without a save button', async () => {
  // Each resource gets only its `.read` right, for example `company.read`, so nothing on these
  // tabs may be changed.
  const read = ['company', 'settings.organizationSettings', 'settings.additionalSettings'];
  await owner.post('/api/roles', {
    name: 'contadora',
    permissions: read.map(resource => `${resource}.read`),
  });
  const page = await visit(SETTINGS, { person: await aColleague(owner, 'contadora') });
  for (const [tab, field] of [
    ['Organización', 'Nombre de la Empresa *'],
    ['Configuración Adicional', 'OPEN AI API KEY'],
    ['Facturación', 'NIT emisor'],
  ] as const) {
    await openTab(page, tab);
    // `isDisabled()` waits until the field exists, so the count of save buttons after it is taken
    // on a tab that has been drawn.
    expect(await page.getByLabel(field, { exact: true }).isDisabled()).toBe(true);
    expect(await page.getByRole('button', { name: /^Guardar/ }).count()).toBe(0);
    expect(await findAccessibilityViolations(page)).toEqual([]);
  }
  await page.getByRole('tab', { name: /^DIAN/ }).click();
  await page.getByLabel('Software ID').waitFor();
  // The owner has this tab, as an earlier test shows by opening it, but a user with these three
  // rights does not.
  expect(await page.getByRole('tab', { name: 'Empresas' }).count()).toBe(0);
});
