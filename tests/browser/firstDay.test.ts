/*
 * Takes a new shop through its first day: registration, setup, one cash sale and the closing of
 * the register. Each helper builds on what the one before has stored, so their order is fixed: the
 * terminal needs the payment method, and the stock movement needs the product and the location.
 * Two pages of the same browser context take part, the portal and the counter window that
 * `openRegister` returns. The amounts follow from each other, so changing a price means changing
 * the later expectations too.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { findAccessibilityViolations, openServer, searchAndChoose } from '../support/browser.ts';
import { fillRegistration, fillSignIn, visit } from '../support/visit.ts';

/**
 * When a dialog repeats a name from the screen behind it, the later button in the document is
 * taken. 'Añadir Movimiento', for example, first opens the form and then stores it.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last().click();
const fill = (page: Page, label: string, text: string) =>
  page.getByLabel(label, { exact: true }).last().fill(text);

async function register(page: Page) {
  await press(page, 'Iniciar sesión');
  await press(page, 'Crear empresa');
  const account = await fillRegistration(page, 'Tienda La Esquina');
  // The URL changes before the form does.
  await page.getByRole('heading', { name: 'Bienvenido/a de Nuevo' }).waitFor();
  await fillSignIn(page, account);
  await page.getByRole('heading', { name: 'Panel de Control' }).waitFor();
}

async function openMenuEntry(page: Page, name: string) {
  const menu = page.getByRole('button', { name: 'Abrir menú', exact: true });
  // `isVisible` answers at once instead of waiting. Where the menu button is not shown, the link
  // is pressed directly.
  if (await menu.isVisible()) await menu.click();
  await page.getByRole('link', { name, exact: true }).click();
}

async function setUpShop(page: Page) {
  await openMenuEntry(page, 'Métodos de Pago');
  await press(page, 'Añadir Método de Pago');
  await fill(page, 'Nombre', 'Efectivo');
  await press(page, 'Crear');
  await page.getByRole('cell', { name: 'Efectivo' }).first().waitFor();

  await openMenuEntry(page, 'Productos');
  await press(page, 'Añadir Producto');
  await fill(page, 'Nombre del producto *', 'Arroz blanco 1 kg');
  // The dot separates thousands: this is 2900, and the selling price below is 4600.
  await fill(page, 'Costo', '2.900');
  await fill(page, 'Precio de venta', '4.600');
  await press(page, 'Crear Producto');
  await page.getByText('Arroz blanco 1 kg').waitFor();

  await openMenuEntry(page, 'Terminales POS');
  await press(page, 'Añadir Terminal');
  // The location is created from within the terminal's form, which then has to continue with the
  // new place.
  await press(page, 'Crear punto');
  await fill(page, 'Nombre del punto *', 'Mostrador');
  await press(page, 'Crear Ubicación');
  // The new location 'Mostrador' also gives the terminal its name. The value is polled, because it
  // appears only after the location has been stored.
  await expect.poll(() => page.getByLabel('Nombre del Terminal *').inputValue()).toBe('POS Mostrador');
  expect(await page.getByText('La ubicación es obligatoria').count()).toBe(0);
  await page.getByLabel('Efectivo').check();
  await press(page, 'Guardar');
  await page.getByRole('heading', { name: 'POS Mostrador' }).waitFor();

  await openMenuEntry(page, 'Movimiento de Stock');
  await press(page, 'Añadir Movimiento');
  await page.getByLabel('Tipo *').selectOption({ label: 'Stock Inicial' });
  await searchAndChoose(page, 'Producto *', 'Arroz blanco 1 kg');
  await page.getByLabel('Ubicación *').selectOption({ label: 'Mostrador' });
  await fill(page, 'Cantidad *', '20');
  await press(page, 'Añadir Movimiento');
  await page.getByText('+20').waitFor();
}

/** Expects a page without accessibility violations and without horizontal scrolling. */
async function expectUsablePage(page: Page) {
  // The code of the screen may still be loading.
  await expect.poll(() => findAccessibilityViolations(page)).toEqual([]);
  const { width } = page.viewportSize() ?? {};
  // Content wider than the window would make `scrollWidth` larger than the viewport.
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(width);
}

async function openRegister(page: Page) {
  await openMenuEntry(page, 'Terminales POS');
  const signIn = page.getByRole('button', { name: 'Iniciar Sesión: ' });
  // The popup is awaited before the press can open it; the first result is the counter window.
  const [counter] = await Promise.all([page.waitForEvent('popup'), signIn.click()]);
  await fill(counter, 'Caja principal · Base', '50.000');
  await counter.getByRole('dialog').getByRole('button', { name: 'Abrir caja' }).click();
  await counter.getByRole('dialog').waitFor({ state: 'hidden' });
  return counter;
}

test('a new shop registers, sells its first rice and counts its drawer', async () => {
  // The content security policy would block the script that checks accessibility.
  const device = { viewport: { width: 1280, height: 800 }, bypassCSP: true };
  const page = await visit('/', { baseURL: `http://127.0.0.1:${await openServer()}`, ...device });
  await register(page);
  await setUpShop(page);
  const counter = await openRegister(page);
  // The sale belongs to the signed-in user, not to the one in the URL.
  await counter.goto(`${counter.url()}&userId=999`);

  const rice = counter.getByRole('button', { name: /^Arroz blanco/ });
  // The second press raises the quantity to 2, and 2 × 4.600 makes the 9.200 on the pay button.
  await rice.click();
  await rice.click();
  await expectUsablePage(counter);
  await press(counter, 'Cobrar pedido $ 9.200');
  await counter
    .getByRole('dialog')
    .getByRole('button', { name: /^Cobrar/ })
    .click();
  await fill(counter, 'Recibido para cambio', '10.000');
  // 10.000 received less 9.200 leaves 800. `\s` also accepts a non-breaking space after the
  // currency sign.
  await expect.poll(() => counter.getByRole('dialog').textContent()).toMatch(/Cambio\$\s800/);
  await counter
    .getByRole('dialog')
    .getByRole('button', { name: /^Cobrar/ })
    .click();
  const receipt = counter.getByRole('article');
  await receipt.waitFor();
  await expectUsablePage(counter);
  // `textContent` joins cells without spaces, so 'kg2' is the end of the product's name followed
  // by the quantity. The cashier is still Rosa Díaz, despite the `userId` in the URL.
  expect(await receipt.textContent()).toMatch(/Cajero: Rosa Díaz.*Arroz blanco 1 kg2.*TOTAL:9\.200/);
  await press(counter, 'Cerrar');

  await press(counter, 'Cerrar caja');
  await counter.getByRole('row', { name: /Totales \$\s50\.000 \$\s9\.200 \$\s9\.200 \$\s0/ }).waitFor();
  // Typing into the focused field replaces its amount.
  await counter.getByLabel('Caja principal · Efectivo · Valor que tiene').focus();
  // This is 100 less than the 9.200 sold, so 100 has to be reported as missing. The base of 50.000
  // is not part of this count.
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
    // Back in the portal page, which has stayed signed in while the counter was in use.
    await openMenuEntry(page, entry);
    await page.getByRole('heading', { level: 1 }).waitFor();
    await expectUsablePage(page);
  }
});
