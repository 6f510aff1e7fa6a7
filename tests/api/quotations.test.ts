/*
 * Follows quotations through the API from creation and change to conversion into a sale, and
 * checks replies, stock, cash sessions and stored rows. Most tests set up a shop of their own,
 * create a quotation with one helper and convert it with another, passing only the fields that
 * matter. One further shop is shared as the source of ids that belong to another company. Rows are
 * written directly through the models where a state is needed that the API would refuse or that is
 * quicker to reach that way.
 */
import { expect, test, vi } from 'vitest';
import { Inventory } from '../../server/model/catalog/inventory.ts';
import { Location } from '../../server/model/catalog/location.ts';
import { ProductPresentation } from '../../server/model/catalog/productPresentation.ts';
import { DocumentNumber } from '../../server/model/documentNumber.ts';
import { PosSale } from '../../server/model/sales/posSale.ts';
import { PosTerminal } from '../../server/model/sales/posTerminal.ts';
import { Quotation } from '../../server/model/sales/quotation.ts';
import { QuotationItem } from '../../server/model/sales/quotationItem.ts';
import { freezeClock } from '../support/clock.ts';
import { aColleague, type Person } from '../support/server.ts';
import { anOpenShop, aShop, type Shop } from '../support/shop.ts';

const PATH = '/api/quotations';
/**
 * Created once while the module loads. Its product, client and location exist, so a refusal of
 * their ids shows that the company is checked and not just whether the id exists.
 */
const stranger = await aShop();

/** Creates a quotation for two units of the first product. `more` extends or replaces parts of the request. */
async function offer(shop: Shop, more: object = {}) {
  // `more` is spread after `items`, so a test can replace the lines altogether. Any status but 201
  // throws, which lets callers use the returned quotation without checking it.
  const items = [{ product_id: shop.products[0], quantity: 2 }];
  const { status, body } = await shop.owner.post(PATH, { items, ...more });
  if (status !== 201) throw new Error(`The quotation was refused: ${body.message}`);
  return body.data;
}

/**
 * Needs only the id of the quotation. `more` comes last and can override the location, which the
 * tests of refused conversions use to send an empty or a foreign one.
 */
const convert = (shop: Shop, { quotation_id }: { quotation_id: number }, more: object = {}) =>
  shop.owner.post(`${PATH}/${quotation_id}/convert-to-sale`, { location_id: shop.location_id, ...more });

test('a quotation takes missing values from its products, and is returned complete', async () => {
  const shop = await aShop({ products: [{ name: 'Arroz', price: 1000, cost: 600 }, { price: 50 }] });
  const [rice, other] = shop.products;
  // The first line leaves out quantity, price and description, which must become 1, the product's
  // price of 1000 and its name. The second line overrides price and description. The status is
  // trimmed and put in lower case, and the tax 'none' counts as 0.
  const quotation = await offer(shop, {
    client_id: shop.client_id,
    valid_until: '2026-03-10',
    status: ' SENT ',
    discount: 100,
    tax: 'none',
    items: [
      { product_id: rice, discount: 50, tax: 19 },
      { product_id: other, quantity: 0.5, unit_price: 80, description: 'Suelto' },
    ],
  });
  // The first line is 1000 - 50 + 19 = 969 and the second 0.5 * 80 = 40. The subtotal of 1040 is
  // taken before discounts and taxes. The discount adds up the line's 50 and the quotation's 100,
  // so the total is 1040 - 150 + 19 = 909.
  expect(quotation).toMatchObject({
    quotation_number: expect.stringMatching(/^COT-\d{8}-0001$/),
    status: 'sent',
    valid_until: '2026-03-10 00:00:00',
    subtotal: 1040,
    discount: 150,
    tax: 19,
    total_amount: 909,
    notes: null,
    converted_sale_id: null,
    client: { client_id: shop.client_id, name: 'Doña Rosa' },
    createdBy: { user_id: shop.owner.user.user_id },
    items: [
      { quantity: 1, unit_price: 1000, cost_price: 600, line_total: 969, description: 'Arroz' },
      { quantity: 0.5, unit_price: 80, line_total: 40, description: 'Suelto', presentation: null },
    ],
  });
  expect(quotation.items[0].product).toMatchObject({ product_id: rice, name: 'Arroz', selling_price: 1000 });
  const { body } = await shop.owner.get(`${PATH}/${quotation.quotation_id}`);
  // Reading the quotation must give exactly what creating it returned, including the nested
  // client, products and items.
  expect(body).toEqual({ success: true, message: 'Cotización cargada', data: quotation });
});

test('a refused quotation names the reason and is not stored', async () => {
  const shop = await aShop();
  const [product_id] = shop.products;
  // Puts a valid line in front of the one under test, so a check that looks at the first line
  // alone would not pass. `more` can replace the product as well.
  const line = (more: object) => ({ items: [{ product_id }, { product_id, ...more }] });
  // The limits are hit by the smallest step: 1001 exceeds a line of 1000, and 2001 exceeds the two
  // lines together. A quantity of null is refused, although a missing quantity counts as 1.
  const refusals: [form: object, status: number, message: string][] = [
    [{}, 400, 'La cotización debe tener al menos un item'],
    [{ items: [] }, 400, 'La cotización debe tener al menos un item'],
    [{ items: [{ product_id: 'x' }, null] }, 400, 'Selecciona productos o servicios válidos'],
    [
      line({ product_id: stranger.products[0] }),
      400,
      `Producto o servicio no encontrado: ${stranger.products[0]}`,
    ],
    [line({ quantity: 0 }), 400, 'La cantidad debe ser mayor a 0'],
    [line({ quantity: null }), 400, 'La cantidad debe ser mayor a 0'],
    [line({ unit_price: -1 }), 400, 'El precio debe ser mayor o igual a 0'],
    [line({ unit_price: 1e14 }), 400, 'Validation failed: '],
    [line({ discount: 1001 }), 400, 'Un descuento es mayor que el valor de su línea'],
    [{ ...line({}), discount: 2001 }, 400, 'El total de la cotización no puede ser menor que 0'],
    [line({ discount: -1 }), 400, 'El descuento y el impuesto no pueden ser menores que 0'],
    [line({ tax: -1 }), 400, 'El descuento y el impuesto no pueden ser menores que 0'],
    [{ ...line({}), discount: -1 }, 400, 'El descuento y el impuesto no pueden ser menores que 0'],
    [line({ description: 'a'.repeat(501) }), 400, 'Validation failed: description'],
    [line({ presentation_id: 999 }), 404, 'Presentation not found for product: 999'],
    [{ ...line({}), client_id: stranger.client_id }, 404, 'Client not found'],
    [{ ...line({}), issue_date: 'soon' }, 400, 'Validation failed: issue_date'],
  ];
  for (const [form, status, message] of refusals) {
    const reply = await shop.owner.post(PATH, form);
    // The messages are compared as parts, since some of the expected texts are only the beginning
    // of what the server answers.
    expect([reply.status, reply.body.message]).toEqual([status, expect.stringContaining(message)]);
  }
  // Many of these requests contain a valid first line, so the count also shows that no
  // half-finished quotation was left behind.
  expect(await Quotation.count({ company_id: shop.company_id })).toBe(0);
});

test('quotations are numbered per company and business day, also for simultaneous requests and past 9999', async () => {
  // The numbers contain the day, so the quotations compared here have to fall on the same one.
  freezeClock();
  const shop = await aShop();
  const [{ quotation_number }, other] = [await offer(shop), await offer(await aShop())];
  // Each company starts its own count, so the first quotation of two new shops has the same
  // number.
  expect(other.quotation_number).toBe(quotation_number);

  // Cutting the last five characters, '-0001', leaves the prefix with the day. Together with the
  // company it is the key of the counter, which is set to 9998 so that the next numbers cross the
  // limit of four digits.
  await DocumentNumber.update(
    { last_number: 9998 },
    { series: `${quotation_number.slice(0, -5)}/${shop.company_id}` },
  );
  // Three requests at once must get three different numbers. They are sorted as text, which is why
  // '9999' comes last in the expected list.
  const numbers = await Promise.all([1, 2, 3].map(async () => (await offer(shop)).quotation_number));
  expect(numbers.map(number => number.split('-')[2]).toSorted()).toEqual(['10000', '10001', '9999']);

  // These two time zones never have the same date.
  const days = [];
  // The first zone is 14 hours ahead of UTC and the second 11 hours behind, 25 hours in total. The
  // first is therefore always on a later date, which the eight-digit days show when compared as
  // numbers.
  for (const zone of ['Pacific/Kiritimati', 'Pacific/Pago_Pago']) {
    vi.stubEnv('LUMIDORA_BUSINESS_TIME_ZONE', zone);
    days.push((await offer(shop)).quotation_number.split('-')[1]);
  }
  // Removes the time zone again, as it would otherwise apply to the tests that follow in this
  // file.
  vi.unstubAllEnvs();
  expect(Number(days[0])).toBeGreaterThan(Number(days[1]));
});

test('an update changes only what it names', async () => {
  const shop = await aShop({ products: [{ price: 1000 }] });
  // Two units at 1000 less a discount of 100 make the total of 1900 that must survive a change of
  // the status.
  const { quotation_id, items } = await offer(shop, {
    notes: 'Hoy',
    discount: 100,
    client_id: shop.client_id,
  });
  const change = async (form: object) => (await shop.owner.put(`${PATH}/${quotation_id}`, form)).body.data;

  expect(await change({ status: 'accepted' })).toMatchObject({ notes: 'Hoy', total_amount: 1900, items });
  // Empty texts clear the notes and the client, whereas fields that are not sent keep their value.
  // The total follows the new discount: 2000 - 300 = 1700.
  expect(await change({ discount: 300, notes: '', client_id: '' })).toMatchObject({
    status: 'accepted',
    notes: null,
    client: null,
    discount: 300,
    total_amount: 1700,
  });
  const changed = await change({ items: [{ product_id: shop.products[0], quantity: 3 }], status: 'lost' });
  // New lines replace the old ones and the discount starts again at 0 because the request names
  // none, so the total is 3 * 1000. The unknown status 'lost' becomes 'draft' instead of being
  // refused.
  expect(changed).toMatchObject({
    status: 'draft',
    discount: 0,
    total_amount: 3000,
    items: [{ quantity: 3 }],
  });
  expect(await QuotationItem.count({ quotation_id })).toBe(1);

  // The first request combines a bad list of items with a valid status. The comparison after the
  // loop makes sure that the valid part is not applied on its own.
  const refusals = [
    [{ items: [], status: 'sent' }, 'La cotización debe tener al menos un item'],
    [{ discount: 3001 }, 'El total de la cotización no puede ser menor que 0'],
    [{ tax: -1 }, 'El descuento y el impuesto no pueden ser menores que 0'],
  ] as const;
  for (const [form, message] of refusals) {
    const refused = await shop.owner.put(`${PATH}/${quotation_id}`, form);
    expect([refused.status, refused.body.message]).toEqual([400, message]);
  }
  expect((await shop.owner.get(`${PATH}/${quotation_id}`)).body.data).toEqual(changed);
});

test('an accepted quotation becomes a sale on credit of the same amounts, and is final from then on', async () => {
  const shop = await aShop({ products: [{ stock: 30 }] });
  const [product_id = 0] = shop.products;
  const { presentation_id } = await ProductPresentation.create({
    company_id: shop.company_id,
    product_id,
    name: 'Caja',
    equivalence_units: 12,
  });
  // The amounts are chosen to need rounding: 0.1 + 0.2 is not exactly 0.3 in floating point. The
  // subtotal is 18000.10 + 300 = 18300.10, and with a discount of 0.30 and a tax of 62 the total
  // is 18361.80.
  const quotation = await offer(shop, {
    client_id: shop.client_id,
    discount: 0.1,
    tax: 5,
    items: [
      { product_id, presentation_id, quantity: 2, unit_price: 9000.05, discount: 0.2 },
      { product_id, quantity: 0.3, unit_price: 1000, tax: 57 },
    ],
  });
  const { status, body } = await convert(shop, quotation);
  expect([status, body.message]).toEqual([200, 'Cotización convertida a venta']);
  // The amounts of the quotation itself serve as the expected values, so the sale must arrive at
  // the same figures to the cent.
  const { subtotal, discount, tax, total_amount } = quotation;
  expect(body.data.sale).toMatchObject({
    invoice_number: expect.stringMatching(/^POS-/),
    client_id: shop.client_id,
    payment_status: 'PENDING',
    status: 'PENDING',
    notes: `Generada desde cotización ${quotation.quotation_number}`,
    ...{ subtotal, discount, tax, total_amount },
  });
  expect(body.data.quotation).toMatchObject({
    status: 'converted',
    converted_sale_id: body.data.sale.sale_id,
    items: [{ presentation: { name: 'Caja' } }, { presentation: null }],
  });
  // Two boxes of 12 and 0.3 single units take 24.3 from the stock of 30.
  expect(await shop.stockOf(product_id)).toBe(5.7);

  const own = `${PATH}/${quotation.quotation_id}`;
  // These run after the conversion. Even an update without any field is refused, because the sale
  // now rests on the quotation.
  const refusals = [
    await convert(shop, quotation),
    await shop.owner.put(own, {}),
    await shop.owner.delete(own),
  ];
  expect(refusals.map(reply => [reply.status, reply.body.message])).toEqual([
    [400, 'La cotización ya fue convertida'],
    [400, 'No se puede editar una cotización convertida'],
    [400, 'No se puede eliminar una cotización convertida'],
  ]);
});

test('a quotation that a colleague has changed cannot be sold before the seller has seen the change', async () => {
  const shop = await aShop({ products: [{ price: 1000 }, { price: 1000 }] });
  const { owner, client_id, products } = shop;
  const { quotation_id, version } = await offer(shop);
  const path = `${PATH}/${quotation_id}`;
  // Both products cost 1000, so the first change keeps the total and must be noticed nonetheless.
  // The last one touches only the notes, which do not affect what is sold or to whom.
  const changes = [
    { items: [{ product_id: products[1], quantity: 2 }] },
    { client_id },
    { discount: 100 },
    { notes: 'Con domicilio' },
  ];
  const replies = [];
  let seen = version;
  for (const change of changes) {
    const { body } = await owner.put(path, change);
    // The conversion sends the version from before the change. `seen` moves on only afterwards, so
    // each round tests a single change and not the sum of those before it.
    replies.push((await convert(shop, { quotation_id }, { version: seen })).body.message);
    seen = body.data.version;
  }
  const refusal = 'La cotización cambió. Revisa el cliente y el total.';
  expect(replies).toEqual([refusal, refusal, refusal, 'Cotización convertida a venta']);
});

test('a quotation over 0 leaves no debt', async () => {
  const shop = await anOpenShop({ products: [{ price: 0 }] });
  const { sale } = (await convert(shop, await offer(shop))).body.data;
  // No payment is sent, yet the sale is paid and completed at once, since nothing is left to pay
  // for 2 * 0.
  expect(sale).toMatchObject({ payment_status: 'PAID', status: 'COMPLETED', total_amount: 0 });
  expect((await shop.owner.delete(`/api/clients/${shop.client_id}`)).status).toBe(200);
});

test('a quotation that is paid immediately becomes a paid sale, and its money is in the open register', async () => {
  const shop = await anOpenShop({ products: [{ price: 1000 }] });
  const { owner, terminal_id, session_id, cash, card } = shop;
  const paid = { terminal_id, payment_status: 'PAID' };
  const quotation = await offer(shop);
  // The refusal must leave the quotation open, because the same one is converted a few lines
  // below.
  expect(await convert(shop, quotation, paid)).toMatchObject({
    status: 400,
    body: { message: 'At least one payment is required' },
  });
  // Two payments of 1000, one in cash and one by card, cover the 2 * 1000 of the quotation. The
  // total of the session includes both.
  const payments = [cash, card].map(payment_method_id => ({ payment_method_id, amount: 1000 }));
  const { sale } = (await convert(shop, quotation, { ...paid, payments })).body.data;
  expect(sale).toMatchObject({ payment_status: 'PAID', status: 'COMPLETED', total_amount: 2000 });
  const session = `/api/pos-cash/sessions/${session_id}`;
  expect((await owner.get(session)).body.data.totals).toMatchObject({ sold_amount: 2000 });

  const second = await offer(shop);
  await owner.post('/api/roles', { name: 'converter', permissions: ['quotations.convert'] });
  // This colleague may convert quotations but has been given no access to the terminal, so the
  // permission alone does not allow taking money there.
  const withoutTerminal = await aColleague(owner, 'converter');
  const inCash = { ...paid, location_id: shop.location_id, payment_method_id: cash };
  const path = `${PATH}/${second.quotation_id}/convert-to-sale`;
  expect((await withoutTerminal.post(path, inCash)).status).toBe(403);
  // With the session closed, the same request fails for the owner too: a paid sale needs an open
  // register to put the money in.
  await owner.post(`${session}/close`);
  expect((await owner.post(path, inCash)).body.message).toMatch(/^Debe abrir caja/);
});

test('a quotation can be sold on credit only where the seller may sell on credit, and the preselected terminal allows it', async () => {
  const shop = await anOpenShop({ products: [{ stock: 2 }] });
  const { owner, company_id, location_id, terminal_id: strict, products } = shop;
  // The storeroom will have plenty of stock but no terminal, and the second location a terminal
  // but no stock. Only the shop's own location has both, with a second terminal next to `strict`.
  const storeroom = await Location.create({ company_id, name: 'Almacén' });
  const second = await Location.create({ company_id, name: 'Sucursal' });
  const [free, empty] = [
    await PosTerminal.create({ location_id, terminal_name: 'Caja 3' }),
    await PosTerminal.create({ location_id: second.location_id, terminal_name: 'Barra' }),
  ];
  const product_id = products[0] as number;
  await Inventory.create({ product_id, location_id: storeroom.location_id, quantity: 100 });
  const permissions = ['quotations.read', 'quotations.convert'];
  await owner.post('/api/roles', { name: 'vendedor', permissions });
  // The seller is assigned to the shop's location. The other colleague has the same role but no
  // location.
  const seller = await aColleague(owner, 'vendedor', { location_id });
  const passerBy = await aColleague(owner, 'vendedor');
  // Limits what the seller may do at the shop's own terminal to the given actions. With
  // 'session.open' alone, a sale on credit there is not among them.
  const restrict = (actions: string[]) =>
    owner.put('/api/pos-cash/terminals/access-grants', {
      terminal_id: strict,
      grants: [{ user_id: seller.user.user_id, actions }],
    });
  await restrict(['session.open']);

  const { quotation_id } = await offer(shop);
  const path = `${PATH}/${quotation_id}`;
  const placeFor = async (person: Person) => (await person.get(`${path}/place`)).body.data;
  const atStoreroom = { location_id: storeroom.location_id };
  // The seller fails at the restricted terminal, without a terminal, in the storeroom and at
  // another location. The colleague without a location fails even at the terminal that will be
  // open to the seller.
  const refused: [who: Person, place: object][] = [
    [seller, { location_id, terminal_id: strict }],
    [seller, { location_id }],
    [seller, atStoreroom],
    [seller, { location_id: second.location_id, terminal_id: empty.terminal_id }],
    [passerBy, { location_id, terminal_id: free.terminal_id }],
    [passerBy, { location_id }],
    [passerBy, atStoreroom],
  ];
  for (const [who, place] of refused) {
    const { status } = await who.post(`${path}/convert-to-sale`, place);
    // The place is included on both sides so that a failure shows which attempt it was.
    expect({ place, status }).toEqual({ place, status: 403 });
  }
  // Someone who may not sell on credit anywhere gets no place suggested, which agrees with the
  // refusals above.
  expect(await placeFor(passerBy)).toBeNull();
  // Terminals that come first by name are skipped: they have no stock or allow no sale on credit.
  expect(await placeFor(owner)).toEqual({ location_id, terminal_id: strict });
  // The owner was given `strict`, but the seller has to get the other terminal of that location.
  // Converting with exactly this answer succeeds, so the suggestion and the check on conversion
  // follow the same rules.
  const place = await placeFor(seller);
  expect(place).toEqual({ location_id, terminal_id: free.terminal_id });
  expect((await seller.post(`${path}/convert-to-sale`, place)).status).toBe(200);
});

test('a quotation that cannot be sold stays unchanged', async () => {
  // One unit in stock against the two in the quotation: even a request with a valid place must
  // fail.
  const shop = await aShop({ products: [{ name: 'Arroz', stock: 1 }] });
  const quotation = await offer(shop);
  const { terminal_id } = await PosTerminal.create({
    location_id: stranger.location_id,
    terminal_name: 'Caja',
  });
  const { location_id } = await Location.create({ company_id: shop.company_id, name: 'Bodega' });
  const elsewhere = await PosTerminal.create({ location_id, terminal_name: 'Caja 2' });
  // The reasons are checked in an order. Place, terminal and payment have messages of their own,
  // and a request without such a problem gets as far as the missing stock. The unknown status
  // 'DONE' and a `request_id` change nothing about that.
  const refusals: [form: object, status: number, message: string][] = [
    [{ terminal_id: elsewhere.terminal_id }, 400, 'Esta terminal es de otra ubicación'],
    [{ location_id: '' }, 400, 'Selecciona una ubicación para convertir la cotización'],
    [{ location_id: stranger.location_id }, 404, 'Location not found'],
    [{ terminal_id }, 404, 'POS terminal not found'],
    [{ payment_status: 'PAID', status: 'CANCELLED' }, 400, 'At least one payment is required'],
    [{ status: 'DONE' }, 400, 'Insufficient stock for Arroz. Available quantity: 1'],
    [{ request_id: 'r' }, 400, 'Insufficient stock for Arroz. Available quantity: 1'],
  ];
  for (const [form, status, message] of refusals) {
    const reply = await convert(shop, quotation, form);
    expect([reply.status, reply.body.message]).toEqual([status, message]);
  }
  // The whole quotation is compared, so neither its status nor its link to a sale may have
  // changed, and no sale may exist either.
  expect((await shop.owner.get(`${PATH}/${quotation.quotation_id}`)).body.data).toEqual(quotation);
  expect(await PosSale.count({ company_id: shop.company_id })).toBe(0);
});

test('a quotation of an earlier version with a negative discount can be sold after it is corrected', async () => {
  const shop = await aShop();
  const quotation = await offer(shop, { discount: 100 });
  const { quotation_id } = quotation;
  // Negative discounts are written into both tables directly, since the API does not accept them.
  // Line and quotation get the same value so that they agree with each other.
  await QuotationItem.update({ discount: -500 }, { quotation_id });
  await Quotation.update({ discount: -500 }, { quotation_id });
  expect(await convert(shop, quotation)).toMatchObject({
    status: 400,
    body: { message: 'El descuento y el impuesto no pueden ser menores que 0' },
  });
  // Replacing the lines also resets the discount of the quotation, so only the new 500 of the line
  // remains. The sale then shows 500 and nothing of the earlier -500.
  const items = [{ product_id: shop.products[0], discount: 500 }];
  expect((await shop.owner.put(`${PATH}/${quotation_id}`, { items })).status).toBe(200);
  expect((await convert(shop, quotation)).body.data.sale).toMatchObject({ discount: 500 });
});

test('of several simultaneous conversions of a quotation, one succeeds', async () => {
  const shop = await aShop({ products: [{ stock: 10 }] });
  const quotation = await offer(shop);
  const replies = await Promise.all([1, 2, 3, 4].map(() => convert(shop, quotation)));
  // The stock of 10 would be enough for all four, so it is the state of the quotation that has to
  // stop the other three. A final stock of 8 shows that 2 units left only once.
  expect(replies.map(({ status }) => status).toSorted()).toEqual([200, 400, 400, 400]);
  expect(await shop.stockOf(shop.products[0] as number)).toBe(8);
});

test('a conversion whose response was lost can be repeated', async () => {
  const shop = await aShop({ products: [{ stock: 10 }] });
  const quotation = await offer(shop);
  // Both requests carry the same `request_id`, so the second is taken for a repetition and
  // receives the same answer, unlike the competing conversions of the test before.
  const [first, again] = await Promise.all(
    [1, 2].map(() => convert(shop, quotation, { request_id: 'lost' })),
  );
  expect(first?.status).toBe(200);
  expect(again?.body).toEqual(first?.body);
  expect(await PosSale.count({ company_id: shop.company_id })).toBe(1);
  // The id stands for one particular request. Using it again with different content is a conflict
  // and does not return the earlier answer.
  expect((await convert(shop, quotation, { request_id: 'lost', notes: 'Otra' })).status).toBe(409);
});

test('a quotation whose response was lost can be stored again', async () => {
  const shop = await aShop();
  // `offer` throws unless the status is 201, so the repetition must be answered as a success too,
  // with the same quotation.
  const [first, again] = [
    await offer(shop, { request_id: 'lost' }),
    await offer(shop, { request_id: 'lost' }),
  ];
  expect(again).toEqual(first);
  expect(await Quotation.count({ company_id: shop.company_id })).toBe(1);
});

test('a quotation shows which of its products were deleted', async () => {
  // The second product has no stock because it could not be deleted otherwise.
  const shop = await aShop({ products: [{}, { stock: 0 }, {}] });
  const [rice = 0, gone, other] = shop.products;
  const { presentation_id } = await ProductPresentation.create({
    company_id: shop.company_id,
    product_id: rice,
    name: 'Caja',
    equivalence_units: 12,
  });
  const items = [{ product_id: rice, presentation_id }, { product_id: gone }, { product_id: other }];
  const { quotation_id } = await offer(shop, { items });
  expect((await shop.owner.delete(`/api/products/${gone}`)).status).toBe(200);
  await ProductPresentation.destroy({ presentation_id });
  const { body } = await shop.owner.get(`${PATH}/${quotation_id}`);
  // The first line counts as gone although its product still exists, because the package it was
  // quoted in was removed. The third line has lost nothing.
  expect(body.data.items).toMatchObject([{ is_gone: true }, { is_gone: true }, { is_gone: false }]);
});

test('the list shows a page of the newest matching quotations', async () => {
  const shop = await aShop();
  for (const form of [{ notes: 'Para la fiesta' }, { status: 'sent' }, {}]) await offer(shop, form);
  const list = async (query: string) => (await shop.owner.get(PATH + query)).body;

  const page = await list('?status=all&page=2&limit=1');
  // The newest comes first and the value 'all' filters nothing, so the second of three pages holds
  // the second quotation, the one that was sent.
  expect(page.data).toMatchObject([{ status: 'sent', items: [{ quantity: 2 }] }]);
  expect(page.pagination).toEqual({
    currentPage: 2,
    totalPages: 3,
    totalItems: 3,
    itemsPerPage: 1,
    hasNextPage: true,
    hasPrevPage: true,
  });
  expect((await list('?search=FIESTA')).data).toMatchObject([{ notes: 'Para la fiesta' }]);
  // An unknown status is read as 'draft' here as well, which matches the two quotations stored
  // without a status. For 'expired' there are none, and an empty result still has one page.
  expect((await list('?status=lost')).data).toHaveLength(2);
  expect((await list('?status=expired')).pagination).toMatchObject({ totalItems: 0, totalPages: 1 });
});

test('quotations of another company are not found, and the own ones need the permission', async () => {
  const shop = await aShop();
  const { quotation_id } = await offer(stranger);
  const own = `${PATH}/${quotation_id}`;
  const { owner } = shop;
  // They can run at the same time because each of them must be refused and so none can influence
  // another.
  const replies = await Promise.all([
    owner.get(own),
    owner.put(own, { notes: 'x' }),
    owner.delete(own),
    owner.post(`${own}/convert-to-sale`, { location_id: shop.location_id }),
  ]);
  for (const { status, body } of replies) {
    expect([status, body.message]).toEqual([404, 'Cotización no encontrada']);
  }
  expect((await owner.get(PATH)).body.data).toEqual([]);

  const cashier = await aColleague(stranger.owner, 'cashier');
  // Within the own company a missing permission gives 403, in contrast to the 404 for quotations
  // of other companies.
  expect((await cashier.get(PATH)).status).toBe(403);
  expect((await stranger.owner.delete(own)).body).toEqual({ success: true, message: 'Cotización eliminada' });
  expect((await stranger.owner.get(own)).status).toBe(404);
  // The lines must disappear together with their quotation.
  expect(await QuotationItem.count({ quotation_id })).toBe(0);
});
