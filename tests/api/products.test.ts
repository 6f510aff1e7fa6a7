/*
 * Exercises the product API by sending requests as signed-in users and comparing the replies, the
 * stored rows and the image files on disk. Two owners of different companies are created once and
 * shared, and their products pile up from test to test, so a test that expects an exact list
 * starts with a company of its own. Setup goes through a helper that throws unless the product was
 * created, which keeps a broken setup from looking like a failed expectation. The tests of the
 * sold product depend on their order, and those with images find their files by a random mark in
 * the name.
 */
import { existsSync, readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import { User } from '../../server/model/access/user.ts';
import { Category } from '../../server/model/catalog/category.ts';
import { Inventory } from '../../server/model/catalog/inventory.ts';
import { Location } from '../../server/model/catalog/location.ts';
import { MeasurementUnit } from '../../server/model/catalog/measurementUnit.ts';
import { Product } from '../../server/model/catalog/product.ts';
import { ensureUploadsDir, getUploadsDir } from '../../server/utils/pathUtils.ts';
import { aSale, createSale } from '../support/sales.ts';
import { anOwner, type Person, signIn } from '../support/server.ts';
import { aShop, type Shop } from '../support/shop.ts';

const PATH = '/api/products';

/**
 * Both are assigned before the first test runs. `stranger` supplies rows of another company.
 * Neither suits a test that needs an exact list, since products of earlier tests remain in their
 * companies.
 */
let owner: Person;
let stranger: Person;
beforeAll(async () => {
  owner = await anOwner();
  stranger = await anOwner();
});

/**
 * The default for `person` is evaluated at each call, so it picks up the owner that `beforeAll`
 * has assigned by then. Throwing with the server's message makes a refused setup visible at once,
 * instead of as an undefined id some lines later.
 */
const add = async (form: object, person = owner) => {
  const { status, body } = await person.post(PATH, form);
  if (status !== 201) throw new Error(`The product was refused: ${body.message}`);
  return body.data;
};

// `unit` is the text stored with the product, and `code` belongs to the measurement unit it points
// to. Unknown input falls back instead of being refused: 'a heap' becomes 'und' and the type
// 'gift' becomes 'product'. A service without a unit is counted in 'servicio' and points to no
// measurement unit, which the undefined `code` expresses.
test.each([
  { form: {}, unit: 'und', code: 'unit', item_type: 'product' },
  { form: { unit: 'KG', item_type: 'gift' }, unit: 'kg', code: 'kilogram', item_type: 'product' },
  { form: { unit: 'a heap' }, unit: 'und', code: 'unit', item_type: 'product' },
  { form: { item_type: 'service' }, unit: 'servicio', code: undefined, item_type: 'service' },
  {
    form: { item_type: 'service', inventory_unit_id: null },
    unit: 'servicio',
    code: undefined,
    item_type: 'service',
  },
  { form: { item_type: 'service', unit: 'm2' }, unit: 'm2', code: 'square_meter', item_type: 'service' },
])('a product of $form is a $item_type counted in "$unit"', async ({ form, code, ...stored }) => {
  const shop = await anOwner();
  const { company_id } = shop.user;
  const product = await add({ name: 'Arroz', selling_price: '2500.5', ...form }, shop);
  // `stored` is what remains of the row without `form` and `code`, so it holds the expected unit
  // and type. The price is sent as the text '2500.5' and must come back as a number.
  expect(product).toMatchObject({ ...stored, company_id, selling_price: 2500.5, sku: null });
  const unit = await MeasurementUnit.findByKey(product.inventory_unit_id);
  // A product without a measurement unit yields two undefined values here. Where there is one, it
  // must belong to the company of the product, not merely have the right code.
  expect([unit?.code, unit?.company_id]).toEqual(code ? [code, company_id] : [undefined, undefined]);
});

// Each row starts from a product in kilograms. Turning it into a service drops the kilogram even
// when no new unit is named, while the unknown type 'gift' leaves both type and unit as they were
// and still lets the new name through.
test.each([
  { change: { item_type: 'service' }, unit: 'servicio', item_type: 'service' },
  { change: { item_type: 'service', inventory_unit_id: null }, unit: 'servicio', item_type: 'service' },
  { change: { item_type: 'service', unit: 'hora' }, unit: 'und', item_type: 'service' },
  { change: { item_type: 'gift', name: 'Azúcar' }, unit: 'kg', item_type: 'product' },
  { change: { unit: 'Libra' }, unit: 'lb', item_type: 'product' },
])('$change makes of goods in kilograms a $item_type in "$unit"', async ({ change, ...stored }) => {
  const { product_id, ...product } = await add({ name: 'Panela', unit: 'kg', cost_price: 900 });
  const { body } = await owner.put(`${PATH}/${product_id}`, change);
  // One row of the table changes the name, so the `in` check selects the expected name and also
  // narrows the type of `change`.
  const name = 'name' in change ? change.name : 'Panela';
  expect(body.data).toMatchObject({ ...stored, name, cost_price: 900 });
  // The text and the reference to the measurement unit have to move together: the id stays the
  // same exactly when the unit is still 'kg', and differs in the other rows.
  expect(body.data.inventory_unit_id === product.inventory_unit_id).toBe(stored.unit === 'kg');
});

test('invalid product data is refused and changes nothing', async () => {
  const theirs = await Category.create({ company_id: stranger.user.company_id, name: 'Granos' });
  // Both companies store the SKU 'ARR-1' and neither call throws, which shows that an SKU has to
  // be unique within a company only. The refusal for 'ARR-1' further down therefore comes from the
  // owner's own product.
  for (const shop of [stranger, owner]) await add({ name: 'Panela', sku: 'ARR-1' }, shop);
  const { product_id } = await add({ name: 'Arroz', sku: 'ARR-2' });
  // This snapshot has to be taken after the setup and before the first refused request, because
  // the last line of the test compares the whole table with it.
  const before = await Product.findAll();
  const refusals: [object, number, string][] = [
    [{ cost_price: '-1' }, 400, 'Cost price must be greater than or equal to 0'],
    [{ selling_price: -0.01 }, 400, 'Selling price must be greater than or equal to 0'],
    [{ selling_price: 1e15 }, 400, 'Validation failed: selling_price is too large'],
    [{ cost_price: 0.004 }, 400, 'Validation failed: cost_price must have at most two decimal places'],
    [{ selling_price: 'cheap' }, 400, 'Validation failed: selling_price must be a number'],
    [{ category_id: theirs.category_id }, 404, 'Category not found'],
    [{ sku: 'ARR-1' }, 400, "A record with this sku already exists (sku: 'ARR-1')"],
  ];
  // Every bad value is sent twice, once to create a product and once to change one. The creation
  // gets a valid name, so the value under test is the only reason for the refusal.
  for (const [form, status, message] of refusals) {
    const replies = [
      await owner.post(PATH, { name: 'Arroz', ...form }),
      await owner.put(`${PATH}/${product_id}`, form),
    ];
    for (const reply of replies) {
      expect(reply).toMatchObject({ status, body: { success: false, message } });
    }
  }
  expect((await owner.post(PATH, { sku: 'ARR-3' })).body.message).toBe(
    'Company ID and product name are required',
  );
  expect(await Product.findAll()).toEqual(before);
});

test('users cannot see, change or delete products of another company', async () => {
  const { product_id } = await add({ name: 'Theirs' }, stranger);
  const path = `${PATH}/${product_id}`;
  // The three requests run one after the other. The answer is 404 and not 403, so it does not
  // confirm that the id exists in another company.
  for (const reply of [
    await owner.get(path),
    await owner.put(path, { name: 'Mine' }),
    await owner.delete(path),
  ]) {
    expect(reply).toMatchObject({ status: 404, body: { message: 'Product not found' } });
  }
  // The owner of the product reads it again, which proves that neither the renaming nor the
  // deletion took effect behind the 404.
  expect((await stranger.get(path)).body.data.name).toBe('Theirs');
});

test('a list holds the products of the company that fit the search and the filters', async () => {
  const shop = await anOwner();
  const { company_id } = shop.user;
  const { category_id } = await Category.create({ company_id, name: 'Granos' });
  // The word of the search sits in a different field each time: in the name, in the description
  // and in the SKU. The expectations below can thus tell which fields a search covers.
  await add({ name: 'Arroz', category_id }, shop);
  await add({ name: 'Frijol', description: 'mejor que el arroz', category_id }, shop);
  await add({ name: 'Domicilio', item_type: 'service', sku: 'DOM-ARROZ' }, shop);
  const listed = async (query: string) => {
    const { body } = await shop.get(PATH + query);
    return body.data.map(({ name }: { name: string }) => name).join();
  };
  // Without a sort order the newest product comes first. The full list searches name, description
  // and SKU, whereas the dropdown leaves the description out, so 'Frijol' is missing there.
  expect(await listed('')).toBe('Domicilio,Frijol,Arroz');
  expect(await listed('?search=ARROZ&sortBy=name&sortOrder=asc')).toBe('Arroz,Domicilio,Frijol');
  expect(await listed(`/dropdown/all?search=ARROZ`)).toBe('Arroz,Domicilio');
  // An unknown sort column gives the usual order, newest first, and the unknown type 'gift' hides
  // neither of the two products in the category.
  expect(await listed(`?category_id=${category_id}&item_type=gift&sortBy=password`)).toBe('Frijol,Arroz');
  expect(await listed('?item_type=service')).toBe('Domicilio');
  // The company in the query must have no effect: the reply still counts the three products of the
  // shop. With one product per page and the newest first, page 3 holds 'Arroz', the first one
  // added.
  const { body } = await shop.get(`${PATH}?limit=1&page=3&company_id=${stranger.user.company_id}`);
  expect(body).toMatchObject({
    data: [{ company: { company_id }, category: { name: 'Granos' }, inventoryUnit: { symbol: 'und' } }],
    pagination: { currentPage: 3, totalItems: 3, hasNextPage: false },
  });
});

test('a search lists the product with exactly this code first', async () => {
  const shop = await anOwner();
  // Gives a product one package with a barcode. With `equivalence_units` 1 the package equals a
  // single unit, with 12 it is a box, and the dropdown treats the two barcodes differently.
  const present = (product_id: number, barcode: string, equivalence_units: number) =>
    shop.put('/api/product-presentations/bulk', {
      product_id,
      presentations: [{ name: 'Caja', sale_price: 1, barcode, equivalence_units }],
    });
  await add({ name: 'Pan', sku: 'A1' }, shop);
  await present((await add({ name: 'Café', sku: 'A10' }, shop)).product_id, '7701', 1);
  await present((await add({ name: 'Agua', sku: 'A100' }, shop)).product_id, '77012', 12);
  const read = async (query: string) => (await shop.get(PATH + query)).body.data;
  // All three SKUs contain 'a1', but only 'A1' equals it, so 'Pan' leads although it is the
  // oldest. The others keep the usual order. Page 3 with one product per page must show 'Café',
  // which requires the exact match to be moved up before the list is cut into pages. In the same
  // way '7701' puts 'Café' ahead of 'Agua' with '77012'.
  for (const [query, found] of [
    ['?search=a1', ['Pan', 'Agua', 'Café']],
    ['?search=a1&limit=1&page=3', ['Café']],
    ['?search=7701', ['Café', 'Agua']],
    ['/dropdown/all?search=a1', ['Pan', 'Agua', 'Café']],
    ['/dropdown/all?search=7701', ['Café', 'Agua']],
  ] as const)
    expect([query, (await read(query)).map(({ name }: { name: string }) => name)]).toEqual([query, found]);
  // The barcode of a box does not stand for its product where single units are counted.
  expect(await read('/dropdown/all')).toMatchObject([
    { name: 'Agua', packages: [{ name: 'Caja', equivalence_units: 12, barcode: '77012' }] },
    { barcodes: ['7701'] },
    { name: 'Pan' },
  ]);
  // `toMatchObject` accepts additional properties, so the absence of `barcodes` on 'Agua', the
  // first by name, needs its own check.
  expect((await read('/dropdown/all'))[0].barcodes).toBeUndefined();
});

test('the products for a sale are those in stock at the location, and all services', async () => {
  const shop = await anOwner();
  const { company_id } = shop.user;
  const { location_id } = await Location.create({ company_id, name: 'Counter' });
  const elsewhere = await Location.create({ company_id, name: 'Store' });
  // Quantities at the counter: some, none, and no inventory row at all for undefined. Every
  // product also gets 7 units in the other location, which must not make it available here.
  const goods = { Arroz: 2.5, Frijol: 0, Panela: undefined };
  for (const [name, quantity] of Object.entries(goods)) {
    const { product_id } = await add({ name, unit: 'kg' }, shop);
    await Inventory.create({ product_id, location_id: elsewhere.location_id, quantity: 7 });
    if (quantity !== undefined) {
      await Inventory.create({ product_id, location_id, quantity, reserved_quantity: 2 });
    }
  }
  const { product_id } = await add({ name: 'Domicilio', item_type: 'service' }, shop);
  // The service gets an inventory row too. It must be offered without a quantity all the same.
  await Inventory.create({ product_id, location_id, quantity: 3 });

  const offered = async (location: string | number) => {
    const { body } = await shop.get(`${PATH}/dropdown/all?location_id=${location}`);
    return body.data.map(({ name, available_quantity }: Record<string, unknown>) => [
      name,
      available_quantity,
    ]);
  };
  // 'Arroz' is offered with its full 2.5 although 2 of them are reserved, so reservations are not
  // subtracted in this list. 'Frijol' with 0 and 'Panela' without a row are left out.
  expect(await offered(location_id)).toEqual([
    ['Arroz', 2.5],
    ['Domicilio', undefined],
  ]);
  // No goods are in stock at location 0, so the services remain. The value 'all' turns the stock
  // filter off and brings no quantities.
  expect(await offered(0)).toEqual([['Domicilio', undefined]]);
  expect(await offered('all')).toEqual(
    ['Arroz', 'Domicilio', 'Frijol', 'Panela'].map(name => [name, undefined]),
  );
});

test('search and sorting of products ignore accents and capitals', async () => {
  const shop = await anOwner();
  // Written in the expected order. Numbers inside names count as numbers, so 'Caja 2' precedes
  // 'caja 10'. Ñ is a letter of its own after N: were it read as N, 'Ñame' would come before
  // 'nuez'.
  const sorted = [
    'Árnica',
    'Arroz',
    'banano',
    'CAFÉ',
    'Café de Ángela',
    'Caja 2',
    'caja 10',
    'nuez',
    'Ñame',
    'Zanahoria',
  ];
  // Adding them from last to first keeps the order of insertion from passing for the alphabetical
  // one.
  for (const name of sorted.toReversed()) await add({ name }, shop);
  const namesAt = async (path: string) => {
    const { body } = await shop.get(PATH + path);
    return body.data.map(({ name }: { name: string }) => name);
  };
  expect(await namesAt('/dropdown/all')).toEqual(sorted);
  expect(await namesAt('?sortBy=name&sortOrder=asc')).toEqual(sorted);
  // Sorting by name without a direction is descending. This also tells sorting by name from the
  // newest-first order, which would start with 'Árnica'.
  expect(await namesAt('?sortBy=name&limit=3')).toEqual(['Zanahoria', 'Ñame', 'nuez']);
  expect(await namesAt('?search=angela')).toEqual(['Café de Ángela']);
  expect(await namesAt('?search=CAFÉ&sortBy=name&sortOrder=asc')).toEqual(['CAFÉ', 'Café de Ángela']);
  expect(await namesAt('/dropdown/all?search=árn')).toEqual(['Árnica']);
});

test('a product in stock cannot be deleted, but a service with old stock can', async () => {
  // Half a unit is enough to block a deletion, so the check has to be for more than 0 and not for
  // at least 1.
  const { owner, products } = await aShop({ products: [{ stock: 0.5 }, { stock: 3 }] });
  const [goods, service] = products.map(id => `${PATH}/${id}`);
  // Earlier versions turned goods in stock into services.
  await Product.update({ item_type: 'service' }, { product_id: products[1] });
  expect(await owner.delete(`${goods}`)).toMatchObject({
    status: 409,
    body: { success: false, message: 'A product that is in stock cannot be deleted' },
  });
  expect((await owner.get(`${goods}`)).status).toBe(200);
  expect((await owner.delete(`${service}`)).status).toBe(200);
});

test('goods can become a service only when no location has any, reserved ones included', async () => {
  const { owner, company_id, products, location_id } = await aShop({ products: [{ stock: 5 }] });
  const [product_id = 0] = products;
  const store = (await Location.create({ company_id, name: 'Bodega' })).location_id;
  // All 3 units are reserved, so nothing is available for sale there. They must block the change
  // nevertheless.
  await Inventory.create({ product_id, location_id: store, quantity: 3, reserved_quantity: 3 });
  const path = `${PATH}/${product_id}`;
  // Tries the change and returns the status, the resulting type or the refusal, and whether the
  // product counts as in stock. One comparison then covers the reply and its effect.
  const become = async (item_type: string) => {
    const { status, body } = await owner.put(path, { item_type });
    const stock = await owner.get(`${path}/in-stock`);
    return [status, body.data?.item_type ?? body.message, stock.body.data];
  };
  const empty = (place: number, quantity: number) => {
    const exit = { movement_type: 'OUT', reference_type: 'ADJUSTMENT', description: 'Daño', quantity };
    return owner.post('/api/stockMovements', { product_id, location_id: place, ...exit });
  };
  const refusal = [409, 'A product that is in stock cannot become a service', true];
  // Stock is removed step by step: first 5 and 3 units, then only the 3 reserved ones, then none.
  // The service is accepted only in the last state. Naming the type the product already has is
  // accepted even while it is in stock.
  expect(await become('service')).toEqual(refusal);
  await empty(location_id, 5);
  expect(await become('service')).toEqual(refusal);
  expect(await become('product')).toEqual([200, 'product', true]);
  await empty(store, 3);
  expect(await become('service')).toEqual([200, 'service', false]);

  // Earlier versions have left stock of services. It is shown again once the service is a product.
  await Inventory.update({ quantity: 2 }, { product_id, location_id });
  // The stock check applies to the change from goods to service. A service that stays one is
  // accepted despite its 2 units, and is not reported as in stock.
  expect(await become('service')).toEqual([200, 'service', false]);
  expect(await become('product')).toEqual([200, 'product', true]);
});

describe('a product that was sold and then deleted', () => {
  const sku = crypto.randomUUID();
  let shop: Shop;
  let sale: { sale_id: number };
  let product_id: number;
  let path: string;
  // The order matters. Two units arrive with an expiration date in the past, which puts the
  // product on the expiring list, and one is reserved, which puts it on the list of reservations.
  // The sale must then use up the stock, because goods in stock cannot be deleted.
  beforeAll(async () => {
    shop = await aShop({ products: [{ name: 'Arroz', stock: 0 }] });
    const { owner, location_id } = shop;
    [product_id = 0] = shop.products;
    path = `${PATH}/${product_id}`;
    await owner.put(path, { sku, image: 'https://shop.co/arroz.png' });
    const arrival = { movement_type: 'IN', reference_type: 'ORDER_PURCHASE', expiration_date: '2020-01-01' };
    await owner.post('/api/stockMovements', { product_id, location_id, quantity: 2, ...arrival });
    const reserved_quantities = [{ product_id, location_id, quantity: 1 }];
    await owner.put('/api/reserved-quantities', { reserved_quantities });
    sale = await createSale(shop);
    expect((await owner.delete(path)).status).toBe(200);
  });

  test('disappears from all lists, and its SKU can be used again', async () => {
    const { owner, location_id } = shop;
    const lists = [
      PATH,
      `${PATH}/dropdown/all`,
      '/api/stockMovements/expiring',
      '/api/reserved-quantities?include_all=true',
    ];
    // The path is part of the comparison so that a failure names the list that still shows the
    // product.
    for (const list of lists) expect([list, (await owner.get(list)).body.data]).toEqual([list, []]);
    const place = { product_id, location_id };
    const entry = { ...place, quantity: 1, movement_type: 'IN', reference_type: 'ADJUSTMENT' };
    const replies = [
      await owner.get(path),
      await owner.put(path, { name: 'Arroz' }),
      await owner.delete(path),
      await owner.get(`/api/product-presentations/by-product/${product_id}`),
      await owner.post('/api/pos-sales', aSale(shop)),
      await owner.post('/api/quotations', { items: [{ product_id }] }),
      await owner.post('/api/stockMovements', entry),
      await owner.put('/api/reserved-quantities', { reserved_quantities: [{ ...place, quantity: 0 }] }),
    ];
    // Some of these endpoints answer in English and others in Spanish, so the pattern accepts
    // both.
    for (const { body } of replies) expect(body.message).toMatch(/not found|no encontrado/);
    const next = await add({ name: 'Arroz', sku }, owner);
    // The second product with this SKU has to go again, since the next test expects exactly one
    // product in the list.
    expect((await owner.delete(`${PATH}/${next.product_id}`)).status).toBe(200);
  });

  test('is still named by its sale and its movements, and can be given back', async () => {
    const { owner } = shop;
    const product = { product_id, name: 'Arroz' };
    const salePath = `/api/pos-sales/${sale.sale_id}`;
    const line = { product: { ...product, image: 'https://shop.co/arroz.png' } };
    expect((await owner.get(salePath)).body.data).toMatchObject({ saleItems: [line] });
    // The two movements are the arrival and the sale. Both keep the name of the deleted product.
    expect((await owner.get('/api/stockMovements')).body.data).toMatchObject([{ product }, { product }]);

    // The sale shrinks from 2 units to 1, so one unit returns and the stock is 1. Cancelling
    // returns the other one and makes it 2.
    const saleItems = [{ product_id, quantity: 1, unit_price: 1000 }];
    const payments = [{ payment_method_id: shop.cash, amount: 1000 }];
    const changed = await owner.put(salePath, { saleItems, payments });
    expect([changed.status, await shop.stockOf(product_id)]).toEqual([200, 1]);
    expect((await owner.post(`${salePath}/cancel`)).status).toBe(200);
    expect(await shop.stockOf(product_id)).toBe(2);
    // With its goods back, the product is listed again, but without its SKU, which another product
    // may have taken in the meantime.
    expect((await owner.get(PATH)).body.data).toMatchObject([{ ...product, sku: null }]);
  });
});

/** Unique part of the image names, as other test files write to the same directory. */
const mark = crypto.randomUUID();
const folder = ensureUploadsDir('products');
/**
 * Reads the directory anew on each call, so that two calls can be compared to find images that
 * were added or removed in between.
 */
const storedImages = () => readdirSync(folder).filter(name => name.includes(mark));
afterAll(() => {
  for (const name of storedImages()) rmSync(join(folder, name));
});

/**
 * Builds a multipart form whose file is named .html while `type` states what it contains. The
 * stored name can therefore show which of the two decides its extension.
 */
function aForm(fields: Record<string, string>, type = 'image/png') {
  const form = new FormData();
  for (const [name, value] of Object.entries(fields)) form.append(name, value);
  form.append('image', new File([new Uint8Array(4)], `${mark}.html`, { type }));
  return form;
}

/**
 * Maps the public path to the file: '/uploads/products/a.png' is looked up as 'products/a.png'
 * within the uploads directory.
 */
const isStored = (image: string) => existsSync(join(getUploadsDir(), image.replace('/uploads', '')));

test('a form with an image stores it, and its empty texts mean nothing', async () => {
  // A form can send nothing but text, so an empty field has to stand for a missing value: null for
  // SKU, category and cost, and the default 'und' for the unit.
  const form = aForm({
    name: 'Arroz',
    sku: '',
    category_id: '',
    unit: '',
    cost_price: '',
    selling_price: '1200',
  });
  const { image, ...product } = await add(form);
  expect(product).toMatchObject({
    sku: null,
    category_id: null,
    unit: 'und',
    cost_price: null,
    selling_price: 1200,
  });
  // The stored name keeps the mark of the uploaded name but ends in .png, following the type of
  // the file and not its .html ending.
  expect(image).toMatch(new RegExp(`^/uploads/products/product-${mark}-\\d{13}-\\d{1,10}\\.png$`));
  expect(isStored(image)).toBe(true);
});

test('an image stays as long as a product shows it', async () => {
  const { product_id, image } = await add(aForm({ name: 'Arroz' }));
  // A second product, in another company, now refers to the same file. Ownership of the image is
  // shared across companies from here on.
  const copy = await add({ name: 'Arroz 2', image }, stranger);
  const path = `${PATH}/${product_id}`;

  // Sending the current path back must not be taken for a replacement. After the real replacement
  // both files exist, because the stranger's copy still shows the old one. Deleting that copy
  // removes its last use and with it the file.
  await owner.put(path, { image });
  const replaced = await owner.put(path, aForm({}));
  expect([image, replaced.body.data.image].map(isStored)).toEqual([true, true]);
  await stranger.delete(`${PATH}/${copy.product_id}`);
  expect(isStored(image)).toBe(false);

  // A blank path clears the image, and the file goes too because no other product refers to it.
  const emptied = await owner.put(path, { image: ' ' });
  expect(emptied.body.data.image).toBeNull();
  expect(isStored(replaced.body.data.image)).toBe(false);
});

test('deleting a product never deletes a file outside the image folder', async () => {
  const { image } = await add(aForm({ name: 'Arroz' }));
  const name = image.split('/').at(-1);
  // Once joined with the folder and normalised, such a path can lead back to the image stored
  // above or to a directory. Deleting the product must succeed and leave both alone.
  for (const trick of [`../products/${name}`, `./${name}`, `..\\products\\${name}`, '..', '']) {
    const { product_id } = await add({ name: 'Trick', image: `/uploads/products/${trick}` });
    expect((await owner.delete(`${PATH}/${product_id}`)).status).toBe(200);
  }
  expect(isStored(image)).toBe(true);
});

test('a refused request leaves no image and keeps the old one', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { product_id, image } = await add(aForm({ name: 'Arroz' }));
  const before = storedImages();
  const path = `${PATH}/${product_id}`;
  // The first two requests carry an acceptable image and fail for another reason, so no file of
  // theirs may remain. The third fails because of the file type itself.
  const replies = [
    await owner.post(PATH, aForm({ name: '' })),
    await owner.put(path, aForm({ category_id: '999' })),
    await owner.put(path, aForm({}, 'application/pdf')),
  ];
  expect(replies.map(({ body }) => body.message)).toEqual([
    'Company ID and product name are required',
    'Category not found',
    'Invalid file type. Only JPG, PNG, GIF, WEBP, and SVG images are allowed.',
  ]);
  expect(storedImages()).toEqual(before);
  expect(isStored(image)).toBe(true);
});

test('a product that is sent again under one request_id brings no second image', async () => {
  const { product_id } = await add(aForm({ name: 'Arroz', request_id: mark }));
  const before = storedImages();
  // `add` throws unless the status is 201, so the repetition must be answered like the first
  // request, with the same id. The image sent along with it must not stay on disk.
  expect((await add(aForm({ name: 'Arroz', request_id: mark }))).product_id).toBe(product_id);
  expect(storedImages()).toEqual(before);
});

test('the activity log tells who did what to a product', async () => {
  const shop = await anOwner();
  const { company_id, user_id } = shop.user;
  const { product_id } = await add({ name: 'Arroz', sku: `LOG-${mark}` }, shop);
  const path = `${PATH}/${product_id}`;
  await shop.get(path);
  // `password` is not a field of a product, and the log entry expected below holds nothing but the
  // new name.
  await shop.put(path, { name: 'Arroz 500 g', password: 'x' });
  await shop.delete(path);
  const { body } = await shop.get('/api/activities?entity_type=product');
  const entry = { entity_id: product_id, user_id };
  const sku = `LOG-${mark}`;
  // Entries come newest first, and reading a product is logged as well. The descriptions are
  // compared as JSON text, so the order of their keys counts. The entry of the deletion still
  // tells the last name and the SKU.
  expect(body.data).toMatchObject([
    { ...entry, action: 'delete', description: JSON.stringify({ name: 'Arroz 500 g', sku }) },
    { ...entry, action: 'update', description: JSON.stringify({ name: 'Arroz 500 g' }) },
    { ...entry, action: 'view' },
    { ...entry, action: 'create', description: JSON.stringify({ company_id, name: 'Arroz', sku }) },
  ]);
});

test('a user without a company cannot manage products', async () => {
  const { email, password, user } = await anOwner();
  // The company is taken away directly in the table, and the user signs in only afterwards, so the
  // session starts without one.
  await User.update({ company_id: null }, { user_id: user.user_id });
  const { get, post } = await signIn(email, password);
  for (const reply of [await get(PATH), await get(`${PATH}/dropdown/all`), await post(PATH, { name: 'x' })]) {
    expect(reply).toMatchObject({
      status: 403,
      body: { message: 'Company context is required to manage products' },
    });
  }
});
