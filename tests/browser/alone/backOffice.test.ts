/*
 * Walks through the back office in a browser, first as the owner and then as the cashier whom the
 * owner has just created, and compares the results with the API. Each page helper starts from a
 * navigation link and waits for its outcome, so that the next one finds the page free. Their order
 * matters, because they work on the same stock and debts: the expected inventory value, the
 * remaining debt and the final stock all depend on the steps before them.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { searchAndChoose } from '../../support/browser.ts';
import { anOpenShop } from '../../support/shop.ts';
import { visit } from '../../support/visit.ts';

/**
 * Takes the last match, because a dialog often repeats the name of the button that opened it and
 * comes later in the page. For a regular expression, exact has no effect.
 */
const press = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true }).last().click();
const fill = (page: Page, label: string, text: string) =>
  page.getByLabel(label, { exact: true }).last().fill(text);
const goTo = (page: Page, name: string) => page.getByRole('link', { name, exact: true }).click();
/**
 * Also succeeds at once when no dialog is in the page.
 */
const waitForClosedDialog = (page: Page) => page.getByRole('dialog').waitFor({ state: 'hidden' });

async function addCashier(page: Page, permissions: readonly string[]) {
  await goTo(page, 'Roles');
  await press(page, 'Añadir Rol');
  await fill(page, 'Nombre del Rol *', 'vendedora');
  for (const permission of permissions) await page.getByLabel(permission).check();
  await press(page, 'Crear Rol');
  await waitForClosedDialog(page);
  // The notification does not cover the button that adds the next one.
  const told = await page.getByRole('status').filter({ hasText: 'El rol ha sido creado' }).boundingBox();
  const button = await page.getByRole('button', { name: 'Añadir Rol' }).boundingBox();
  // A smaller y is higher on the screen, so the message must start below the top of the button. A
  // missing button counts as infinity and makes the check fail instead of passing by accident.
  expect(told?.y).toBeGreaterThan(button?.y ?? Number.POSITIVE_INFINITY);
  await goTo(page, 'Usuarios');
  await press(page, 'Añadir Usuario');
  await fill(page, 'Nombre de Usuario *', 'luz');
  await fill(page, 'Correo Electrónico *', 'luz@shop.co');
  await fill(page, 'Nombre Completo *', 'Luz Marina');
  await fill(page, 'Contraseña *', 'secreto-1');
  // The exact match keeps out longer labels that merely contain this word.
  await page.getByLabel('Rol', { exact: true }).selectOption('vendedora');
  await page.getByLabel('Puntos visibles').selectOption('Counter');
  await press(page, 'Crear Usuario');
  await waitForClosedDialog(page);
}

async function reserveStock(page: Page) {
  await goTo(page, 'Cantidad Reservada');
  await page.getByLabel('Arroz · Counter').fill('4');
  await page.keyboard.press('Enter');
  await page.getByText('Cantidades reservadas guardadas con éxito').waitFor();
  await goTo(page, 'Inventario');
  // Of 60 units, ten are lent and 4 are reserved, which leaves 46 at a cost of 600, or 27 600.
  // This holds only before the quotation is converted, since that takes another unit.
  await page.locator('.figures > div', { hasText: 'Valor inventario' }).getByText('$ 27.600').waitFor();
}

async function openCashCycle(page: Page) {
  await goTo(page, 'Caja Operativa');
  await press(page, 'Comenzar ciclo');
  await fill(page, 'Base inicial no contable', '50.000');
  // The same name as two lines above, but now it is the dialog's button that confirms the form.
  await press(page, 'Comenzar ciclo');
  await waitForClosedDialog(page);
}

async function convertQuotation(page: Page) {
  await goTo(page, 'Cotizaciones');
  await press(page, 'Nueva cotización');
  await searchAndChoose(page, 'Cliente', 'Doña Rosa');
  await searchAndChoose(page, 'Línea 1 · Producto o servicio', 'Producto · Arroz');
  await press(page, 'Guardar cotización');
  await waitForClosedDialog(page);
  await press(page, 'Convertir a venta');
  // Matched exactly, so it confirms the dialog and does not hit the longer name pressed just
  // before.
  await press(page, 'Convertir');
  await page.getByRole('row').filter({ hasText: 'Convertida' }).waitFor();
}

async function recordPayment(page: Page) {
  await goTo(page, 'Cuentas fiadas');
  await page.getByRole('button', { name: 'Abonar' }).first().click();
  // The point separates thousands, so this is ten thousand five hundred.
  await fill(page, 'Valor del abono', '10.500');
  await press(page, 'Confirmar abono');
  await page.getByText('Abono registrado').waitFor();
  await waitForClosedDialog(page);
}

async function printOldSale(page: Page, invoice: string) {
  await goTo(page, 'Pedidos POS');
  // Searches by the last seven characters, while the row is then found by the whole invoice
  // number.
  await fill(page, 'Buscar', invoice.slice(-7));
  await page.getByRole('row', { name: invoice }).getByRole('button', { name: 'Imprimir' }).click();
  await page.getByRole('article').getByText(invoice).waitFor();
  await page.keyboard.press('Escape');
}

test('the owner runs the shop from the back office, and a new cashier can do only what was granted', async () => {
  const shop = await anOpenShop({ products: [{ name: 'Arroz', price: 1000, cost: 600, stock: 60 }] });
  const { owner, terminal_id, client_id } = shop;
  const [rice = 0] = shop.products;
  // Lends ten units in parallel and keeps the first reply, whose invoice is printed later on.
  const [old] = await Promise.all(Array.from({ length: 10 }, () => shop.lend(rice, 1)));

  const page = await visit('/terminals', { person: owner });
  await addCashier(page, ['Ventas · Crear', 'Ventas · Ver', 'Clientes · Ver']);
  await reserveStock(page);
  await openCashCycle(page);
  await convertQuotation(page);
  await recordPayment(page);
  await printOldSale(page, old?.invoice_number ?? '');
  const debts = (await owner.get(`/api/credit-accounts/open/${client_id}`)).body.data;
  // Ten loans and the converted quotation come to 11 × 1000 = 11 000. The payment of 10 500
  // settles ten of them and leaves one half paid, so the list must have a single entry.
  expect(debts).toMatchObject([{ paid: 500, balance: 500 }]);

  await press(page, 'Cerrar Sesión');
  await fill(page, 'Correo Electrónico', 'luz@shop.co');
  await fill(page, 'Contraseña', 'secreto-1');
  await press(page, 'Iniciar Sesión');
  await page.getByRole('heading', { name: 'Gestión de Terminales POS' }).waitFor();
  // Compares the whole list in order, so a link to a page that was not granted makes the test
  // fail.
  expect(await page.getByRole('navigation').getByRole('link').allTextContents()).toEqual([
    'Terminales POS',
    'Pedidos POS',
    'Cuentas fiadas',
    'Clientes',
  ]);
  await goTo(page, 'Clientes');
  // Waits for the list first, because count does not wait and would also find no button on a page
  // that is still loading.
  await page.getByText('Doña Rosa').first().waitFor();
  expect(await page.getByRole('button', { name: 'Añadir Cliente' }).count()).toBe(0);
  await page.goto(`/pos-sale/${terminal_id}`);
  await press(page, /Arroz/);
  await press(page, /^Cobrar pedido/);
  // Three buttons in a row begin with the same word. The dollar sign tells this one from the
  // button before it and from the exact name after it.
  await press(page, /^Cobrar \$/);
  await press(page, 'Cobrar');
  await page.getByRole('article').waitFor();
  // Read as the owner, and taken from the top of the list, which must therefore begin with the
  // latest sale.
  const [newest] = (await owner.get('/api/pos-sales')).body.data;
  expect(newest).toMatchObject({ total_amount: 1000, cashier: { full_name: 'Luz Marina' } });
  // 60 units less ten lent, one from the quotation and one sold by the cashier. The 4 reserved
  // units are not taken off here.
  expect(await shop.stockOf(rice)).toBe(48);
});
