import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { Role } from '../../server/model/access/role.ts';
import { aShop } from '../support/shop.ts';
import { visit } from '../support/visit.ts';
import { comeBack } from '../support/waiter.ts';

const { owner, company_id, location_id, cash, products } = await aShop();
await Role.create({ name: 'ayudante', company_id });

test('whoever hires somebody is warned of a role that allows nothing, and of a cashier without a place', async () => {
  const page = await visit('/users', { person: owner });
  await page.getByRole('button', { name: 'Añadir Usuario' }).click();
  const role = page.getByLabel('Rol', { exact: true });
  const warning = page.getByText('El rol ayudante no tiene permisos');
  await role.selectOption('ayudante');
  await warning.waitFor();
  await role.selectOption('cashier');
  await warning.waitFor({ state: 'detached' });
  const noTill = page.getByText('esta persona no verá ninguna caja');
  await noTill.waitFor();
  await page.getByLabel('Puntos visibles').selectOption('Counter');
  await noTill.waitFor({ state: 'detached' });
});

test('a code that another product has is marked in its field, in both languages', async () => {
  await owner.post('/api/products', { name: 'Arroz', sku: 'ARR-1' });
  const page = await visit('/products', { person: owner });
  for (const [add, name, code, save, fault] of [
    ['Añadir Producto', 'Nombre del producto *', 'SKU o codigo', 'Crear Producto', 'SKU Duplicado'],
    ['Add Product', 'Product name *', 'SKU or code', 'Create Product', 'Duplicate SKU'],
  ] as const) {
    await page.getByRole('button', { name: add }).first().click();
    await page.getByLabel(name).fill('Frijol');
    await page.getByLabel(code).fill('ARR-1');
    await page.getByRole('button', { name: save }).click();
    await expect.poll(() => page.getByLabel(code).getAttribute('aria-invalid')).toBe('true');
    await page.getByRole('dialog').getByText(fault).waitFor();
    await page.evaluate(() => localStorage.setItem('language', 'en'));
    await page.reload();
  }
});

const keyOf = async (path: string, record: object, key: string): Promise<string> =>
  `${path}/${(await owner.post(path, record)).body.data[key]}`;

const registers = [{ name: 'Cajón', payment_method_ids: [cash] }];
const terminal = { location_id, terminal_name: 'Caja 1', registers };
const offer = { product_id: products[0], quantity: 2, unit_price: 900 };
const role = { name: 'mostrador', permissions: ['products.read'] };

test.each([
  {
    record: 'a role',
    path: await keyOf('/api/roles', role, 'role_id'),
    screen: '/roles',
    save: 'Actualizar Rol',
    work: (page: Page) => page.getByLabel('Ventas · Crear').check(),
    meanwhile: { description: 'Por la tarde' },
    shown: ['Descripción', 'Por la tarde'],
    stored: { description: 'Por la tarde', permissions: [{}, {}] },
  },
  {
    record: 'a quotation',
    path: await keyOf('/api/quotations', { items: [offer] }, 'quotation_id'),
    screen: '/quotations',
    save: 'Guardar cotización',
    work: (page: Page) => page.getByLabel('Términos').fill('Pago de contado'),
    meanwhile: { items: [{ ...offer, quantity: 5 }] },
    shown: ['Línea 1 · Cantidad', '5'],
    stored: { terms: 'Pago de contado', items: [{ quantity: 5, unit_price: 900 }] },
  },
  {
    record: 'a terminal',
    path: await keyOf('/api/pos-cash/terminals', terminal, 'terminal_id'),
    screen: '/pos-terminals',
    save: 'Guardar',
    work: (page: Page) => page.getByLabel('Nombre de caja *').fill('Cajón del fondo'),
    meanwhile: { terminal_name: 'Caja de la entrada' },
    shown: ['Nombre del Terminal *', 'Caja de la entrada'],
    stored: { terminal_name: 'Caja de la entrada', registers: [{ name: 'Cajón del fondo' }] },
  },
  {
    record: 'the company',
    path: `/api/companies/${company_id}`,
    screen: '/organization-settings',
    save: 'Guardar Cambios',
    work: (page: Page) => page.getByLabel('Dirección').fill('Calle 10'),
    meanwhile: { phone: '300 123' },
    shown: ['Teléfono', '300 123'],
    stored: { phone: '300 123', address: 'Calle 10' },
  },
])('a refused change of $record loses neither what was typed nor what a colleague has stored', async form => {
  const { path, screen, save, work, meanwhile, shown, stored } = form;
  const page = await visit(screen, { person: owner });
  if (screen !== '/organization-settings') await page.getByRole('button', { name: 'Editar' }).first().click();
  await work(page);
  await owner.put(path, meanwhile);
  await comeBack(page);
  const [field = '', value] = shown;
  await expect.poll(() => page.getByLabel(field, { exact: true }).inputValue()).toBe(value);
  await page.route(`**${path}`, route =>
    route.request().method() === 'PUT'
      ? route.fulfill({ status: 400, json: { success: false, message: 'Hoy no' } })
      : route.fallback(),
  );
  const button = page.getByRole('button', { name: save, exact: true });
  await button.click();
  await page.getByText('Hoy no').waitFor();
  await page.unroute(`**${path}`);
  await button.click();
  await expect.poll(async () => (await owner.get(path)).body.data).toMatchObject(stored);
});
