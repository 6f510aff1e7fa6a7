/*
 * Checks how quantities of a product are reserved at a location, and what the lists then show as
 * available. Reservations are sent by PUT as a list, through the helper reserve, and read back by
 * GET. Most tests make a fresh shop; the one in other is shared and plays the foreign company.
 */
import { beforeAll, expect, test } from 'vitest';
import { Inventory } from '../../server/model/catalog/inventory.ts';
import { Location } from '../../server/model/catalog/location.ts';
import { aShop, type Shop } from '../support/shop.ts';

const PATH = '/api/reserved-quantities';

let other: Shop;
beforeAll(async () => {
  other = await aShop();
});

/** Sets the reserved quantity of the first product at the location of the shop. */
const reserve = ({ owner, products, location_id }: Shop, quantity: unknown, ...others: unknown[]) =>
  owner.put(PATH, { reserved_quantities: [{ product_id: products[0], location_id, quantity }, ...others] });

// The second case reserves more than there is, and the available quantity stops at 0. In the
// third, plain floating point would give 0.3 - 0.1 = 0.19999999999999998.
test.each([
  { stock: 10, reserved: 3, available: 7 },
  { stock: 10, reserved: 12, available: 0 },
  { stock: 0.3, reserved: 0.1, available: 0.2 },
])('with $reserved of $stock reserved, $available are available', async ({ stock, reserved, available }) => {
  // The second product has no reservation and must stay out of the list below.
  const shop = await aShop({ products: [{ stock }, {}] });
  // A later value replaces this one; if they were added up, 3 would become 8.
  await reserve(shop, 5);
  const { status, body } = await reserve(shop, reserved);
  const place = { product_id: shop.products[0], location_id: shop.location_id };
  expect({ status, data: body.data }).toEqual({
    status: 200,
    data: [{ ...place, reserved_quantity: reserved, created: false }],
  });
  const list = await shop.owner.get(PATH);
  expect(list.body.data).toEqual([
    {
      ...place,
      inventory_id: expect.any(Number),
      quantity: stock,
      reserved_quantity: reserved,
      available_quantity: available,
      last_updated: expect.any(String),
      product: { name: 'Arroz', sku: null },
      location: { name: 'Counter' },
    },
  ]);
});

test('a reservation can come before the goods, and ends with a 0', async () => {
  const shop = await aShop();
  const [product_id = 0] = shop.products;
  const { location_id } = await Location.create({ company_id: shop.company_id, name: 'Bodega' });
  // Bodega has no inventory row for the product yet, so the reservation creates one, with a
  // quantity of 0.
  const { body } = await reserve(shop, 0, { product_id, location_id, quantity: 2 });
  expect(body.data[1]).toEqual({ product_id, location_id, reserved_quantity: 2, created: true });

  const rowsOf = async (query: string) => {
    const { body } = await shop.owner.get(PATH + query);
    return body.data.map((row: Row) => [row.location_id, row.quantity, row.available_quantity]);
  };
  // The plain list leaves out Counter, whose reservation was set to 0.
  expect(await rowsOf('')).toEqual([[location_id, 0, 0]]);
  // A product_id of 0 does not narrow the list.
  expect(await rowsOf('?include_all=true&product_id=0')).toEqual([
    [shop.location_id, 10, 10],
    [location_id, 0, 0],
  ]);
  const available = await shop.owner.get(`${PATH}/available`);
  // Each location is cut off at 0 before adding: 10 + 0 = 10. The 2 missing in Bodega do not
  // reduce it to 8.
  expect(available.body.data).toEqual([{ product_id, available_quantity: 10 }]);
  expect(await rowsOf(`?include_all=true&location_id=${shop.location_id}`)).toHaveLength(1);
});

interface Row {
  location_id: number;
  quantity: number;
  available_quantity: number;
}

const ITEM = 'Each item must have product_id, location_id, and quantity';
test.each([
  [{ quantity: -1 }, 400, 'Reserved quantity cannot be negative'],
  [{ quantity: null }, 400, ITEM],
  [{ product_id: '' }, 400, ITEM],
  [{ quantity: 'many' }, 400, 'Reserved quantity must be a number'],
  [{ quantity: 1e15 }, 400, 'Validation failed: reserved_quantity is too large'],
  [{ product_id: 999_999 }, 404, 'Product not found for this company'],
  [{ location_id: 999_999 }, 404, 'Location not found for this company'],
])('an item with %j is refused together with all others', async (wrong, status, message) => {
  const shop = await aShop();
  const good = { product_id: shop.products[0], location_id: shop.location_id, quantity: 1 };
  // The wrong fields override the good ones, and the item goes second, behind a valid reservation
  // of 4.
  const reply = await reserve(shop, 4, { ...good, ...wrong });
  expect([reply.status, reply.body]).toEqual([status, { success: false, message }]);
  // The valid first item was not stored either: the list is taken as a whole or not at all.
  expect((await shop.owner.get(PATH)).body.data).toEqual([]);
});

test('only a list can be stored, and only for the own company', async () => {
  const shop = await aShop();
  for (const body of [{}, { reserved_quantities: {} }]) {
    const reply = await shop.owner.put(PATH, body);
    expect([reply.status, reply.body.message]).toEqual([400, 'reserved_quantities array is required']);
  }
  // An empty list is valid and simply changes nothing.
  expect((await shop.owner.put(PATH, { reserved_quantities: [] })).body.data).toEqual([]);

  await reserve(other, 3);
  // The product and location exist, but for this owner they count as not found.
  expect((await reserve({ ...other, owner: shop.owner }, 9)).status).toBe(404);
  // Read through the model, because the owner of the other shop should still have the 3 and not
  // the 9.
  expect((await Inventory.findOne({ where: { product_id: other.products[0] } }))?.reserved_quantity).toBe(3);
  expect((await shop.owner.get(`${PATH}?include_all=true`)).body.data).toHaveLength(1);
});
