/*
 * Checks how presentations of a product (a size with its own price) are created, changed, saved as
 * a set and kept apart between companies, and above all when their prices follow the price of the
 * product. Two owners are signed in once before the tests, and nearly all tests work for the
 * first, using the second for foreign data. Isolation comes from a fresh product in each test or
 * table row, not from cleaning up. The price tables share one pattern: set a product price, add a
 * presentation, apply some steps, change the product price again and read the presentation.
 */
import { beforeAll, expect, test } from 'vitest';
import { User } from '../../server/model/access/user.ts';
import { MeasurementUnit } from '../../server/model/catalog/measurementUnit.ts';
import { Product } from '../../server/model/catalog/product.ts';
import { ProductPresentation } from '../../server/model/catalog/productPresentation.ts';
import { roundMoney } from '../../shared/amounts.ts';
import { anOwner, type Person, signIn } from '../support/server.ts';

const PATH = '/api/product-presentations';

let owner: Person;
let stranger: Person;
beforeAll(async () => {
  owner = await anOwner();
  stranger = await anOwner();
});

/**
 * The default owner is looked up at each call, after beforeAll has assigned it. The product is
 * written through the model without a price, so tests that depend on one must set it first.
 */
const aProduct = async ({ user }: Person = owner) => {
  const { product_id } = await Product.create({ company_id: user.company_id, name: 'Arroz' });
  return product_id;
};

const aUnit = async ({ user }: Person = owner) => {
  const { company_id } = user;
  // A new code for each call keeps units apart although they share name and symbol.
  const code = crypto.randomUUID();
  const fields = { allows_decimals: true, precision: 3, quantity_step: 0.5 };
  const { unit_id } = await MeasurementUnit.create({
    company_id,
    code,
    name: 'Kilo',
    symbol: 'kg',
    ...fields,
  });
  return unit_id;
};

const gram = { equivalence_units: 0.001 };
/**
 * The valid base form that tests spread first and then override, so each case shows just the field
 * it is about.
 */
const box = { name: 'Caja', equivalence_units: 12, sale_price: 24_000 };

/**
 * Throws unless the reply is 201, so that a failed preparation stops the test here with its
 * message. Tests that expect a refusal post directly instead.
 */
const add = async (product_id: number, form: object = {}, person = owner) => {
  const { status, body } = await person.post(PATH, { ...box, product_id, ...form });
  if (status !== 201) throw new Error(`The presentation was refused: ${body.message}`);
  return body.data;
};

/**
 * Sends the full set for a product and returns the raw reply. The loose types let tests pass
 * invalid ids and null entries.
 */
const save = (product_id: unknown, ...presentations: unknown[]) =>
  owner.put(`${PATH}/bulk`, { product_id, presentations });

/** Names of a product's presentations in their order, with a star after the default one. */
const listPresentations = async (product_id: number, person = owner) => {
  const { body } = await person.get(`${PATH}/by-product/${product_id}`);
  // Joining without an argument puts commas between names, so the result reads like "Libra*,Caja",
  // and a product without presentations gives an empty string.
  return body.data.map(({ name, is_default }: typeof body.data) => name + (is_default ? '*' : '')).join();
};

test('a presentation takes missing values from its unit', async () => {
  const [presentation_unit_id, theirs] = [await aUnit(), await aUnit(stranger)];
  const ofUnit = { presentation_unit_id, allows_decimal_quantity: true, quantity_step: 0.5 };
  // The first case inherits both quantity settings from the unit, and the second keeps its own,
  // with the text "2" stored as a number. In the third, another company's unit and a negative step
  // become null instead of causing a refusal, and the numeric barcode becomes text. Saving a whole
  // set is stricter and refuses such a unit with 400.
  const cases = [
    [{ presentation_unit_id }, ofUnit],
    [
      { presentation_unit_id, allows_decimal_quantity: false, quantity_step: '2' },
      { ...ofUnit, allows_decimal_quantity: false, quantity_step: 2 },
    ],
    [
      { presentation_unit_id: theirs, quantity_step: -1, barcode: 7701234567890 },
      {
        presentation_unit_id: null,
        allows_decimal_quantity: null,
        quantity_step: null,
        barcode: '7701234567890',
      },
    ],
  ] as const;
  for (const [form, stored] of cases) {
    const product_id = await aProduct();
    // A price of zero is a real value here and must not be replaced by a default or treated as
    // missing.
    const { presentation_id } = await add(product_id, { ...form, sale_price: 0 });
    const { body } = await owner.get(`${PATH}/${presentation_id}`);
    expect(body.data).toMatchObject({ ...box, ...stored, sale_price: 0, is_active: true, product_id });
  }
});

test('a product has one default presentation at most', async () => {
  const product_id = await aProduct();
  await add(product_id, { name: 'Libra', is_default: 'yes' });
  // The text "yes" marked Libra as default, but "si" does not count as true, so Libra keeps its
  // star. The number 1 in the change below does count, and the default then moves to Caja, which
  // is listed first.
  const { presentation_id } = await add(product_id, { name: 'Caja', is_default: 'si' });
  expect(await listPresentations(product_id)).toBe('Libra*,Caja');
  await owner.put(`${PATH}/${presentation_id}`, { is_default: 1 });
  expect(await listPresentations(product_id)).toBe('Caja*,Libra');

  const names = ['Bulto', 'Bolsa', 'Bolsa', 'Arroba'];
  // Four requests race, each asking to be the default. Exactly one of the two called "Bolsa" must
  // lose with 409, whichever it is, hence the sorted statuses. Afterwards a single star must
  // remain although three were stored.
  const replies = await Promise.all(
    names.map(name => owner.post(PATH, { ...box, product_id, name, is_default: true })),
  );
  expect(replies.map(({ status }) => status).toSorted()).toEqual([201, 201, 201, 409]);
  expect((await listPresentations(product_id)).match(/\*/g)).toHaveLength(1);
});

test('a change keeps the fields that it does not name, and simultaneous changes are all stored', async () => {
  const product_id = await aProduct();
  const { presentation_id } = await add(product_id, { barcode: '1', is_active: false });
  const path = `${PATH}/${presentation_id}`;
  // Each request names different fields. If one of them wrote back a whole row that it had read
  // earlier, it would undo the others. The product_id and company_id in the second form must be
  // ignored, and the empty barcode is stored as null.
  await Promise.all([
    owner.put(path, { sale_price: 25_000 }),
    owner.put(path, { name: 'CAJA', product_id: 1, company_id: 1 }),
    owner.put(path, { barcode: '' }),
  ]);
  const stored = { ...box, name: 'CAJA', sale_price: 25_000, barcode: null, is_active: false, product_id };
  expect((await owner.get(path)).body.data).toMatchObject(stored);
});

// A presentation follows when its price equals the product price times its size, rounded to cents:
// 12 × 1000.1 = 12,001.2 becomes 12 × 1200.5 = 14,406. Two units at 1000.1 do not match, so they
// stay. A new price that rounds to zero is not applied: 0.001 × 4.5 = 0.0045 leaves the gram at 1.
// A zero price follows only if the product had no price before, so the gram given away stays at 0.
// A new unit sent with the new price also leaves it alone.
test.each([
  { is: 'one unit at its price', form: {}, sale_price: 1200.5 },
  { is: 'one unit that is not offered now', form: { is_active: false }, sale_price: 1200.5 },
  { is: 'one unit with a price of its own', form: { sale_price: 900 }, sale_price: 900 },
  { is: 'more of it for the same money', form: { equivalence_units: 2 }, sale_price: 1000.1 },
  { is: 'one unit of what had no price', before: null, form: { sale_price: 0 }, sale_price: 1200.5 },
  { is: 'one unit of what has no price any more', after: null, form: {}, sale_price: 1000.1 },
  { is: 'a dozen', form: { equivalence_units: 12, sale_price: 12_001.2 }, sale_price: 14_406 },
  { is: 'a gram', before: 9800, after: 10_200, form: { ...gram, sale_price: 9.8 }, sale_price: 10.2 },
  { is: 'a gram that would cost 0.0045', after: 4.5, form: { ...gram, sale_price: 1 }, sale_price: 1 },
  {
    is: 'a gram that was given away at 4.50 a kilo',
    before: 4.5,
    form: { ...gram, sale_price: 0 },
    sale_price: 0,
  },
  { is: 'one unit of what is counted by the gram now', unit: 'g', form: {}, sale_price: 1000.1 },
])(
  '$is costs $sale_price once the product has another price',
  async ({ before = 1000.1, after = 1200.5, unit, ...expected }) => {
    // The defaults in the destructuring replace undefined but not null, so a row with null really
    // tests a product without a price.
    const product_id = await aProduct();
    const price = (selling_price: number | null, unit?: string) =>
      owner.put(`/api/products/${product_id}`, { selling_price, unit });
    await price(before);
    const { presentation_id } = await add(product_id, {
      equivalence_units: 1,
      sale_price: before,
      ...expected.form,
    });
    // An update that names no price must not break the link between the two prices, so one is
    // placed between adding the presentation and the price change.
    await owner.put(`/api/products/${product_id}`, { description: 'De la cosecha nueva' });
    expect((await price(after, unit)).status).toBe(200);
    expect((await owner.get(`${PATH}/${presentation_id}`)).body.data.sale_price).toBe(expected.sale_price);
  },
);

test('a kilo keeps its price while its product is counted by the gram, until its size is corrected', async () => {
  const product_id = await aProduct();
  const change = (form: object) => owner.put(`/api/products/${product_id}`, form);
  await change({ unit: 'kg', selling_price: 9800 });
  const { presentation_id } = await add(product_id, { equivalence_units: 1, sale_price: 9800 });
  const path = `${PATH}/${presentation_id}`;
  // Applies the forms in order as separate requests, requires each to succeed and returns the
  // price after the last. Whether unit and price arrive together or one after the other is part of
  // what is tested.
  const priceAfter = async (...forms: object[]) => {
    for (const form of forms) expect((await change(form)).status).toBe(200);
    return (await owner.get(path)).body.data.sale_price;
  };
  // With the product counted in grams, size 1 no longer means a kilo, so 4.2 must not be copied.
  // Back at kilos and 9800 the prices match again, and the rise to 10,200 is followed.
  expect(await priceAfter({ unit: 'g' }, { selling_price: 4.2 })).toBe(9800);
  expect(await priceAfter({ unit: 'kg', selling_price: 9800 }, { selling_price: 10_200 })).toBe(10_200);
  expect(await priceAfter({ unit: 'g', selling_price: 4.2 })).toBe(10_200);
  // Correcting the size to 1000 at 4200 matches 1000 × 4.2, so following resumes and 4.5 a gram
  // gives 4500.
  await owner.put(path, { equivalence_units: 1000, sale_price: 4200 });
  expect(await priceAfter({ selling_price: 4.5 })).toBe(4500);
});

// Prices are listed first at 2000 a bottle and then back at 2500. Six bottles at 2500 make 15,000,
// so a pack entered at that price follows down to 12,000 and up again. A pack entered at 12,000
// has its own price and must stay there, even though it happens to equal 6 × 2000 in between. The
// flag has_own_price changes neither outcome.
test.each([
  { form: { sale_price: 12_000 }, prices: [12_000, 12_000] },
  { form: { sale_price: 12_000, has_own_price: true }, prices: [12_000, 12_000] },
  { form: { sale_price: 15_000 }, prices: [12_000, 15_000] },
  // A form of an earlier version, in which the user has typed the proposed price.
  { form: { sale_price: 15_000, has_own_price: true }, prices: [12_000, 15_000] },
  // A program that sends back what it has read, with another price.
  { form: { sale_price: 12_000, has_own_price: false }, prices: [12_000, 12_000] },
])('after a week at 2000 a bottle, a pack with $form costs $prices.1', async ({ form, prices }) => {
  const product_id = await aProduct();
  const sell = (selling_price: number) => owner.put(`/api/products/${product_id}`, { selling_price });
  await sell(2500);
  const pack = await add(product_id, { equivalence_units: 6, ...form });
  const read = async () => (await owner.get(`${PATH}/${pack.presentation_id}`)).body.data;
  await sell(2000);
  const { sale_price } = await read();
  // Meanwhile the whole set is saved with another name, by the present form and by earlier ones.
  const renamed = { ...(await read()), name: 'Paca' };
  // Saving again with an unchanged price, whatever the flag says, must not alter whether the pack
  // follows. The danger is the 12,000 pack, whose price matches the product just now.
  for (const has_own_price of [undefined, true, false]) await save(product_id, { ...renamed, has_own_price });
  await sell(2500);
  expect([sale_price, (await read()).sale_price]).toEqual(prices);
});

// The product goes from 2500 to 3000 after the steps. A pack put back to 6 × 2500 = 15,000 follows
// to 18,000, and so does one whose size is corrected so that 15,000 fits. Doubling the size to 12
// breaks the match, so 15,000 stays. For a third, 0.333333 × 2500 rounds to 833.33, and the new
// price rounds to 1000. A single piece also starts to follow when the product's price reaches its
// own, unlike the pack of six in the previous table.
test.each([
  {
    is: 'a pack after a week at 12,000',
    size: 6,
    steps: [{ pack: 12_000 }, { pack: 15_000 }],
    price: 18_000,
  },
  { is: 'a pack whose size was forgotten', size: 1, steps: [{ pack: 15_000 }, { size: 6 }], price: 18_000 },
  { is: 'a pack whose size has changed', size: 6, steps: [{ size: 12 }], price: 15_000 },
  { is: 'a third', size: 0.333333, steps: [{ pack: 800 }, { pack: 833.33 }], price: 1000 },
  { is: 'a piece that was dearer first', size: 1, steps: [{ pack: 2800 }, { bottle: 2800 }], price: 3000 },
  {
    is: 'such a piece, if its product had no price meanwhile',
    size: 1,
    steps: [{ pack: 2800 }, { bottle: 2800 }, { bottle: null }],
    price: 3000,
  },
  {
    is: 'a piece that is still dearer',
    size: 1,
    steps: [{ pack: 2800 }, { bottle: 2700 }],
    price: 2800,
  },
])('$is costs $price once a bottle costs 3000 instead of 2500', async ({ size, steps, price }) => {
  const product_id = await aProduct();
  const sell = (selling_price?: number | null) => owner.put(`/api/products/${product_id}`, { selling_price });
  await sell(2500);
  // Rounding makes the starting price the one that the size implies, so every row begins with a
  // presentation that follows its product.
  const sale_price = roundMoney(2500 * size);
  const { presentation_id } = await add(product_id, { equivalence_units: size, sale_price });
  const path = `${PATH}/${presentation_id}`;
  for (const { bottle, pack, size } of steps as { bottle?: number | null; pack?: number; size?: number }[]) {
    // A bottle price of null is a step of its own, which removes the product's price, so the test
    // is for undefined. In the other steps a missing pack or size leaves that field as it was.
    if (bottle !== undefined) await sell(bottle);
    else await owner.put(path, { sale_price: pack, equivalence_units: size });
  }
  await sell(3000);
  expect((await owner.get(path)).body.data.sale_price).toBe(price);
});

test('one piece follows the price of its product after "Unidad" was renamed to "Botella", and a box does not', async () => {
  const product_id = await aProduct();
  const change = (form: object) => owner.put(`/api/products/${product_id}`, form);
  // Botella is made without a family and Bulto in the family "package", and this difference
  // decides the result below.
  for (const unit of [{ name: 'Botella' }, { name: 'Bulto', family: 'package' }]) {
    await owner.post('/api/measurement-units', { ...unit, symbol: unit.name });
  }
  await change({ unit: 'und', selling_price: 2500 });
  const { presentation_id } = await add(product_id, { equivalence_units: 1, sale_price: 2500 });
  const prices: number[] = [];
  for (const form of [
    { unit: 'Botella' },
    { selling_price: 2600 },
    { unit: 'Bulto' },
    { selling_price: 60_000 },
  ]) {
    expect((await change(form)).status).toBe(200);
    prices.push((await owner.get(`${PATH}/${presentation_id}`)).body.data.sale_price);
  }
  // Switching from "und" to Botella keeps the link, so 2600 is followed. After the switch to Bulto
  // one unit of the product is a package, and 60,000 must not become the price of one piece.
  expect(prices).toEqual([2500, 2600, 2600, 2600]);
});

test('a saved set replaces the one that the product had', async () => {
  const product_id = await aProduct();
  const kept = await add(product_id, { name: 'Libra', is_default: true });
  await add(product_id, { name: 'Bulto', is_active: false });
  const presentation_unit_id = await aUnit();
  // The set is complete: Bulto is left out and disappears, though it was inactive, and Libra
  // survives because its id is sent. Its name is trimmed and its price turned into a number. It
  // also loses its default mark, which the set does not repeat, whereas a change to a single
  // presentation keeps fields that it does not name.
  const { body } = await save(
    product_id,
    { ...box, presentation_unit_id },
    { ...box, presentation_id: kept.presentation_id, name: ' libra ', sale_price: '3000' },
  );
  expect(body).toMatchObject({
    message: 'Presentations saved successfully',
    data: [
      { presentation_id: kept.presentation_id, name: 'libra', sale_price: 3000, is_default: false },
      { name: 'Caja', presentationUnit: { unit_id: presentation_unit_id, symbol: 'kg' } },
    ],
  });
  expect(await listPresentations(product_id)).toBe('libra,Caja');
});

test('an invalid set of presentations is refused, and the product keeps its previous ones', async () => {
  const product_id = await aProduct();
  const { presentation_id } = await add(product_id, { name: 'Libra', is_default: true });
  const other = await add(await aProduct(), { name: 'Other' });
  const theirUnit = await aUnit(stranger);
  // Each entry holds a set, the status and the message. Several sets put a valid box before the
  // faulty entry, so storing entries before all are checked would leave a trace. Names are
  // compared without regard to case or outer spaces, so "Caja" and "CAJA " clash. "LIBRA" without
  // an id conflicts with the stored Libra even though the set is meant to replace it.
  const refusals: [unknown[], number, string][] = [
    [[], 400, 'At least one presentation is required'],
    [[null], 400, 'Presentation name is required'],
    [[{ ...box, equivalence_units: 0 }], 400, 'Invalid equivalence_units for presentation "Caja"'],
    [
      [box, { ...box, name: 'Sin precio', sale_price: '' }],
      400,
      'Invalid sale_price for presentation "Sin precio"',
    ],
    [[{ ...box, sale_price: -0.001 }], 400, 'Invalid sale_price for presentation "Caja"'],
    [[{ ...box, sale_price: 1e10 }], 400, 'Validation failed: sale_price is too large'],
    [
      [{ ...box, sale_price: 0.004 }],
      400,
      'Validation failed: sale_price must have at most two decimal places',
    ],
    [
      [{ ...box, name: 'x'.repeat(101) }],
      400,
      'Validation failed: name must have between 1 and 100 characters',
    ],
    [[{ ...box, presentation_unit_id: theirUnit }], 400, `Presentation unit ${theirUnit} not found`],
    [
      [
        { ...box, is_default: true },
        { ...box, name: 'Bulto', is_default: true },
      ],
      400,
      'Only one presentation can be default',
    ],
    [[box, { ...box, name: 'CAJA ' }], 400, 'There are duplicate presentation names in the request'],
    [[{ ...box, name: 'LIBRA' }], 409, 'A presentation with name "LIBRA" already exists for this product'],
    [
      [box, { ...box, name: 'Bulto', presentation_id: other.presentation_id }],
      404,
      `Presentation ${other.presentation_id} not found for this product`,
    ],
  ];
  // The snapshot covers the whole table, so a refused set that touched another product, such as
  // the one owning the foreign id, would be noticed too.
  const before = await ProductPresentation.findAll();
  for (const [presentations, status, message] of refusals) {
    expect(await save(product_id, ...presentations)).toMatchObject({
      status,
      body: { success: false, message },
    });
  }
  expect(await ProductPresentation.findAll()).toEqual(before);

  // The same name is accepted once the id comes with it, because the entry then updates the stored
  // Libra instead of competing with it.
  const { status, body } = await save(product_id, { ...box, presentation_id, name: 'Libra' });
  expect([status, body.data.length]).toEqual([200, 1]);
});

test('products and presentations of another company are missing', async () => {
  const product_id = await aProduct(stranger);
  const { presentation_id } = await add(product_id, {}, stranger);
  const path = `${PATH}/${presentation_id}`;
  // The first three requests reach for the product and the last three for the presentation, which
  // decides the message. All answer 404, the same as for something that does not exist.
  const replies = [
    await owner.get(`${PATH}/by-product/${product_id}`),
    await owner.post(PATH, { ...box, product_id }),
    await save(product_id, box),
    await owner.get(path),
    await owner.put(path, { name: 'Mine' }),
    await owner.delete(path),
  ];
  const [product, presentation] = ['Product not found', 'Presentation not found'];
  expect(replies.map(({ status, body }) => [status, body.message])).toEqual(
    [product, product, product, presentation, presentation, presentation].map(message => [404, message]),
  );
  // The foreign change and deletion had no effect: the name is still "Caja". Its own company can
  // then delete it, which leaves an empty list.
  expect(await listPresentations(product_id, stranger)).toBe('Caja');
  expect((await stranger.delete(path)).body).toEqual({
    success: true,
    message: 'Presentation deleted successfully',
  });
  expect(await listPresentations(product_id, stranger)).toBe('');
});

test('a presentation needs a product and a company', async () => {
  const product_id = await aProduct();
  // A missing id, zero and text that is not a number all count as no product.
  for (const missing of [undefined, 0, 'x']) {
    expect((await save(missing, box)).body.message).toBe('product_id is required');
  }
  // A separate owner loses the company here, because the shared one is still needed with it.
  // Signing in comes after the update, so the session starts without a company.
  const { email, password, user } = await anOwner();
  await User.update({ company_id: null }, { user_id: user.user_id });
  const person = await signIn(email, password);
  // The product exists but belongs to the shared owner's company. Creating fails first on the
  // missing company with 400, while reading just finds no such product.
  const replies = [
    await person.post(PATH, { ...box, product_id }),
    await person.get(`${PATH}/by-product/${product_id}`),
  ];
  expect(replies.map(({ status, body }) => [status, body.message])).toEqual([
    [400, 'company_id is required'],
    [404, 'Product not found'],
  ]);
});
