import type { Locator } from 'playwright-core';
import { expect, test } from 'vitest';
import { Category } from '../../server/model/catalog/category.ts';
import { MeasurementUnit } from '../../server/model/catalog/measurementUnit.ts';
import { Product } from '../../server/model/catalog/product.ts';
import { PaymentMethod } from '../../server/model/sales/paymentMethod.ts';
import { linesOfWord, searchAndChoose } from '../support/browser.ts';
import { anOpenShop, aShop } from '../support/shop.ts';
import { press, visit } from '../support/visit.ts';

test('a product keeps its category and an inactive unit when the user tabs through the form', async () => {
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

  await page.goto('/categories');
  await page.getByRole('button', { name: 'Eliminar' }).click();
  await page.getByRole('alertdialog').getByText('1 producto queda sin categoría.').waitFor();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Eliminar' }).click();
  // The focused button was removed with its row, so the heading gets the focus.
  await page.locator('h1:focus').waitFor();
});

test('a product in stock cannot become a service, and others keep their unit when the type is changed back', async () => {
  const { owner, products } = await aShop({ products: [{ name: 'Vino', stock: 0 }, { name: 'Arroz' }] });
  const path = `/api/products/${products[0]}`;
  const { inventory_unit_id } = (await owner.put(path, { unit: 'l' })).body.data;
  const page = await visit('/products', { person: owner });
  const edit = (name: string) =>
    page.getByRole('row').filter({ hasText: name }).getByRole('button', { name: 'Editar' }).click();
  await edit('Vino');
  await page.getByText('Servicio', { exact: true }).click();
  await page.getByLabel('Unidad de cobro').waitFor();
  await page.getByText('Producto físico').click();
  await page.getByLabel('Notas').fill('Tinto');
  await press(page, 'Actualizar Producto');
  await page.getByRole('dialog').waitFor({ state: 'hidden' });
  expect((await owner.get(path)).body.data).toMatchObject({ description: 'Tinto', inventory_unit_id });

  await edit('Arroz');
  await page.getByText('registra antes la salida de sus existencias').waitFor();
  expect(await page.getByRole('radio', { name: 'Servicio', exact: true }).isDisabled()).toBe(true);
});

test('the price of a service is changed in its own form', async () => {
  const { owner } = await aShop({ products: [] });
  const service = { name: 'Corte', item_type: 'service', selling_price: 15_000 };
  const { product_id } = (await owner.post('/api/products', service)).body.data;
  const page = await visit('/products', { person: owner });
  await page.getByRole('button', { name: 'Editar' }).click();
  await page.getByLabel('Precio de venta').fill('18.000');
  await press(page, 'Actualizar Producto');
  await page.getByRole('cell', { name: '$ 18.000' }).waitFor();
  const { data } = (await owner.get(`/api/products/${product_id}`)).body;
  expect(data).toMatchObject({ ...service, unit: 'servicio', selling_price: 18_000 });
  expect(await page.getByRole('button', { name: 'Presentaciones' }).count()).toBe(0);
});

test('a list stays where it is when a product far down is deleted', async () => {
  const names = Array.from({ length: 45 }, (_, index) => ({ name: `Producto ${index}`, stock: 0 }));
  const { owner } = await aShop({ products: names });
  const page = await visit('/products', { person: owner });
  await page.getByLabel('Mostrar').selectOption('Todos');
  const row = page.getByRole('row').filter({ hasText: 'Producto 5 ' });
  await row.getByRole('button', { name: 'Eliminar' }).click();
  const place = await page.evaluate(() => scrollY);
  await page.getByRole('alertdialog').getByRole('button', { name: 'Eliminar' }).click();
  await page.locator('h1:focus').waitFor();
  expect([place > 1000, await page.evaluate(() => scrollY)]).toEqual([true, place]);
});

/** EXIF header of a photo taken in portrait orientation: the image has to be rotated. */
const EXIF_PORTRAIT = Buffer.from(
  'ffe1002245786966' + '00004d4d002a00000008000101120003000000010006000000000000',
  'hex',
);

test('a large picture is stored small, upright and as it looks', async () => {
  const { owner, products } = await aShop();
  const page = await visit('/products', { person: owner });
  const store = async (type: string, turn = Buffer.alloc(0)) => {
    const picture = await page.evaluate(type => {
      const canvas = Object.assign(document.createElement('canvas'), { width: 1280, height: 640 });
      const context = canvas.getContext('2d') as CanvasRenderingContext2D;
      // One part is random noise, so that the file is large. The rest is transparent.
      const points = context.createImageData(640, 320);
      points.data.forEach((_, index, all) => {
        all[index] = index % 4 === 3 ? 255 : Math.random() * 256;
      });
      context.putImageData(points, 0, 0);
      return canvas.toDataURL(type, 1).split(',')[1] ?? '';
    }, type);
    const bytes = Buffer.from(picture, 'base64');
    const buffer = Buffer.concat([bytes.subarray(0, 2), turn, bytes.subarray(2)]);
    await page.getByRole('button', { name: 'Editar' }).click();
    await page.locator('input[type=file]').setInputFiles({ name: 'arroz', mimeType: type, buffer });
    await page.getByRole('button', { name: 'Actualizar Producto' }).click();
    await page.getByRole('dialog').waitFor({ state: 'hidden' });
    const { image } = (await owner.get(`/api/products/${products[0]}`)).body.data;
    const stored = await page.evaluate(async address => {
      const blob = await (await fetch(address)).blob();
      const { width, height } = await createImageBitmap(blob);
      return { type: blob.type, size: blob.size, sides: [width, height] };
    }, image);
    expect(stored.size).toBeLessThan(buffer.length / 2);
    return [stored.type, ...stored.sides];
  };
  expect(await store('image/jpeg', EXIF_PORTRAIT)).toEqual(['image/jpeg', 320, 640]);
  expect(await store('image/png')).toEqual(['image/png', 640, 320]);
});

test('when two users change a product at once, the changes of both are kept', async () => {
  const { owner, products } = await aShop();
  const path = `/api/products/${products[0]}`;
  const page = await visit('/products', { person: owner });
  await page.getByRole('button', { name: 'Editar' }).click();
  await page.getByLabel('Notas').fill('De la cosecha nueva');
  await owner.put(path, { selling_price: 1200, sku: 'ARROZ-1' });
  await page.getByRole('button', { name: 'Actualizar Producto' }).click();
  await page.getByRole('dialog').waitFor({ state: 'hidden' });
  const { body } = await owner.get(path);
  expect(body.data).toMatchObject({
    description: 'De la cosecha nueva',
    selling_price: 1200,
    sku: 'ARROZ-1',
  });
});

/** Simulates a busy browser, whose IntersectionObserver reports several entries at once, the newest last. */
function delayIntersections() {
  window.IntersectionObserver = class extends IntersectionObserver {
    constructor(tell: IntersectionObserverCallback, options?: IntersectionObserverInit) {
      const before = { isIntersecting: false } as IntersectionObserverEntry;
      super((places, observer) => tell([before, ...places], observer), options);
    }
  };
}

test('the list of all products loads more pages while the user scrolls', async () => {
  const { owner, company_id } = await aShop();
  const names = Array.from({ length: 120 }, (_, index) => `Producto ${index + 1}`);
  await Product.createMany(names.map(name => ({ company_id, name })));
  const page = await visit('/products', { person: owner, shell: delayIntersections });
  const pages: string[] = [];
  page.on('request', request => {
    if (/products\?.*limit=100&/.test(request.url())) pages.push(request.url());
  });
  await page.getByLabel('Mostrar').selectOption('Todos');
  await page.getByText('Producto 120').waitFor();
  expect(pages).toHaveLength(1);
  const scrollOn = async () => {
    await page.mouse.wheel(0, 100_000);
    return page.getByRole('row').count();
  };
  await expect.poll(scrollOn).toBe(1 + 121);
});

test('a stock movement whose response was lost is stored once, and the next one is stored, too', async () => {
  const { owner, location_id } = await aShop();
  const page = await visit('/stock-movements', { person: owner });
  await page.route('**/api/stockMovements', async route => {
    await route.fetch();
    await route.abort();
  });
  const dialog = page.getByRole('dialog');
  const arrive = async (quantity: string) => {
    await page.getByRole('button', { name: 'Añadir Movimiento' }).first().click();
    await page.getByLabel('Tipo *').selectOption('ORDER_PURCHASE');
    await searchAndChoose(page, 'Producto *', 'Arroz');
    await page.getByLabel('Ubicación *').selectOption(`${location_id}`);
    await page.getByLabel('Cantidad *').fill(quantity);
    await dialog.getByRole('button', { name: 'Añadir Movimiento' }).click();
  };
  await arrive('5');
  await dialog.waitFor({ state: 'hidden' });
  await page.unroute('**/api/stockMovements');
  await arrive('5');
  await dialog.waitFor({ state: 'hidden' });
  const { body } = await owner.get('/api/stockMovements');
  expect(body.data).toMatchObject([{ quantity: 5 }, { quantity: 5 }]);
});

test('an incomplete expiry date is refused, and a complete one is shown however distant it is', async () => {
  const { owner, location_id } = await aShop();
  const page = await visit('/stock-movements', { person: owner });
  await page.getByRole('button', { name: 'Añadir Movimiento' }).first().click();
  await page.getByLabel('Tipo *').selectOption('ORDER_PURCHASE');
  await searchAndChoose(page, 'Producto *', 'Arroz');
  await page.getByLabel('Ubicación *').selectOption(`${location_id}`);
  await page.getByLabel('Cantidad *').fill('2,5');
  const store = () => page.getByRole('dialog').getByRole('button', { name: 'Añadir Movimiento' }).click();
  const expiry = page.getByLabel('Fecha de vencimiento');
  await expiry.pressSequentially('1212', { delay: 100 });
  await store();
  await page.getByText('Escribe la fecha completa').waitFor();
  await expiry.fill('2099-12-12');
  await store();
  await page.getByRole('dialog').waitFor({ state: 'hidden' });
  const { body } = await owner.get('/api/stockMovements');
  expect(body.data).toMatchObject([{ quantity: 2.5, expiration_date: '2099-12-12' }]);
  await page.goto('/products');
  await page.getByRole('row', { name: 'Arroz' }).getByText('Vigente').waitFor();
});

test('the first presentation is the unit of the product, and the price of larger ones follows their size until it is typed', async () => {
  const { owner, products } = await aShop({ products: [{ price: 1500 }] });
  await owner.put(`/api/products/${products[0]}`, { unit: 'lb' });
  const page = await visit('/products', { person: owner });
  await page.getByRole('button', { name: 'Presentaciones' }).click();
  const add = async (name: string, size: string) => {
    await page.getByRole('button', { name: 'Agregar presentación fija' }).click();
    await page.getByLabel('Nombre').last().fill(name);
    await page.getByLabel('Equivalencia').last().fill(size);
  };
  await add('Arroba', '25');
  await page.getByText('Vender 1 descuenta 25 del inventario.').waitFor();
  await add('Bulto', '100');
  await page.getByLabel('Precio de venta').last().fill('');
  await page.getByRole('button', { name: 'Guardar presentaciones' }).click();
  await page.getByText('Este campo es obligatorio').waitFor();
  await page.getByLabel('Precio de venta').last().fill('170.000');
  await page.getByLabel('Equivalencia').last().fill('125');
  await page.getByRole('button', { name: 'Guardar presentaciones' }).click();
  await page.getByRole('dialog').waitFor({ state: 'hidden' });
  const { body } = await owner.get(`/api/product-presentations/by-product/${products[0]}`);
  expect(body.data).toMatchObject([
    {
      name: 'Libra',
      equivalence_units: 1,
      sale_price: 1500,
      is_default: true,
      presentationUnit: { symbol: 'lb' },
    },
    { name: 'Arroba', equivalence_units: 25, sale_price: 37_500 },
    { name: 'Bulto', equivalence_units: 125, sale_price: 170_000 },
  ]);

  // Proposed prices follow that of the product. The form lists the presentations that keep their prices.
  const save = page.getByRole('button', { name: 'Actualizar Producto' });
  const readPrices = async () => {
    await save.click();
    await page.getByRole('dialog').waitFor({ state: 'hidden' });
    const { body } = await owner.get(`/api/product-presentations/by-product/${products[0]}`);
    return body.data.map((each: Record<string, number>) => each.sale_price);
  };
  await page.getByRole('button', { name: 'Editar' }).click();
  await page.getByText(/conservan su precio: Bulto \(\$\s170\.000\)$/).waitFor();
  await page.getByLabel('Precio de venta').fill('0,004');
  await save.click();
  await page.getByText('Usa dos decimales como máximo.').waitFor();
  await page.getByLabel('Precio de venta').fill('1.800,50');
  await page.getByText(/cambian de precio: Libra \(\$\s1\.800,50\), Arroba \(\$\s45\.012,50\)\./).waitFor();
  expect(await readPrices()).toEqual([1800.5, 45_012.5, 170_000]);

  await page.getByRole('button', { name: 'Editar' }).click();
  await page.getByLabel('Unidad base de inventario').selectOption('Unidad (und)');
  await page.getByLabel('Precio de venta').fill('3,60');
  await page.getByText('no se convierten a la nueva unidad').waitFor();
  await page
    .getByText(/conservan su precio: Libra \(\$\s1\.800,50\), Arroba \(\$\s45\.012,50\), Bulto/)
    .waitFor();
  expect(await readPrices()).toEqual([1800.5, 45_012.5, 170_000]);

  // A corrected size brings its price in the new unit, unless the price was typed.
  await page.getByRole('button', { name: 'Presentaciones' }).click();
  for (const [index, price] of [
    [1, '45.000'],
    [2, '170.000'],
  ] as const) {
    await page.getByLabel('Equivalencia').nth(index).fill('12500');
    expect(await page.getByLabel('Precio de venta').nth(index).inputValue()).toBe(price);
  }
});

test('a price from the calculator also sets the cost that it was calculated from', async () => {
  const { owner } = await aShop({ products: [] });
  const page = await visit('/products', { person: owner });
  await page.getByRole('button', { name: 'Añadir Producto' }).first().click();
  await page.getByLabel('Nombre del producto *').fill('Panela');
  await page.getByRole('button', { name: 'Abrir calculadora de porcentaje' }).click();
  // The first cost is a typing error, which the second one corrects.
  for (const cost of ['300', '3.000']) {
    await page.getByLabel('Costo base').fill(cost);
    await page.getByRole('button', { name: 'Usar como precio de venta' }).click();
  }
  await page.getByRole('button', { name: 'Crear Producto' }).click();
  await page.getByRole('dialog').waitFor({ state: 'hidden' });
  const readPrices = async () => (await owner.get('/api/products')).body.data;
  expect(await readPrices()).toMatchObject([{ cost_price: 3000, selling_price: 3600 }]);

  await page.getByRole('button', { name: 'Editar' }).click();
  await page.getByRole('button', { name: 'Abrir calculadora de porcentaje' }).click();
  await page.getByLabel('Costo base').fill('3.500');
  await page.getByText('Cambia el precio y el costo.').waitFor();
  await page.getByRole('button', { name: 'Usar como precio de venta' }).click();
  await page.getByRole('button', { name: 'Actualizar Producto' }).click();
  await page.getByRole('dialog').waitFor({ state: 'hidden' });
  expect(await readPrices()).toMatchObject([{ cost_price: 3500, selling_price: 4200 }]);
});

test('the price calculator starts with the last percentage and the cost in the form', async () => {
  const { owner } = await aShop({ products: [{ cost: 1000 }, { cost: 2000 }] });
  const page = await visit('/products', { person: owner });
  const result = page.getByText('Precio sugerido').locator('xpath=..');
  const openCalculator = () => page.getByRole('button', { name: 'Abrir calculadora de porcentaje' }).click();
  await page.getByRole('button', { name: 'Editar' }).last().click();
  await openCalculator();
  await page.getByRole('textbox', { name: 'Ganancia' }).fill('35');
  await page.getByLabel('Costo base').fill('1.500');
  await result.getByText('$ 2.025').waitFor();
  await page.getByRole('group').getByRole('button', { name: 'Cerrar' }).click();
  await openCalculator();
  await result.getByText('$ 1.350').waitFor();
  // An emptied percentage is not remembered: the next product would be sold at cost.
  await page.getByRole('textbox', { name: 'Ganancia' }).fill('');
  await result.getByText('$ 1.000').waitFor();
  await page.getByRole('button', { name: 'Cancelar' }).click();
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  await page.getByRole('button', { name: 'Editar' }).first().click();
  await openCalculator();
  await result.getByText('$ 2.700').waitFor();
});

test('adding or removing the picture of a product keeps a price that was changed in the meantime', async () => {
  const { owner, products } = await aShop();
  const path = `/api/products/${products[0]}`;
  const page = await visit('/products', { person: owner });
  const change = async (pick: () => Promise<unknown>, selling_price: number) => {
    await page.getByRole('button', { name: 'Editar' }).click();
    await pick();
    await owner.put(path, { selling_price });
    await page.getByRole('button', { name: 'Actualizar Producto' }).click();
    await page.getByRole('dialog').waitFor({ state: 'hidden' });
    return (await owner.get(path)).body.data;
  };
  const picture = { name: 'arroz.svg', mimeType: 'image/svg+xml', buffer: Buffer.from('<svg/>') };
  const withPicture = await change(() => page.locator('input[type=file]').setInputFiles(picture), 2500);
  expect(withPicture).toMatchObject({ image: expect.stringContaining('uploads'), selling_price: 2500 });
  const without = await change(() => page.getByRole('button', { name: 'Quitar foto' }).click(), 4000);
  expect(without).toMatchObject({ image: null, selling_price: 4000 });
});

test('words of the usual length stay whole in the list of products and where a register is closed', async () => {
  const { owner, company_id, products, card, terminal_id } = await anOpenShop({ products: [{}, {}] });
  const { category_id } = await Category.create({ company_id, name: 'Electricidad' });
  const name = 'Martillo de uña con mango de fibra de vidrio';
  await owner.put(`/api/products/${products[0]}`, { category_id, name, sku: 'MAR45900' });
  const page = await visit('/products', { person: owner, viewport: { width: 1280, height: 800 } });
  expect(await linesOfWord(page.getByText('Electricidad'))).toBe(1);

  await PaymentMethod.update({ name: 'Transferencia Bancolombia a la mano' }, { payment_method_id: card });
  await page.setViewportSize({ width: 390, height: 844 });
  await page.goto(`/pos-sale/${terminal_id}`);
  await page.getByRole('button', { name: 'Cerrar caja' }).click();
  await page.getByText('Transferencia Bancolombia').waitFor();
  const titles = page.getByRole('dialog').locator('tbody [data-title="Métodos"]');
  const widths = await titles.evaluateAll(all => all.map(each => getComputedStyle(each, '::before').width));
  expect(widths).toEqual([widths[0], widths[0]]);
});

test.each([
  { width: 1280, height: 800 },
  { width: 390, height: 844 },
])('at $width pixels a word of forty letters hides no price and no button', async viewport => {
  const word = 'Electroencefalografistaspsicofarmacologos';
  const { owner, company_id, products } = await aShop({ products: [{ name: word, price: 12_345_678 }] });
  const { category_id } = await Category.create({ company_id, name: word });
  await owner.put(`/api/products/${products[0]}`, { category_id, sku: word });
  const page = await visit('/products', { person: owner, viewport });
  const row = page.getByRole('row').filter({ hasText: word });
  const isInSight = async (part: Locator) => {
    const box = await part.boundingBox();
    return box !== null && box.x >= 0 && box.x + box.width <= viewport.width;
  };
  await row.waitFor();
  expect(await isInSight(row.getByText('$ 12.345.678'))).toBe(true);
  expect(await isInSight(row.getByRole('button').last())).toBe(true);
  if (viewport.width < 768) {
    await row.getByRole('button').click();
    await page.getByRole('menuitem', { name: 'Presentaciones' }).click();
  } else await row.getByRole('button', { name: 'Presentaciones' }).click();
  expect(await isInSight(page.getByRole('dialog').getByRole('button', { name: 'Cerrar' }))).toBe(true);
});
