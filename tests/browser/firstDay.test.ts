import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { barriersOf, find, openBrowser, openServer } from '../support/browser.ts';

/** The client as somebody sees it who has never been here. */
async function openClient(viewport: { width: number; height: number }) {
  // The page allows no scripts but its own; those that look for barriers are ours.
  const context = await openBrowser({ viewport, bypassCSP: true });
  const page = await context.newPage();
  await page.goto(`http://127.0.0.1:${await openServer()}`);
  return page;
}

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last().click();
const fill = (page: Page, label: string, text: string) =>
  page.getByLabel(label, { exact: true }).last().fill(text);

async function register(page: Page) {
  await press(page, 'Iniciar sesión');
  await press(page, 'Crear empresa');
  await fill(page, 'Nombre Completo', 'María Rojas');
  await fill(page, 'Nombre de Usuario', 'maria');
  await press(page, 'Siguiente');
  await fill(page, 'Nombre de la compañía', 'Tienda La Esquina');
  await press(page, 'Siguiente');
  await fill(page, 'Correo Electrónico', 'maria@esquina.example');
  await fill(page, 'Contraseña', 'secreto-1');
  await fill(page, 'Confirmar Contraseña', 'secreto-1');
  await press(page, 'Crear Cuenta');
  // The address changes before the form does.
  await page.getByRole('heading', { name: 'Bienvenido/a de Nuevo' }).waitFor();
  await fill(page, 'Correo Electrónico', 'maria@esquina.example');
  await fill(page, 'Contraseña', 'secreto-1');
  await press(page, 'Iniciar Sesión');
  await page.getByRole('heading', { name: 'Panel de Control' }).waitFor();
}

async function openMenuEntry(page: Page, name: string) {
  const menu = page.getByRole('button', { name: 'Abrir menú', exact: true });
  if (await menu.isVisible()) await menu.click();
  await page.getByRole('link', { name, exact: true }).click();
}

async function furnish(page: Page) {
  await openMenuEntry(page, 'Métodos de Pago');
  await press(page, 'Añadir Método de Pago');
  await fill(page, 'Nombre', 'Efectivo');
  await press(page, 'Crear');
  await page.getByRole('cell', { name: 'Efectivo' }).first().waitFor();

  await openMenuEntry(page, 'Productos');
  await press(page, 'Añadir Producto');
  await fill(page, 'Nombre del producto *', 'Arroz blanco 1 kg');
  await fill(page, 'Costo', '2.900');
  await fill(page, 'Precio de venta', '4.600');
  await press(page, 'Crear Producto');
  await page.getByText('Arroz blanco 1 kg').waitFor();

  await openMenuEntry(page, 'Terminales POS');
  await press(page, 'Añadir Terminal');
  await press(page, 'Crear punto');
  await fill(page, 'Nombre del punto *', 'Mostrador');
  await press(page, 'Crear Ubicación');
  await expect.poll(() => page.getByLabel('Nombre del Terminal *').inputValue()).toBe('POS Mostrador');
  expect(await page.getByText('La ubicación es obligatoria').count()).toBe(0);
  await page.getByLabel('Efectivo').check();
  await press(page, 'Guardar');
  await page.getByRole('heading', { name: 'POS Mostrador' }).waitFor();

  await openMenuEntry(page, 'Movimiento de Stock');
  await press(page, 'Añadir Movimiento');
  await page.getByLabel('Tipo *').selectOption({ label: 'Stock Inicial' });
  await find(page, 'Producto *', 'Arroz blanco 1 kg');
  await page.getByLabel('Ubicación *').selectOption({ label: 'Mostrador' });
  await fill(page, 'Cantidad *', '20');
  await press(page, 'Añadir Movimiento');
  await page.getByText('+20').waitFor();
}

/** Everybody can use what is on the screen, and it fits the window. */
async function expectRoomForAll(page: Page) {
  // The code of a screen may still be on its way.
  await expect.poll(() => barriersOf(page)).toEqual([]);
  const { width } = page.viewportSize() ?? {};
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(width);
}

async function openRegister(page: Page) {
  await openMenuEntry(page, 'Terminales POS');
  const [counter] = await Promise.all([page.waitForEvent('popup'), press(page, 'Iniciar Sesión')]);
  await fill(counter, 'Caja principal · Base', '50.000');
  await counter.getByRole('dialog').getByRole('button', { name: 'Abrir caja' }).click();
  await counter.getByRole('dialog').waitFor({ state: 'hidden' });
  return counter;
}

test('a new shop registers, sells its first rice and counts its drawer', async () => {
  const page = await openClient({ width: 1280, height: 800 });
  await register(page);
  await furnish(page);
  const counter = await openRegister(page);
  // Whoever is signed in sells, whatever the address says.
  await counter.goto(`${counter.url()}&userId=999`);

  const rice = counter.getByRole('button', { name: /Arroz blanco/ });
  await rice.click();
  await rice.click();
  await expectRoomForAll(counter);
  await press(counter, 'Cobrar pedido $ 9.200');
  await counter
    .getByRole('dialog')
    .getByRole('button', { name: /^Cobrar/ })
    .click();
  await fill(counter, 'Recibido para cambio', '10.000');
  await expect.poll(() => counter.getByRole('dialog').textContent()).toMatch(/Cambio\$\s800/);
  await counter
    .getByRole('dialog')
    .getByRole('button', { name: /^Cobrar/ })
    .click();
  const receipt = counter.getByRole('article');
  await receipt.waitFor();
  await expectRoomForAll(counter);
  expect(await receipt.textContent()).toMatch(/Cajero: María Rojas.*Arroz blanco 1 kg2.*TOTAL:9\.200/);
  await press(counter, 'Cerrar');

  await press(counter, 'Cerrar caja');
  await counter.getByRole('row', { name: /Totales \$\s50\.000 \$\s9\.200 \$\s9\.200 \$\s0/ }).waitFor();
  // With keys: the count takes the place of the amount that stood there.
  await counter.getByLabel('Caja principal · Efectivo · Valor que tiene').focus();
  await counter.keyboard.type('9.100');
  await counter.getByRole('row', { name: /Totales .* falta \$\s100/ }).waitFor();
  await counter.getByRole('dialog').getByRole('button', { name: 'Cerrar caja' }).click();
  await counter.getByRole('button', { name: 'Abrir caja' }).first().waitFor();
  for (const entry of [
    'Productos',
    'Clientes',
    'Métodos de Pago',
    'Movimiento de Stock',
    'Panel de Control',
  ]) {
    await openMenuEntry(page, entry);
    await page.getByRole('heading', { level: 1 }).waitFor();
    await expectRoomForAll(page);
  }
});

test('two windows of one counter share its accounts', async () => {
  const page = await openClient({ width: 1280, height: 800 });
  await register(page);
  await furnish(page);
  const left = await openRegister(page);
  const right = await page.context().newPage();
  await right.goto(left.url());

  await left.getByRole('button', { name: /Arroz blanco/ }).click();
  await right.getByRole('listitem').filter({ hasText: 'Arroz blanco' }).waitFor();
  await press(right, 'Crear mesa');
  await right.getByRole('button', { name: /Arroz blanco/ }).click();
  await left.getByRole('button', { name: 'Mesas' }).getByText('2').waitFor();

  // Whoever charges closes the account that was charged, in both windows.
  await left.getByRole('button', { name: /^Cobrar pedido/ }).click();
  await left
    .getByRole('dialog')
    .getByRole('button', { name: /^Cobrar/ })
    .click();
  await left
    .getByRole('dialog')
    .getByRole('button', { name: /^Cobrar/ })
    .click();
  await left.getByRole('article').waitFor();
  await right.getByRole('button', { name: 'Mesas' }).getByText('1').waitFor();
  await right.getByRole('button', { name: 'Mesa 2', exact: true }).waitFor();
  expect(await right.getByRole('button', { name: 'Mesa 1', exact: true }).count()).toBe(0);
});

test('a charge whose answer is lost sells once, and the customer gets the receipt', async () => {
  const page = await openClient({ width: 390, height: 844 });
  await register(page);
  await furnish(page);
  const counter = await openRegister(page);
  await press(counter, 'Productos');
  await counter.getByRole('button', { name: /Arroz blanco/ }).click();
  await counter.keyboard.press('Escape');

  // The server stores the sale, and its answer never arrives.
  const sales: string[] = [];
  await counter.route('**/api/pos-cash/sales', async route => {
    const response = await route.fetch();
    sales.push((await response.json()).data.sale.invoice_number);
    await route.abort();
  });
  await counter.getByRole('button', { name: /^Cobrar pedido/ }).click();
  await counter
    .getByRole('dialog')
    .getByRole('button', { name: /^Cobrar/ })
    .click();
  await counter
    .getByRole('dialog')
    .getByRole('button', { name: /^Cobrar/ })
    .click();
  await counter.getByRole('article').waitFor();
  expect(sales).toHaveLength(1);
});
