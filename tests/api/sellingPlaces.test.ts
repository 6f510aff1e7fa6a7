import { describe, expect, test, vi } from 'vitest';
import { db } from '../../server/lib/database.ts';
import { Inventory } from '../../server/model/catalog/inventory.ts';
import { Location } from '../../server/model/catalog/location.ts';
import { PosSale } from '../../server/model/sales/posSale.ts';
import { PosTerminal } from '../../server/model/sales/posTerminal.ts';
import { formatBusinessDateTime } from '../../server/utils/businessTime.ts';
import { freezeClock } from '../support/clock.ts';
import { aSale, createSale } from '../support/sales.ts';
import { aColleague, type Person } from '../support/server.ts';
import { anOpenShop, aShop } from '../support/shop.ts';

const PERMISSIONS = ['posOrders.create', 'posOrders.update', 'quotations.convert'];
const CLOSED = 'Debe abrir caja para la terminal antes de cobrar una venta';
const UNREACHED = 'No tienes permiso para operar este punto de venta';
const ELSEWHERE = 'Esta terminal es de otra ubicación';
const LAST_YEAR = '2025-03-10 10:00:00';

const shop = await anOpenShop({ products: [{ stock: 1000 }] });
const { owner, company_id, location_id, terminal_id, session_id, cash } = shop;
const [product_id = 0] = shop.products;

const openTerminal = async (location_id: number, terminal_name: string) => {
  const registers = [{ name: 'Cajón', payment_method_ids: [cash] }];
  const { body } = await owner.post('/api/pos-cash/terminals', { location_id, terminal_name, registers });
  return body.data.terminal_id as number;
};
const second = (await Location.create({ company_id, name: 'Sucursal' })).location_id;
await Inventory.create({ product_id, location_id: second, quantity: 1000 });
const closed = await openTerminal(location_id, 'Caja 2');
const strange = await openTerminal(second, 'Barra');
await owner.post('/api/pos-cash/sessions/open', { terminal_id: strange });
await owner.post('/api/roles', { name: 'vendedora', permissions: PERMISSIONS });
const seller = await aColleague(owner, 'vendedora', { location_id });

/** Every route that creates a sale, each with two units at 1,000. */
const SALE_ROUTES: Record<string, (who: Person, more: object) => ReturnType<Person['post']>> = {
  'POST /pos-sales': (who, more) => who.post('/api/pos-sales', aSale(shop, more)),
  'the counter': (who, more) => who.post('/api/pos-cash/sales', aSale(shop, more)),
  async 'a quotation'(who, more) {
    const { body } = await owner.post('/api/quotations', { items: [{ product_id, quantity: 2 }] });
    const payments = [{ payment_method_id: cash, amount: 2000 }];
    const place = { location_id, payments, payment_status: 'PAID', ...more };
    return who.post(`/api/quotations/${body.data.quotation_id}/convert-to-sale`, place);
  },
};

const salesOfShop = () => PosSale.count({ company_id });
const registerOf = async (session: number) => {
  const { totals } = (await owner.get(`/api/pos-cash/sessions/${session}`)).body.data;
  return [totals.sold_amount, totals.expected_amount];
};

describe.each(Object.entries(SALE_ROUTES))('by %s', (_, sell) => {
  test('a cashier can sell only today, under her own name and into the open register of her terminal', async () => {
    const [sales, before] = [await salesOfShop(), await registerOf(session_id)];
    const start = formatBusinessDateTime();
    const reply = await sell(seller, { terminal_id, sale_date: LAST_YEAR, cashier_id: owner.user.user_id });
    expect(reply.body).toMatchObject({ success: true });
    expect(await registerOf(session_id)).toEqual(before.map((amount: number) => amount + 2000));
    expect(await salesOfShop()).toBe(sales + 1);
    const [sale] = await PosSale.findAll({ where: { company_id }, order: { sale_id: 'desc' }, limit: 1 });
    const cashier_id = seller.user.user_id;
    expect(sale).toMatchObject({ terminal_id, register_session_id: session_id, cashier_id });
    expect(sale && sale.sale_date >= start).toBe(true);
  });

  test.each([
    { where: 'at a closed register', place: { terminal_id: closed }, refusal: CLOSED },
    { where: 'without a terminal', place: {}, refusal: CLOSED },
    {
      where: 'at a terminal of another location',
      place: { terminal_id: strange, location_id: second },
      refusal: UNREACHED,
    },
    { where: 'at another location', place: { location_id: second }, refusal: UNREACHED },
    {
      where: 'goods of another location',
      place: { terminal_id, location_id: second },
      refusal: ELSEWHERE,
    },
  ])('a cashier cannot sell $where', async ({ place, refusal }) => {
    const before = await salesOfShop();
    expect((await sell(seller, place)).body).toMatchObject({ success: false, message: refusal });
    expect(await salesOfShop()).toBe(before);
  });

  test('a cashier can sell on credit while the register is closed, but not at a terminal without access', async () => {
    const credit = { payment_status: 'PENDING' };
    expect((await sell(seller, { ...credit, terminal_id: closed })).body.success).toBe(true);
    const elsewhere = { ...credit, terminal_id: strange, location_id: second };
    expect((await sell(seller, elsewhere)).body.message).toBe(UNREACHED);
  });
});

test.each([
  { change: 'to a terminal of another location', body: { terminal_id: strange }, status: 403 },
  {
    change: 'to another location and its terminal',
    body: { terminal_id: strange, location_id: second },
    status: 403,
  },
  { change: 'to the stock of another location', body: { location_id: second }, status: 400 },
  {
    change: 'to another location without a terminal',
    body: { terminal_id: null, location_id: second },
    status: 403,
  },
  { change: 'to another terminal of her own', body: { terminal_id: closed }, status: 200 },
])('a cashier who moves a sale $change gets $status', async ({ body, status }) => {
  const { sale_id } = (await SALE_ROUTES['the counter']?.(seller, { terminal_id }))?.body.data.sale ?? {};
  const { status: answered } = await seller.put(`/api/pos-sales/${sale_id}`, body);
  expect(answered).toBe(status);
  expect((await owner.put(`/api/pos-sales/${sale_id}`, body)).status).toBe(200);
});

test.each([
  { what: 'of today', more: { terminal_id }, status: 200 },
  { what: 'of last year', more: { terminal_id, sale_date: LAST_YEAR }, status: 403 },
  { what: 'of a closed register', more: { terminal_id: closed }, status: 400 },
  { what: 'of another location', more: { terminal_id: strange, location_id: second }, status: 403 },
])('a cashier who restores a cancelled sale $what gets $status', async ({ more, status }) => {
  freezeClock();
  const path = `/api/pos-sales/${(await createSale(shop, { terminal_id })).sale_id}`;
  await owner.put(path, more);
  await owner.post(`${path}/cancel`);
  expect((await seller.put(path, { status: 'COMPLETED' })).status).toBe(status);
});

test('adding goods to a sale without a terminal needs an open register, too', async () => {
  const path = `/api/pos-sales/${(await createSale(shop)).sale_id}`;
  const payments = [{ payment_method_id: cash, amount: 3000 }];
  const more = { payments, saleItems: [{ product_id, quantity: 3, unit_price: 1000 }] };
  expect((await seller.put(path, more)).body.message).toBe(CLOSED);
  expect((await owner.put(path, more)).status).toBe(200);
});

test('an administrator can store past sales, which count in a register only if a terminal is named', async () => {
  const before = await registerOf(session_id);
  expect(await createSale(shop, { sale_date: LAST_YEAR })).toMatchObject({ sale_date: LAST_YEAR });
  expect(await registerOf(session_id)).toEqual(before);
  expect(await createSale(shop, { terminal_id, sale_date: LAST_YEAR })).toMatchObject({
    sale_date: LAST_YEAR,
  });
  expect(await registerOf(session_id)).toEqual(before.map((amount: number) => amount + 2000));
  const refused = await owner.post('/api/pos-sales', aSale(shop, { terminal_id: closed }));
  expect(refused.body.message).toBe(CLOSED);
});

test('a shop without terminals or without registers sells without them', async () => {
  const small = await aShop();
  const cashier = await aColleague(small.owner, 'cashier', { location_id: small.location_id });
  const sell = async (path: string) => (await cashier.post(path, aSale(small))).status;
  expect([await sell('/api/pos-sales'), await sell('/api/pos-cash/sales')]).toEqual([201, 201]);
  await PosTerminal.create({ location_id: small.location_id, terminal_name: 'Mostrador' });
  expect([await sell('/api/pos-sales'), await sell('/api/pos-cash/sales')]).toEqual([201, 201]);
});

test('a sale without a terminal takes the same number of statements for any number of terminals', async () => {
  const large = await aShop();
  const { location_id } = large;
  const cashier = await aColleague(large.owner, 'cashier', { location_id });
  const add = (count: number) =>
    PosTerminal.createMany(Array(count).fill({ location_id, terminal_name: 'Caja' }));
  const countStatements = async () => {
    const asked = (['select', 'selectArrays', 'run'] as const).map(way => vi.spyOn(db, way));
    expect((await cashier.post('/api/pos-sales', aSale(large))).status).toBe(201);
    const count = asked.flatMap(({ mock }) => mock.calls).length;
    vi.restoreAllMocks();
    return count;
  };
  await add(3);
  const few = await countStatements();
  await add(500);
  expect(await countStatements()).toBe(few);
});
