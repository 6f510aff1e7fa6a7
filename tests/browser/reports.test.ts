/*
 * Checks the report pages in a real browser: tables, CSV exports, charts and the filters kept on
 * the device. Each test creates a shop, adds sales, roles or locations through the API where it
 * needs them, and opens a page as the owner or a colleague. Since the data loads after the
 * navigation, a test waits for a text or element before it reads anything that does not wait by
 * itself, above all counts of zero. To see a loading or failed state, page.route holds or aborts
 * the matching requests.
 */
import { readFileSync } from 'node:fs';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { businessDay } from '../../server/utils/businessTime.ts';
import { findAccessibilityViolations, linesOfWord } from '../support/browser.ts';
import { aColleague } from '../support/server.ts';
import { anOpenShop } from '../support/shop.ts';
import { signIn, visit } from '../support/visit.ts';

const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).click();
/**
 * Reads the table at once, so callers wait first or poll. With one line per row, a pattern without
 * the s flag matches within a single row.
 */
const rowsOf = async (page: Page) => (await page.locator('tbody tr').allTextContents()).join('\n');

test('the owner can find, filter and export sales, and see their chart', async () => {
  const shop = await anOpenShop({
    products: [
      { name: 'Piña, madura', price: 1000, stock: 50 },
      { name: 'Café', price: 5000, stock: 50 },
    ],
  });
  const [pineapple = 0, coffee = 0] = shop.products;
  // Six sales of 2 x 1000 make 12.000 and 12 pieces. The cancelled one, 3 x 5000, is made last so
  // that it is among the five on the first page, where the four others add up to 4 x 2000 = 8.000.
  for (let sale = 0; sale < 6; sale += 1) await shop.sell(pineapple, 2, { client_id: shop.client_id });
  const { body } = await shop.owner.post('/api/clients', { name: 'Comercializadora del Magdalena' });
  const cancelled = await shop.sell(coffee, 3, { client_id: body.data.client_id });
  await shop.owner.post(`/api/pos-sales/${cancelled.body.data.sale.sale_id}/cancel`);

  const viewport = { width: 1280, height: 800 };
  const page = await visit('/reports', {
    ...{ person: shop.owner, viewport },
    ...{ bypassCSP: true, acceptDownloads: true },
  });
  // The menu is longer than the window, and scrolls to the current entry.
  const menu = await page.getByRole('navigation').first().boundingBox();
  const entry = await page.getByRole('link', { name: 'Informes', exact: true }).boundingBox();
  // A missing entry counts as infinitely low and a missing menu as having no height, so either
  // makes the check fail.
  expect((entry?.y ?? Infinity) + 20).toBeLessThan((menu?.y ?? 0) + (menu?.height ?? 0));
  await page.getByRole('link', { name: 'Informe de Ventas: Ver tabla' }).click();
  await page.getByText('1 - 5 de 7 registros').waitFor();
  // The page has five sales, but the total leaves out the cancelled one.
  await page.getByText(/\(4 pedidos, \$\s8\.000 en esta página\)/).waitFor();
  expect(await rowsOf(page)).toMatch(/Cancelada.*Café/);
  expect(await linesOfWord(page.getByText('Comercializadora del Magdalena', { exact: true }))).toBe(1);
  expect(await findAccessibilityViolations(page)).toEqual([]);

  await press(page, 'Filtros avanzados');
  const rules = page.getByRole('dialog');
  await rules.getByLabel('Campo').selectOption('Estado');
  await rules.getByLabel('Valor').selectOption('Completada');
  await rules.getByText('1 filtro activo').waitFor();
  await rules.getByRole('button', { name: 'Aplicar filtros' }).click();
  await page.getByText('1 - 5 de 6 registros').waitFor();
  await press(page, '1 avanzado');

  // Filters are restored on the next visit, without the incomplete rules that earlier versions stored.
  await page.evaluate(key => {
    const rules = JSON.parse(localStorage.getItem(key) ?? '');
    // The incomplete rule goes before the stored one, so that restoring has to skip it: the button
    // must say 1, not 2, and the table must still have 6 records.
    const blank = { id: 'rule-1', field: 'quantity', operator: 'lte', value: '' };
    localStorage.setItem(key, JSON.stringify([blank, ...rules]));
  }, 'reports:selling-report:advanced');
  await page.reload();
  await page.getByText('1 - 5 de 6 registros').waitFor();
  await page.getByRole('button', { name: '1 avanzado' }).waitFor();
  await page.getByLabel('Buscar productos, clientes o pedidos...').fill('piña');
  await page.getByLabel('Mes', { exact: true }).selectOption({ index: 1 });
  // The wait starts before the click and is awaited after it, since a download that began earlier
  // would be missed.
  const download = page.waitForEvent('download');
  await press(page, 'Exportar a Excel');
  const file = await download;
  const today = businessDay();
  // The name carries the month, the search and the filters. The ñ of the search turns into a
  // hyphen, so piña gives pi-a.
  expect(file.suggestedFilename()).toMatch(
    RegExp(`^selling-report-[a-z]+-\\d{4}-pi-a-filtros-avanzados-${today}\\.csv$`),
  );
  const lines = readFileSync(await file.path(), 'utf8').split('\n');
  // A header and six sales: the export is not limited to the five rows of a page, and no line
  // break follows the last row.
  expect(lines).toHaveLength(7);
  expect(lines[0]).toMatch(/^\uFEFFOrder ID;Fecha del Pedido;/);
  // Semicolons separate the fields, but those that contain a comma, such as the name and the
  // amounts, are quoted as well.
  expect(lines[1]).toMatch(/;COMPLETED;Counter;-;Doña Rosa;-;-;"Piña, madura";-;\w+;2;"1000,00";"2000,00"$/);

  // The export uses the current search (without results here), even while the table still loads.
  await page.route(/limit=5&.*search=caf/, () => {});
  // The handler above neither answers nor passes on the table's request, so the export cannot rely
  // on rows that have arrived.
  await page.getByLabel('Buscar productos, clientes o pedidos...').fill('café');
  const empty = page.waitForEvent('download');
  await press(page, 'Exportar a Excel');
  // Coffee was sold only in the cancelled sale, which the filter for completed sales leaves out,
  // so nothing but the header remains.
  expect(readFileSync(await (await empty).path(), 'utf8')).toBe(lines[0]);
  await page.unrouteAll();

  await page.goto('/reports/selling-report/chart');
  await page.getByText('Las ventas canceladas no cuentan.').waitFor();
  expect(await page.locator('dl').first().textContent()).toMatch(
    /Ingresos Totales\$\s12\.000.*Cantidad Vendida12/,
  );
  await page.locator('.recharts-bar-rectangle').first().hover();
  await page.getByText('Mejores clientes:').waitFor();
  expect(await page.getByRole('status').last().textContent()).toMatch(/Piña, madura.*\$\s12\.000.*Doña Rosa/);
  expect(await findAccessibilityViolations(page)).toEqual([]);
});

test('the chart names the customers of each product, though two of them have the same name', async () => {
  const shop = await anOpenShop({
    products: [
      { name: 'Ron', price: 90_000 },
      { name: 'Agua', price: 1000 },
    ],
  });
  const [rum = 0, water = 0] = shop.products;
  // A second client with the name that the shop's own client already has. Grouping customers by
  // name would merge the two into one entry.
  const namesake = await shop.owner.post('/api/clients', { name: 'Doña Rosa' });
  for (const client_id of [shop.client_id, namesake.body.data.client_id]) {
    await shop.sell(rum, 1, { client_id });
  }
  await shop.sell(water, 1);
  const page = await visit('/reports/selling-report/chart', { person: shop.owner });
  // Each attempt of a poll hovers again and reads what is shown then, so a tooltip left from
  // another bar does not fail the test.
  const customersOf = async (bar: number) => {
    await page.locator('.recharts-bar-rectangle').nth(bar).hover();
    return page.getByRole('status').last().getByRole('listitem').allInnerTexts();
  };
  // The tooltip comes a frame later.
  await expect.poll(() => customersOf(0)).toEqual(['• Doña Rosa', '• Doña Rosa']);
  await expect.poll(() => customersOf(1)).toEqual(['• Cliente ocasional']);
});

test('a report is sorted on a phone, too', async () => {
  const shop = await anOpenShop({
    products: [
      { name: 'Agua', price: 1000 },
      { name: 'Ron', price: 90_000 },
    ],
  });
  const [water = 0, rum = 0] = shop.products;
  // Sold in this order, the rows are neither ascending nor descending by price, from whichever end
  // they are read. Both patterns below can therefore match only after sorting.
  for (const product of [water, rum, water]) await shop.sell(product, 1);
  const viewport = { width: 390, height: 844 };
  const page = await visit('/reports/selling-report', { person: shop.owner, viewport });
  await press(page, 'Precio Total');
  await expect.poll(() => rowsOf(page)).toMatch(/Agua.*Agua.*Ron/s);
  await press(page, 'Precio Total');
  await expect.poll(() => rowsOf(page)).toMatch(/Ron.*Agua.*Agua/s);
});

test('a user who may only read reports cannot export them', async () => {
  const { owner } = await anOpenShop({ products: [{ stock: 0 }] });
  await owner.post('/api/roles', { name: 'reader', permissions: ['reports.read'] });
  const page = await visit('/reports/zero-quantity-alerts', { person: await aColleague(owner, 'reader') });
  await page.getByText('Agotado').waitFor();
  expect(await page.getByRole('button', { name: 'Exportar a Excel' }).count()).toBe(0);
});

test('a location selected on the device filters reports only for users who can change it', async () => {
  const { owner } = await anOpenShop({ products: [{ name: 'Arroz', stock: 3 }] });
  await owner.post('/api/locations', { name: 'Bodega' });
  await owner.post('/api/roles', { name: 'reader', permissions: ['reports.read'] });
  const page = await visit('/reports/critical-stock-levels', { person: owner });
  const place = page.getByLabel('Ubicación');
  const chosenText = () => place.evaluate((field: HTMLSelectElement) => field.selectedOptions[0]?.text);
  const rice = page.getByRole('cell', { name: /Arroz/ }).first();
  await rice.waitFor();
  await place.selectOption('Bodega');
  await page.getByText('No se Encontró Stock Crítico').waitFor();

  // While the names of the places are missing, the select still says that there is a filter, and can remove it.
  await page.route('**/api/locations/dropdown/all', route => route.abort());
  await page.reload();
  await page.getByText('No se Encontró Stock Crítico').waitFor();
  expect(await chosenText()).toBe('1 punto');
  await place.selectOption('Todas las Ubicaciones');
  await rice.waitFor();
  await page.unroute('**/api/locations/dropdown/all');

  // selectOption waits for the option, which needs the names of the places again. The owner leaves
  // this choice behind on the device for the next user.
  await place.selectOption('Bodega');
  await page.getByText('No se Encontró Stock Crítico').waitFor();
  // The colleague signs in to the same browser, where the owner's choice must not hide the rice
  // from someone who cannot change it.
  await signIn(page, await aColleague(owner, 'reader'));
  await page.goto('/reports/critical-stock-levels');
  await rice.waitFor();
  expect(await chosenText()).toBe('Todas las Ubicaciones');
  await page.goto('/reports/selling-report');
  await page.getByRole('button', { name: 'Filtros avanzados' }).waitFor();
  expect(await page.getByRole('button', { name: 'Puntos y terminales' }).count()).toBe(0);
});

test.each([
  { report: 'selling-report', filter: 'Mes' },
  { report: 'critical-stock-levels', filter: 'Ubicación' },
])('the chart of $report shows no sums of an earlier filter while it loads', async ({ report, filter }) => {
  const shop = await anOpenShop();
  await shop.sell(shop.products[0] ?? 0, 7);
  const page = await visit(`/reports/${report}/chart`, { person: shop.owner });
  // The sums must be there before the filter changes, or their absence at the end would prove
  // nothing.
  await page.locator('dl').waitFor();
  // Requests with the new filter never get a response, which keeps the page in its loading state
  // during the checks.
  await page.route(/(month|location_id)=/, () => {});
  await page.getByLabel(filter, { exact: true }).selectOption({ index: 1 });
  await page.locator('.chart .skeleton').first().waitFor();
  expect(await page.locator('dl').count()).toBe(0);
});

test('screen readers say which product the details of a report belong to', async () => {
  const { owner } = await anOpenShop({ products: [{ name: 'Arroz', stock: 1 }] });
  const viewport = { width: 390, height: 844 };
  const page = await visit('/reports/critical-stock-levels', { person: owner, viewport });
  // The name of the button is just Ver. Screen readers add the texts of the elements whose ids
  // aria-describedby lists, separated by spaces; without the attribute nothing is found and the
  // check fails.
  const description = page.getByRole('button', { name: 'Ver', exact: true }).evaluate(button => {
    const ids = button.getAttribute('aria-describedby')?.split(' ') ?? [];
    return ids.map(id => document.getElementById(id)?.textContent).join(' ');
  });
  expect(await description).toContain('Arroz');
});

test('a report that fails to load shows an error, and keeps the typed search', async () => {
  const shop = await anOpenShop({ products: [{ name: 'Arroz', stock: 3 }] });
  const page = await visit('/reports/critical-stock-levels', { person: shop.owner });
  await page.getByText('(1 ubicación, 1 producto crítico o agotado)').waitFor();
  await page.route('**/api/reports/**', route => route.abort());
  for (const path of ['critical-stock-levels', 'zero-quantity-alerts/chart', 'selling-report']) {
    await page.goto(`/reports/${path}`);
    await page.getByText('No pudimos cargar los datos').waitFor();
  }
  const search = page.getByLabel('Buscar productos, clientes o pedidos...');
  // The search is debounced: its request follows a moment after the last key.
  const lost = page.waitForEvent('requestfailed', request => request.url().includes('search=arroz'));
  // The wait above looks for the search text in the URL, because another failing report request
  // would otherwise end it too early.
  await search.fill('arroz');
  await lost;
  await page.getByText('No pudimos cargar los datos').waitFor();
  expect(await search.inputValue()).toBe('arroz');
  await page.unroute('**/api/reports/**');
  await page.getByRole('button', { name: 'Intentar de nuevo' }).click();
  // Nothing was sold in this shop, so the message of an empty report shows that the repeated
  // request got an answer.
  await page.getByText('No se Encontraron Datos de Ventas').waitFor();
});
