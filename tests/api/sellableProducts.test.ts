/*
 * Checks that a till which keeps a list of sellable products and fetches only the changes ends up
 * with the same list as a full request. One long test runs a sequence of catalog and stock events;
 * after each it applies the reply to the kept list, or reads everything anew when the reply has no
 * list of changes. The mark of each reply is the starting point of the next request, so the events
 * depend on their order. At the end come the cases in which changes cannot be listed.
 */
import { expect, test, vi } from 'vitest';
import { withSearchText } from '../../client/catalog/productCodes.ts';
import { type SellableProducts, withChanges } from '../../client/pos/picker/sellableProductChanges.ts';
import { db } from '../../server/lib/database.ts';
import { TooLongError } from '../../server/lib/errors.ts';
import { CatalogChange } from '../../server/model/catalog/catalogChange.ts';
import { Location } from '../../server/model/catalog/location.ts';
import { MeasurementUnit } from '../../server/model/catalog/measurementUnit.ts';
import { Product } from '../../server/model/catalog/product.ts';
import { ProductPresentation } from '../../server/model/catalog/productPresentation.ts';
import { anOpenShop } from '../support/shop.ts';

test('the list of sellable products stays complete when the till requests only the changes', async () => {
  const names = ['Sal', 'Arroz', 'Frijol 10', 'Frijol 2', 'Panela'];
  const shop = await anOpenShop({ products: names.map(name => ({ name, stock: 2 })) });
  const { owner, location_id, company_id } = shop;
  const [sal, arroz, frijol] = shop.products as [number, number, number];
  const { location_id: store } = await Location.create({ company_id, name: 'Store' });
  // The first request creates the default units of the company.
  await owner.get('/api/measurement-units');
  const { unit_id } = await MeasurementUnit.create({ company_id, name: 'Libra', symbol: 'lb', code: 'lb' });
  const { body } = await owner.post('/api/categories', { name: 'Granos' });
  const { category_id } = body.data;

  const whole = async () =>
    (await owner.get(`/api/products/dropdown/all?location_id=${location_id}`)).body.data;
  const changesSince = async (mark: string) =>
    (await owner.get(`/api/products/dropdown/changes?location_id=${location_id}&since=${mark}`)).body.data;
  // The mark is taken before the list. A change that falls in between is then reported again
  // later, whereas the other order would lose it.
  const readAnew = async (): Promise<SellableProducts> => {
    const { mark } = await changesSince('');
    return { mark, readAt: 0, products: (await whole()).map(withSearchText) };
  };
  let shelf = await readAnew();

  const move = (product_id: number, quantity: number, place = location_id) =>
    owner.post('/api/stockMovements', {
      ...{ product_id, quantity, location_id: place },
      ...{ movement_type: 'IN', reference_type: 'TRANSFER' },
    });
  const change = (product: number, form: object) => owner.put(`/api/products/${product}`, form);
  // These events call the models directly. A status of 200 lets the loop treat them like requests,
  // and a failure still rejects.
  const inOneGo = (work: Promise<void>) => work.then(() => ({ status: 200 }));
  const arroba = { company_id, name: 'Arroba', symbol: '@' };
  const service = { name: 'Domicilio', item_type: 'service', selling_price: 5 };
  const PRESENTATIONS = '/api/product-presentations';
  const box = { name: 'Caja', equivalence_units: 12, sale_price: 5, barcode: '770123' };
  const pound = { name: 'Libra', equivalence_units: 1, sale_price: 1000, is_default: true };
  // The id is looked up when the event happens, because the pack does not exist yet while the
  // table is built.
  const keyOf = async (name: string) => {
    const { body } = await owner.get(`${PRESENTATIONS}/by-product/${arroz}`);
    return body.data.find((each: typeof box) => each.name === name).presentation_id;
  };
  // The third entry is the number of products reported, or "all" when the reply leaves out the
  // list. Goods for another location give 0. Renaming a category or unit gives "all", as does
  // storing the same unit again. Later events build on earlier ones: the deleted service, for
  // example, is found as the highest product id of the shop plus one.
  const events: [what: string, happen: () => Promise<{ status: number }>, changed: number | 'all'][] = [
    ['nothing', () => owner.get('/api/products'), 0],
    ['a sale', () => shop.sell(sal, 1), 1],
    ['the sale of the last ones', () => shop.sell(arroz, 2), 1],
    ['goods for another location', () => move(frijol, 5, store), 0],
    ['new goods', () => move(arroz, 5), 1],
    ['another price', () => change(frijol, { selling_price: 70 }), 1],
    ['another name', () => change(frijol, { name: 'Zumo' }), 1],
    ['another category', () => change(frijol, { category_id }), 1],
    ['another unit', () => change(arroz, { inventory_unit_id: unit_id }), 1],
    ['a box of them', () => owner.post(PRESENTATIONS, { ...box, product_id: arroz }), 1],
    [
      'all their forms together',
      () =>
        owner.put(`${PRESENTATIONS}/bulk`, {
          product_id: arroz,
          presentations: [{ ...box, name: 'Paca' }, pound],
        }),
      1,
    ],
    [
      'a cheaper pack',
      async () => owner.put(`${PRESENTATIONS}/${await keyOf('Paca')}`, { sale_price: 4 }),
      1,
    ],
    ['another price, for each pound too', () => change(arroz, { selling_price: 1100 }), 1],
    ['no more packs', async () => owner.delete(`${PRESENTATIONS}/${await keyOf('Paca')}`), 1],
    ['a service', () => owner.post('/api/products', service), 1],
    ['its end', () => owner.delete(`/api/products/${Math.max(...shop.products) + 1}`), 1],
    [
      'a category with another name',
      () => owner.put(`/api/categories/${category_id}`, { name: 'Jugos' }),
      'all',
    ],
    [
      'a unit with another name',
      () => owner.put(`/api/measurement-units/${unit_id}`, { name: 'Libras' }),
      'all',
    ],
    ['a product among others', () => inOneGo(Product.createMany([{ company_id, name: 'Agua' }])), 1],
    ['units made together', () => inOneGo(MeasurementUnit.createMany([{ ...arroba, code: 'a1' }])), 'all'],
    ['a unit made or changed', () => inOneGo(MeasurementUnit.upsert({ ...arroba, code: 'a2' })), 'all'],
    ['the same unit again', () => inOneGo(MeasurementUnit.upsert({ ...arroba, code: 'a2' })), 'all'],
    ['the sale after that', () => shop.sell(sal, 1), 1],
  ];
  for (const [what, happen, changed] of events) {
    // The name of the event is part of the compared value, so that a failure in the loop shows
    // which event caused it.
    expect([what, (await happen()).status < 300]).toEqual([what, true]);
    const changes = await changesSince(shelf.mark);
    // MySQL repeats the latest changes, so their number is only exact on SQLite.
    if (db.dialect === 'sqlite') expect([what, changes.changed?.length ?? 'all']).toEqual([what, changed]);
    shelf = changes.changed ? withChanges(shelf, changes) : await readAnew();
    // toEqual also compares the order, so a renamed product must stand at the same place in the
    // kept list as in the full one.
    expect([what, shelf.products]).toEqual([what, (await whole()).map(withSearchText)]);
  }
  // The pound was stored at 1000. It is now 1100 because the later price change of the product
  // also applies to its form of one unit.
  const sold = { has_presentations: true, presentations: [{ name: 'Libra', sale_price: 1100 }] };
  expect(shelf.products.find(({ product_id }) => product_id === arroz)).toMatchObject(sold);
  // A mark from the future occurs when the database was replaced by an older copy.
  expect((await changesSince('999999999-0')).changed).toBeUndefined();

  const { mark } = await changesSince('');
  // Thousands of changes of another company do not count towards the limit.
  await CatalogChange.createMany(Array.from({ length: 5001 }, () => ({ company_id: company_id + 1e6 })));
  // One change of this company after the mark must still be listed, despite the 5001 foreign ones
  // before it.
  await move(arroz, 1);
  expect((await changesSince(mark)).changed).toContain(arroz);
  // The error is thrown for a single call. The request must answer without a list, which makes the
  // till read everything anew, instead of failing.
  vi.spyOn(ProductPresentation, 'findAll').mockRejectedValueOnce(new TooLongError());
  expect((await changesSince(mark)).changed).toBeUndefined();
  // This time the many changes belong to the company itself. With 501 new products the reply gives
  // up the list, so the till fetches everything.
  await Product.createMany(
    Array.from({ length: 501 }, (_, number) => ({ company_id, name: `Vela ${number}` })),
  );
  expect((await changesSince(mark)).changed).toBeUndefined();
});
