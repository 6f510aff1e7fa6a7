import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { build, preview } from 'vite';
import { beforeAll, expect, test } from 'vitest';
import { findAccessibilityViolations, openBrowser } from '../support/browser.ts';
import { directory } from '../support/directory.ts';
import { ROOT } from '../support/root.ts';

let page: Page;
let address = '';

beforeAll(async () => {
  const options = {
    configFile: join(ROOT, 'vite.config.ts'),
    root: join(ROOT, 'tests/showcase'),
    logLevel: 'error',
    build: { outDir: join(directory, 'showcase') },
    preview: { port: 0 },
  } as const;
  await build(options);
  const server = await preview(options);
  address = server.resolvedUrls?.local[0] ?? '';
  return () => server.close();
});

async function openControls(width: number, height: number) {
  const context = await openBrowser({ viewport: { width, height } });
  page = await context.newPage();
  await page.goto(address);
  await page.getByRole('heading', { name: 'Controles' }).waitFor();
}

const button = (name: string) => page.getByRole('button', { name, exact: true });
const expectFocus = (element: Locator) =>
  expect.poll(() => element.evaluate(element => element === document.activeElement)).toBe(true);

async function leaveDialog() {
  const dialog = page.locator('[role=dialog], [role=alertdialog]');
  await dialog.and(page.locator(':focus-within')).waitFor();
  await page.keyboard.press('Escape');
  await dialog.waitFor({ state: 'detached' });
}

test.each([
  [1280, 800],
  [390, 844],
])('the controls are accessible at %i × %i, and fit the window', async (width, height) => {
  await openControls(width, height);
  expect(await findAccessibilityViolations(page)).toEqual([]);
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(width);
  await button('Formulario').click();
  await page.getByRole('dialog').waitFor();
  expect(await findAccessibilityViolations(page)).toEqual([]);
});

test('a dialog takes the focus and gives it back', async () => {
  await openControls(1280, 800);
  for (const name of ['Formulario', 'Confirmación', 'Detalles']) {
    await button(name).focus();
    await page.keyboard.press('Enter');
    await leaveDialog();
    await expectFocus(button(name));
  }
});

test.each([
  ['a press outside', () => page.mouse.click(5, 5)],
  ['Escape', () => page.keyboard.press('Escape')],
])('%s closes a form only while it is unchanged', async (_, leave) => {
  await openControls(1280, 800);
  await page.clock.install();
  const tryToLeave = async () => {
    // Right after the dialog has opened, a press is ignored as part of a double click.
    await page.clock.fastForward(1000);
    await leave();
  };
  await button('Formulario').click();
  await tryToLeave();
  await page.getByRole('dialog').waitFor({ state: 'detached' });

  await button('Formulario').click();
  await page.getByLabel('Nombre', { exact: true }).fill('Panela');
  await tryToLeave();
  await button('Cancelar').click();
  await page.getByRole('dialog').waitFor({ state: 'detached' });
});

test('a press outside a dialog that has just opened is ignored, and the next one closes it', async () => {
  await openControls(1280, 800);
  await page.clock.install();
  await page.clock.pauseAt(Date.now() + 60_000);
  await button('Formulario').click();
  await page.clock.runFor(100);
  await page.mouse.click(5, 5);
  expect(await page.getByRole('dialog').count()).toBe(1);
  await page.clock.runFor(1000);
  // The system clock is set back meanwhile.
  await page.clock.setSystemTime(0);
  await page.mouse.click(5, 5);
  await page.getByRole('dialog').waitFor({ state: 'detached' });
});

test('a form can be written in as soon as it opens', async () => {
  await openControls(1280, 800);
  await button('Formulario').press('Enter');
  await expectFocus(page.getByLabel('Nombre', { exact: true }));
});

test('a dialog that scrolls shows the control with the focus, and the note below it', async () => {
  const isShown = (element: Locator) =>
    element.evaluate(element => {
      const { left, top, bottom } = element.getBoundingClientRect();
      return [top + 2, bottom - 2].every(y => element.contains(document.elementFromPoint(left + 2, y)));
    });
  await openControls(390, 450);
  await button('Formulario').press('Enter');
  for (const key of ['Tab', 'Tab']) await page.keyboard.press(key);
  await expect.poll(() => isShown(page.getByText('Con impuestos.'))).toBe(true);

  // Everything scrolls in the lowest windows, the first and the last button of the dialog included.
  await page.setViewportSize({ width: 390, height: 250 });
  await button('Crear Producto').focus();
  await page.keyboard.press('Tab');
  await expectFocus(button('Cerrar'));
  await expect.poll(() => isShown(button('Cerrar').locator('svg'))).toBe(true);
});

test('lists, pages and rows can be used with the keyboard alone', async () => {
  await openControls(390, 844);
  const unit = page.getByLabel('Unidad base de inventario');
  await unit.focus();
  await page.keyboard.press('U');
  expect(await unit.inputValue()).toBe('Unidad (und)');

  await button('Siguiente').focus();
  await page.keyboard.press('Enter');
  await page.getByText('6 / 10').waitFor();

  const actions = page.locator('tr', { hasText: 'Ana Lucía' }).getByRole('button', { name: 'Acciones' });
  const descriptionId = await actions.getAttribute('aria-describedby');
  expect(await page.locator(`[id="${descriptionId}"]`).textContent()).toContain('Ana Lucía Benavides');
  await actions.focus();
  await page.keyboard.press('Enter');
  await page.locator('[role=menuitem]:focus').waitFor();
  await page.keyboard.press('ArrowDown');
  await page.locator('[role=menuitem]:focus', { hasText: 'Eliminar' }).waitFor();
  await page.keyboard.press('Enter');
  await page.getByText('¿Seguro que quieres eliminar Ana Lucía Benavides?').waitFor();
  await leaveDialog();
  await expectFocus(actions);
});

test('a search field finds one of many options by its words, with keys or mouse, and renders few of them', async () => {
  await openControls(1280, 800);
  const field = page.getByRole('combobox', { name: 'Producto' });
  const options = page.getByRole('listbox').getByRole('option');
  await field.click();
  await expect.poll(() => options.count()).toBe(50);
  await field.fill('cafe 1999');
  await expect
    .poll(() => options.allInnerTexts())
    .toEqual([
      'Café molido 1999 g',
      'Café molido 11999 g',
      ...Array.from({ length: 10 }, (_, digit) => `Café molido 1999${digit} g`),
    ]);
  expect(await findAccessibilityViolations(page)).toEqual([]);
  for (const key of ['ArrowDown', 'ArrowDown', 'Enter']) await page.keyboard.press(key);
  expect(await field.inputValue()).toBe('Café molido 19990 g');

  await field.fill('nada');
  await page.getByText('Nada coincide').waitFor();
  await page.keyboard.press('Escape');
  expect(await field.inputValue()).toBe('Café molido 19990 g');
  await field.fill('molido 7 g');
  await options.first().click();
  expect(await field.inputValue()).toBe('Café molido 7 g');
  await field.fill('');
  await page.keyboard.press('Tab');
  expect(await field.inputValue()).toBe('');
});

test('leaving a list with the keyboard selects the highlighted option, unless the user only looked at it', async () => {
  await openControls(1280, 800);
  const field = page.getByRole('combobox', { name: 'Producto' });
  const first = page.getByRole('listbox').getByRole('option').first();
  const list = page.getByRole('dialog', { name: 'Producto' });
  const goOn = async (key = 'Tab') => {
    await page.keyboard.press(key);
    await list.waitFor({ state: 'detached' });
    return field.inputValue();
  };
  await field.click();
  for (const key of ['ArrowDown', 'ArrowDown']) await page.keyboard.press(key);
  expect(await goOn()).toBe('Café molido 2 g');
  for (const key of ['Enter', 'Tab']) {
    await field.click();
    expect(await goOn(key)).toBe('Café molido 2 g');
  }

  // If all options fit, the list is not scrolled, whatever its position was before.
  await field.click();
  await list.evaluate(element => element.scrollTo(0, element.scrollHeight));
  await field.pressSequentially('molido 1');
  await expect.poll(() => first.innerText()).toBe('Café molido 1 g');
  await expect.poll(() => list.evaluate(element => element.scrollTop)).toBe(0);
  expect(await goOn()).toBe('Café molido 1 g');
});
