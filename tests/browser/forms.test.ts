import { expect, test } from 'vitest';
import { Role } from '../../server/model/access/role.ts';
import { aShop } from '../support/shop.ts';
import { visit } from '../support/visit.ts';

const { owner } = await aShop();

test('whoever hires somebody is warned of a role that allows nothing, and of a cashier without a place', async () => {
  await Role.create({ name: 'ayudante', company_id: owner.user.company_id });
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
