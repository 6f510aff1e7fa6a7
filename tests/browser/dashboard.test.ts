import type { Page } from 'playwright-core';
import { beforeEach, expect, test } from 'vitest';
import { db } from '../../server/lib/database.ts';
import { findAccessibilityViolations } from '../support/browser.ts';
import { freezeClock } from '../support/clock.ts';
import { anOpenShop } from '../support/shop.ts';
import { visit } from '../support/visit.ts';

beforeEach(() => freezeClock());

const cardOf = (page: Page, title: string) =>
  page.locator('section').filter({ has: page.getByRole('heading', { name: title, exact: true }) });
const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).first().click();

test('the owner sees in the evening how the day, yesterday, the month and a single terminal went', async () => {
  const shop = await anOpenShop({ products: [{ name: 'Arroz', price: 1000, cost: 600 }] });
  const { owner, cash, location_id, session_id, products } = shop;
  const [rice = 0] = products;
  await shop.sell(rice, 5);
  const { now } = (await owner.get('/api/dashboard/admin/stats')).body.data;
  const today = now.slice(0, 10);
  const [yesterday = '', dayBefore] = [1, 2].map(days =>
    new Date(Date.parse(today) - days * 86_400_000).toISOString().slice(0, 10),
  );
  const { body } = await owner.post('/api/pos-cash/terminals', {
    ...{ location_id, terminal_name: 'Caja vacía' },
    registers: [{ name: 'Cajón', payment_method_ids: [cash] }],
  });
  expect(body.success).toBe(true);

  const page = await visit('/login', { person: owner, bypassCSP: true });
  await page.waitForURL('**/dashboard');
  await cardOf(page, 'Ventas del dia').getByText('$ 5.000').waitFor();
  await cardOf(page, 'Turno seleccionado').getByText(`Sesion #${session_id}`).waitFor();
  await cardOf(page, 'Metodos de pago').getByText(`Turno #${session_id} · Lidera Efectivo`).waitFor();
  expect(await findAccessibilityViolations(page)).toEqual([]);

  // A press on the column of a day selects that day, like its heading.
  await page
    .locator('.track > .day')
    .nth(1)
    .click({ position: { x: 4, y: 4 } });
  await expect.poll(() => page.getByLabel('Fecha puntual').inputValue()).toBe(dayBefore);

  // Open registers are shown on every day, not only on the day of their opening.
  await page.getByLabel('Fecha puntual').fill(yesterday);
  await cardOf(page, 'Ventas del dia').getByText('$ 0').waitFor();
  await cardOf(page, 'Cajas abiertas').getByText('1', { exact: true }).waitFor();
  await page.getByText('No hay turnos en este periodo').waitFor();

  await db.run('UPDATE pos_sales SET sale_date = ?', [`${today.slice(0, 7)}-01 09:00:00`]);
  await page.getByText('Mes', { exact: true }).first().click();
  await cardOf(page, 'Ventas del mes').getByText('$ 5.000').waitFor();
  await press(page, /En curso/);
  await cardOf(page, 'Metodos de pago')
    .getByText(`${today.slice(0, 7)} · Lidera Efectivo`)
    .waitFor();
  expect(await cardOf(page, 'Turno seleccionado').count()).toBe(0);
  await press(page, /En curso/);
  await cardOf(page, 'Metodos de pago').getByText(`Turno #${session_id} · Lidera Efectivo`).waitFor();
  await press(page, 'Ver todo el periodo');
  await cardOf(page, 'Metodos de pago')
    .getByText(`${today.slice(0, 7)} · Lidera Efectivo`)
    .waitFor();
  await page.getByLabel('Mes', { exact: true }).last().selectOption({ index: 1 });
  await cardOf(page, 'Ventas del mes').getByText('$ 0').waitFor();
  await page.getByLabel('Mes', { exact: true }).last().selectOption({ index: 0 });

  await press(page, 'Puntos y terminales');
  await page.getByRole('dialog').getByRole('checkbox', { name: 'Caja 1' }).uncheck();
  await press(page, 'Aplicar filtros');
  await cardOf(page, 'Ventas del mes').getByText('$ 0').waitFor();
  await page.reload();
  await cardOf(page, 'Cajas abiertas').getByText('0', { exact: true }).waitFor();

  // A selection that can no longer be changed, because one terminal is left, limits no figures.
  await db.run("UPDATE pos_terminals SET status = 'INACTIVE' WHERE terminal_id = ?", [shop.terminal_id]);
  await page.reload();
  await cardOf(page, 'Cajas abiertas').getByText('1', { exact: true }).waitFor();
  expect(await page.getByRole('button', { name: 'Caja vacía' }).count()).toBe(0);

  // While the places cannot be read, the selection is named.
  await db.run("UPDATE pos_terminals SET status = 'ACTIVE' WHERE terminal_id = ?", [shop.terminal_id]);
  await page.route('**/dropdown/all*', route => route.abort());
  await page.reload();
  await page.getByRole('button', { name: '1 terminal' }).waitFor();
});

test('while another period loads, the figures of the earlier one are faded', async () => {
  const shop = await anOpenShop();
  await shop.sell(shop.products[0] ?? 0, 5);
  const page = await visit('/dashboard', { person: shop.owner });
  const sold = cardOf(page, 'Ventas del dia');
  await sold.getByText('$ 5.000').waitFor();
  const opacity = () => sold.evaluate(card => getComputedStyle(card).opacity);
  expect(await opacity()).toBe('1');
  await page.route(/type=month/, () => {});
  await page.getByText('Mes', { exact: true }).first().click();
  await expect.poll(opacity).toBe('0.4');
  await page.getByText('Dia', { exact: true }).first().click();
  await expect.poll(opacity).toBe('1');

  await page.route(/type=range/, route => route.fulfill({ status: 500, json: {} }));
  await page.getByText('Rango', { exact: true }).first().click();
  await page.getByText('Fallo al cargar las estadísticas del panel de control.').waitFor();
  await expect.poll(opacity).toBe('1');
});
