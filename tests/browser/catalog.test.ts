import { expect, test, vi } from 'vitest';
import { Category } from '../../server/model/catalog/category.ts';
import { MeasurementUnit } from '../../server/model/catalog/measurementUnit.ts';
import { Product } from '../../server/model/catalog/product.ts';
import { aShop } from '../support/shop.ts';
import { visit } from '../support/visit.ts';

vi.setConfig({ testTimeout: 60_000 });

test('a product keeps its category and a unit that was switched off, whoever passes through the form', async () => {
  const { owner, company_id, products } = await aShop();
  const path = `/api/products/${products[0]}`;
  const { category_id } = await Category.create({ company_id, name: 'Granos' });
  const { unit_id } = await MeasurementUnit.create({
    company_id,
    name: 'Arroba',
    symbol: '@',
    code: 'arroba',
  });
  await owner.put(path, { category_id, inventory_unit_id: unit_id });
  await owner.put(`/api/measurement-units/${unit_id}`, { name: 'Arroba', symbol: '@', is_active: false });

  const page = await visit('/products', { person: owner });
  await page.route('**/api/categories/dropdown*', route => route.abort());
  await page.getByRole('button', { name: 'Editar' }).click();
  await page.getByLabel('SKU o codigo').focus();
  for (const _ of ['category', 'unit', 'cost']) await page.keyboard.press('Tab');
  await page.getByRole('button', { name: 'Actualizar Producto' }).click();
  await page.getByRole('dialog').waitFor({ state: 'hidden' });
  expect((await owner.get(path)).body.data).toMatchObject({ category_id, inventory_unit_id: unit_id });
});

test('a list of all products goes on for as long as somebody scrolls', async () => {
  const { owner, company_id } = await aShop();
  const names = Array.from({ length: 120 }, (_, index) => `Producto ${index + 1}`);
  await Product.createMany(names.map(name => ({ company_id, name })));
  const page = await visit('/products', { person: owner });
  await page.getByLabel('Mostrar').selectOption('Todos');
  const scrollOn = async () => {
    await page.mouse.wheel(0, 100_000);
    return page.getByRole('row').count();
  };
  await expect.poll(scrollOn, { timeout: 10_000 }).toBe(1 + 121);
});

test('a movement whose answer is lost is stored once, however often somebody presses', async () => {
  const { owner, location_id, products } = await aShop();
  const page = await visit('/stock-movements', { person: owner });
  await page.route('**/api/stockMovements', async route => {
    await route.fetch();
    await route.abort();
  });
  const dialog = page.getByRole('dialog');
  const store = () => dialog.getByRole('button', { name: 'Añadir Movimiento' }).click();
  const arrive = async (quantity: string) => {
    await page.getByRole('button', { name: 'Añadir Movimiento' }).first().click();
    await page.getByLabel('Tipo *').selectOption('ORDER_PURCHASE');
    await page.getByLabel('Producto *').selectOption(`${products[0]}`);
    await page.getByLabel('Ubicación *').selectOption(`${location_id}`);
    await page.getByLabel('Cantidad *').fill(quantity);
    await store();
  };
  await arrive('5');
  await page.getByText('No pudimos conectar con el servidor').first().waitFor();
  await page.unroute('**/api/stockMovements');
  await page.getByLabel('Cantidad *').fill('6');
  await store();
  await page.getByText('El primer intento sí quedó guardado').first().waitFor();
  await page.getByLabel('Cantidad *').fill('5');
  await store();
  await dialog.waitFor({ state: 'hidden' });
  await arrive('5');
  await dialog.waitFor({ state: 'hidden' });
  const { body } = await owner.get('/api/stockMovements');
  expect(body.data).toMatchObject([{ quantity: 5 }, { quantity: 5 }]);
});

test('goods do not arrive with half an expiry date', async () => {
  const { owner, location_id, products } = await aShop();
  const page = await visit('/stock-movements', { person: owner });
  await page.getByRole('button', { name: 'Añadir Movimiento' }).first().click();
  await page.getByLabel('Tipo *').selectOption('ORDER_PURCHASE');
  await page.getByLabel('Producto *').selectOption(`${products[0]}`);
  await page.getByLabel('Ubicación *').selectOption(`${location_id}`);
  await page.getByLabel('Cantidad *').fill('2,5');
  const store = () => page.getByRole('dialog').getByRole('button', { name: 'Añadir Movimiento' }).click();
  const expiry = page.getByLabel('Fecha de vencimiento');
  await expiry.pressSequentially('1212');
  await store();
  await page.getByText('Escribe la fecha completa').waitFor();
  await expiry.fill('2027-12-12');
  await store();
  await page.getByRole('dialog').waitFor({ state: 'hidden' });
  const { body } = await owner.get('/api/stockMovements');
  expect(body.data).toMatchObject([{ quantity: 2.5, expiration_date: '2027-12-12' }]);
});
