/*
 * Drives the measurement unit endpoints over HTTP as signed-in owners, and calls the service that
 * turns the worded units of products into unit records directly. Two owners and one unit without a
 * company are created once and shared by the tests. Tests that compare a whole list of units
 * therefore create a fresh owner first, because the units that other tests add to the shared
 * owners would change the result. Rows are written through the models where a test needs a state
 * that it does not reach through the endpoints, such as a user without a company.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { db } from '../../server/lib/database.ts';
import { User } from '../../server/model/access/user.ts';
import { MeasurementUnit } from '../../server/model/catalog/measurementUnit.ts';
import { Product } from '../../server/model/catalog/product.ts';
import { ensureCompanyUnitsForAllExistingProducts } from '../../server/services/catalog/companyUnits.ts';
import { anOwner, type Person, signIn } from '../support/server.ts';

const PATH = '/api/measurement-units';

let owner: Person;
let stranger: Person;
let globalKey: number;
beforeAll(async () => {
  owner = await anOwner();
  stranger = await anOwner();
  // Created through the model without a company_id, which makes the unit global. Its code "bultos"
  // differs from its symbol "bulto", so a later test can tell this unit from the one that a
  // company gets.
  const unit = await MeasurementUnit.create({ code: 'bultos', name: 'Bulto', symbol: 'bulto' });
  globalKey = unit.unit_id;
});

/**
 * Keeps the order of the reply, so the expectations below also check how the list is sorted.
 */
const codesOf = async (person: Person, query = '') => {
  const { body } = await person.get(PATH + query);
  return body.data.map(({ code }: { code: string }) => code);
};

// The global unit exists by now, so this also shows that a user with a company does not see it.
test('every company has a unit for pieces and one for square metres, and sees no others', async () => {
  expect(await codesOf(await anOwner())).toEqual(['unit', 'square_meter']);
});

// Without a code, the symbol supplies it: "Media lb" becomes media_lb. An empty precision becomes
// 3 for the weight that allows decimals, and the step follows as 0.001. Fractions are cut off, not
// rounded: 2.7 gives 2 and "7.9" gives 7. A precision of 9 is lowered to 6, the unreadable step
// "x" becomes 1, and an is_active of 2 counts as false.
test.each([
  {
    form: { name: 'Media libra', symbol: 'Media lb', family: 'WEIGHT', allows_decimals: 'si', precision: '' },
    stored: { code: 'media_lb', family: 'weight', allows_decimals: true, precision: 3, quantity_step: 0.001 },
  },
  {
    form: { code: 'Arroba  Grande', name: 'Arroba', symbol: '@', precision: 2.7, quantity_step: '0.5' },
    stored: { code: 'arroba_grande', family: 'count', precision: 2, quantity_step: 0.5, sort_order: 1000 },
  },
  {
    form: { name: 'Galón', symbol: 'gal', precision: 9, quantity_step: 'x', is_active: 2, sort_order: '7.9' },
    stored: { code: 'gal', precision: 6, quantity_step: 1, is_active: false, sort_order: 7 },
  },
])('the unit $form.name is completed to $stored', async ({ form, stored }) => {
  // The form names the company of the stranger, yet the stored unit has to belong to the owner:
  // the company comes from the session and not from the request.
  const { status, body } = await owner.post(PATH, { ...form, company_id: stranger.user.company_id });
  expect({ status, unit: body.data }).toMatchObject({
    status: 201,
    unit: { ...stored, company_id: owner.user.company_id },
  });
});

/**
 * Valid as it stands, so a case that overrides one field is refused for that field alone.
 */
const bottle = { name: 'Botella', symbol: 'bot' };
// A unit without symbol and code is refused for the symbol, from which the code would be derived.
// A step of 0.0000001 gets the same answer as 0, while 1e15 passes that check and fails in the
// validation of the model.
test.each([
  [{ name: 'Tarro' }, 'Unit symbol is required and must be 20 characters or less'],
  [{ ...bottle, code: 'x'.repeat(61) }, 'Unit code is required and must be 60 characters or less'],
  [{ ...bottle, name: { es: 'Botella' } }, 'Unit name is required and must be 120 characters or less'],
  [
    { ...bottle, family: 'time' },
    'Invalid unit family. Allowed: count, weight, volume, length, surface, package, other',
  ],
  [{ ...bottle, quantity_step: 0 }, 'Quantity step must be greater than 0'],
  [{ ...bottle, quantity_step: 0.0000001 }, 'Quantity step must be greater than 0'],
  [{ ...bottle, quantity_step: 1e15 }, 'Validation failed: quantity_step is too large'],
])('the unit %j is refused: %s', async (form, message) => {
  // Counts the whole table before and after, so a refusal that had already written a row would be
  // noticed.
  const before = await MeasurementUnit.count();
  const { status, body } = await owner.post(PATH, form);
  expect({ status, body }).toEqual({ status: 400, body: { success: false, message } });
  expect(await MeasurementUnit.count()).toBe(before);
});

test('simultaneous requests create one unit per code and company', async () => {
  const taken = { success: false, message: 'A unit with this code already exists' };
  // The three requests start before a reply is awaited, so they compete for the same code. Which
  // one wins is not fixed, hence the sorted statuses.
  const replies = await Promise.all([1, 2, 3].map(() => owner.post(PATH, { name: 'Frasco', symbol: 'fr' })));
  expect(replies.map(({ status }) => status).toSorted()).toEqual([201, 409, 409]);
  expect(replies.find(({ status }) => status === 409)?.body).toEqual(taken);
  expect((await stranger.post(PATH, { name: 'Frasco', symbol: 'fr' })).status).toBe(201);

  // A change can collide as well as a creation. "FR" is compared in its normalised form, so it
  // clashes with the stored "fr".
  const { body } = await owner.post(PATH, { name: 'Frasquito', symbol: 'frq' });
  const { status, body: refusal } = await owner.put(`${PATH}/${body.data.unit_id}`, { code: 'FR' });
  expect({ status, refusal }).toEqual({ status: 409, refusal: taken });
});

test('a change keeps what it does not name, and a retired unit leaves the list', async () => {
  const shop = await anOwner();
  const form = { name: 'Cubeta', symbol: 'cub', family: 'package', sort_order: 3 };
  const { body } = await shop.post(PATH, form);
  const path = `${PATH}/${body.data.unit_id}`;
  // Names two fields only. The expectation spreads the original form first, so family, symbol and
  // sort order have to survive the change.
  const changed = await shop.put(path, { name: 'Cubeta de huevos', is_active: false });
  expect(changed.body.data).toMatchObject({
    ...form,
    name: 'Cubeta de huevos',
    code: 'cub',
    is_active: false,
  });

  // The word "yes" does not switch the filter off, only "true" does. The retired unit then stands
  // between the two standard ones because of its sort order of 3.
  expect(await codesOf(shop, '?includeInactive=yes')).toEqual(['unit', 'square_meter']);
  expect(await codesOf(shop, '?includeInactive=true')).toEqual(['unit', 'cub', 'square_meter']);
});

test('products show the new symbol of their unit', async () => {
  const shop = await anOwner();
  const { body: unit } = await shop.post(PATH, { name: 'Cubeta', symbol: 'cub' });
  const { unit_id } = unit.data;
  await shop.post('/api/products', { name: 'Huevos', inventory_unit_id: unit_id });
  // This product has no chosen unit and shows "und", which must stay as it is when the other unit
  // gets its new symbol.
  await shop.post('/api/products', { name: 'Arepas' });
  await shop.put(`${PATH}/${unit_id}`, { symbol: 'cubeta' });
  const { body } = await shop.get('/api/products');
  expect(body.data).toMatchObject([{ unit: 'und' }, { unit: 'cubeta', inventoryUnit: { symbol: 'cubeta' } }]);
});

test('users cannot read or change units of another company, or change global units', async () => {
  const { body } = await stranger.post(PATH, { name: 'Costal', symbol: 'costal' });
  expect((await stranger.get(`${PATH}/${body.data.unit_id}`)).body.data).toMatchObject({ name: 'Costal' });
  // A unit of another company is reported as not found, which does not reveal that it exists. The
  // global unit is refused with 403 instead.
  const replies = [
    await owner.get(`${PATH}/${body.data.unit_id}`),
    await owner.put(`${PATH}/${body.data.unit_id}`, { name: 'Mine' }),
    await owner.put(`${PATH}/${globalKey}`, { name: 'Mine' }),
  ];
  expect(replies.map(({ status, body }) => [status, body.message])).toEqual([
    [404, 'Unit not found'],
    [404, 'Unit not found'],
    [403, 'Global units cannot be edited here'],
  ]);
});

test('products that only name their unit in words are counted in a unit of their company', async () => {
  const shop = await anOwner();
  const { company_id } = shop.user;
  // Writes the product through the model, so that it keeps a worded unit, or a link to the global
  // unit, until the service is run.
  const add = async (unit: string | null, inventory_unit_id: number | null = null) => {
    const { product_id } = await Product.create({ company_id, name: 'Arroz', unit, inventory_unit_id });
    return product_id;
  };
  // "KG" is recognised as the kilogram. "Bulto" moves from the global unit to one of the company,
  // with a code of its own. " Media Caja" loses its leading blank and becomes a new unit of the
  // family other. The long phrase has 29 characters, more than the 20 that a symbol may have, so
  // that product stays without a unit, like the one with null.
  const keys = [
    await add('KG'),
    await add('Bulto', globalKey),
    await add(' Media Caja'),
    await add('una unidad de muchas palabras'),
    await add(null),
  ];
  await ensureCompanyUnitsForAllExistingProducts();

  const products = await Product.findAll({ where: { product_id: keys }, include: { inventoryUnit: true } });
  expect(
    products.map(({ inventoryUnit: unit }) => unit && [unit.company_id, unit.code, unit.family]),
  ).toEqual([
    [company_id, 'kilogram', 'weight'],
    [company_id, 'bulto', 'other'],
    [company_id, 'media_caja', 'other'],
    null,
    null,
  ]);

  // The spy still passes calls on. A second run, and the listing after it, must not write through
  // db.run, which shows that repeating the service changes nothing.
  const write = vi.spyOn(db, 'run');
  await ensureCompanyUnitsForAllExistingProducts();
  expect(await codesOf(shop)).toEqual(['unit', 'bulto', 'media_caja', 'square_meter', 'kilogram']);
  expect(write).not.toHaveBeenCalled();
  write.mockRestore();
});

test('a user without a company sees the global units and cannot create any', async () => {
  const { email, password, user } = await anOwner();
  // The company is removed before the new sign-in, so the session that is tested begins without
  // one.
  await User.update({ company_id: null }, { user_id: user.user_id });
  const person = await signIn(email, password);
  expect(await codesOf(person)).toEqual(['bultos']);
  const { status, body } = await person.post(PATH, bottle);
  expect({ status, message: body.message }).toEqual({
    status: 403,
    message: 'Company context is required to manage measurement units',
  });
});
