/*
 * Drives register sessions through the HTTP API, from opening through counting to closing, and
 * compares the replies with each other and with stored rows. Each test creates its own shop,
 * either with an open session or with a terminal that is still closed, and shares just one foreign
 * shop that supplies ids and an owner from another company. The tests cover simultaneous requests,
 * refused input, access to terminals, and the order and paging of lists. One of them calls the
 * sales services directly, so that it can hold a transaction open while a closing request arrives.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { db } from '../../server/lib/database.ts';
import { RegisterSession } from '../../server/model/cash/registerSession.ts';
import { SaleAccount } from '../../server/model/cash/saleAccount.ts';
import { createCashSale } from '../../server/services/sales/cashSaleService.ts';
import { settlePendingSale } from '../../server/services/sales/creditSettlementService.ts';
import { readSaleUpdate } from '../../server/services/sales/readSaleUpdate.ts';
import { updateSale } from '../../server/services/sales/saleChanges.ts';
import { aColleague, type Reply } from '../support/server.ts';
import { anOpenShop, aShop } from '../support/shop.ts';

const SESSIONS = '/api/pos-cash/sessions';
/**
 * Created once while the module loads and shared by the tests, which use its user, its payment
 * method and its owner as things that do not belong to the shop under test.
 */
const stranger = await anOpenShop();

/**
 * Indexes the method rows of a reply by payment method name, such as Efectivo or Tarjeta, so that
 * expectations do not depend on their order. Two rows with the same name would collapse into the
 * last one.
 */
const methodsOf = ({ body }: Reply) =>
  Object.fromEntries(
    body.data.methods.map((method: { payment_method_name: string }) => [method.payment_method_name, method]),
  );

/**
 * Creates a shop with a terminal but opens no session. `registers` is a function because the
 * register definitions need payment method ids, which exist only after the shop has been created.
 */
async function aClosedShop(registers: (shop: Awaited<ReturnType<typeof aShop>>) => object[]) {
  const shop = await aShop();
  const form = { location_id: shop.location_id, terminal_name: 'Caja 1', registers: registers(shop) };
  const { body } = await shop.owner.post('/api/pos-cash/terminals', form);
  return { ...shop, terminal_id: body.data.terminal_id as number };
}

test('simultaneous requests to open a register open one session', async () => {
  const shop = await aClosedShop(({ cash, card }) => [
    { name: 'Cajón', code: 'C1', payment_method_ids: [cash] },
    { register_name: 'Datáfono', payment_method_ids: [card] },
  ]);
  // Holds two entries that must have no effect. The session belongs to the owner who sends the
  // request, not to the foreign `user_id`, and the second amount for cash is ignored: the base
  // stays 500.5 and does not become 9999.
  const form = {
    terminal_id: shop.terminal_id,
    user_id: stranger.owner.user.user_id,
    description: 'Turno de la mañana',
    methods: [
      { payment_method_id: shop.cash, opening_amount: 500.5, note: 'Faltante' },
      { payment_method_id: shop.cash, opening_amount: 9999 },
    ],
  };
  // The six requests start without waiting for each other, so they compete to create the session.
  // All six must get 201, whether they created it or found it.
  const replies = await Promise.all([...Array(6)].map(() => shop.owner.post(`${SESSIONS}/open`, form)));
  expect(replies.map(reply => reply.status)).toEqual(Array(6).fill(201));
  expect(await RegisterSession.count({ terminal_id: shop.terminal_id })).toBe(1);
  // One request opens the session; the others learn that it is already open.
  expect(replies.filter(({ body }) => !body.data.already_open)).toHaveLength(1);

  // Opening once more with another description and no amounts returns the existing session as it
  // was first opened, which the next two expectations check.
  const again = await shop.owner.post(`${SESSIONS}/open`, { ...form, description: 'Otro', methods: [] });
  expect(again.body.data.session).toMatchObject({
    user_id: shop.owner.user.user_id,
    status: 'OPEN',
    opening_description: 'Turno de la mañana',
    terminal_name: 'Caja 1',
  });
  // Cash expects its base of 500.5 because nothing has been sold. Card was not among the methods
  // of the request, so it opens with 0, and its counted amount and difference stay null until the
  // register is closed.
  expect(methodsOf(again)).toMatchObject({
    Efectivo: {
      opening_amount: 500.5,
      expected_amount: 500.5,
      opening_note: 'Faltante',
      register_name: 'Cajón',
    },
    Tarjeta: { opening_amount: 0, real_amount: null, difference_amount: null, register_name: 'Datáfono' },
  });
  const open = await shop.owner.get(`${SESSIONS}/open?terminal_id=${shop.terminal_id}`);
  expect(open.body.data.session_id).toBe(again.body.data.session.session_id);
  // All times of a session are in the time zone of the shop.
  expect(open.body.data.created_at.slice(0, 13)).toBe(open.body.data.opened_at.slice(0, 13));
});

test('a register is not opened with less than nothing, but can be closed with less than its base', async () => {
  const shop = await aClosedShop(({ cash, card }) => [
    { name: 'Cajón', payment_method_ids: [cash] },
    { name: 'Datáfono', payment_method_ids: [card] },
  ]);
  const { owner, terminal_id, cash, card } = shop;
  // Assigns the amounts by position, first to cash and then to card. With a single amount, as in
  // [-0.01], card gets none.
  const open = (...amounts: (number | string)[]) => {
    const methods = [cash, card].map((payment_method_id, index) => ({
      payment_method_id,
      opening_amount: amounts[index],
    }));
    return owner.post(`${SESSIONS}/open`, { terminal_id, methods });
  };
  // The second case has a valid cash amount and a negative one written as text. It shows that
  // later methods are checked too, and that strings are read as numbers.
  for (const amounts of [[-0.01], [50_000, '-500']]) {
    const message = 'La base inicial no puede ser negativa';
    expect(await open(...amounts)).toMatchObject({ status: 400, body: { message } });
  }
  // Neither refusal may leave a session behind, not even the one whose first amount was valid.
  expect(await RegisterSession.count({ terminal_id })).toBe(0);

  const { session_id } = (await open(50_000, 0)).body.data.session;
  const methods = [{ payment_method_id: cash, real_amount: -20_000 }];
  const closed = await owner.post(`${SESSIONS}/${session_id}/close`, { methods });
  expect(methodsOf(closed).Efectivo).toMatchObject({ opening_amount: 50_000, real_amount: -20_000 });
});

test('opening a terminal without registers creates all registers of the request or none', async () => {
  const shop = await aClosedShop(() => []);
  const open = (registers?: readonly object[]) =>
    shop.owner.post(`${SESSIONS}/open`, { terminal_id: shop.terminal_id, registers });
  // In the second case the first register is valid and the second names a payment method of
  // another company. The whole request has to fail, and the empty list of registers read
  // afterwards proves that the valid one was not stored either.
  const refusals = [
    [undefined, 'No hay cajas registradas para esta terminal'],
    [
      [{ payment_method_id: shop.cash }, { payment_method_id: stranger.cash }],
      `El método de pago ${stranger.cash} no está activo o no pertenece a la compañía`,
    ],
  ] as const;
  for (const [registers, message] of refusals) {
    expect(await open(registers)).toMatchObject({ status: 400, body: { message } });
  }
  const registersOf = () => shop.owner.get(`/api/pos-cash/registers?terminal_id=${shop.terminal_id}`);
  expect((await registersOf()).body.data).toEqual([]);
  // With just a payment method given, the register takes its name from the terminal, and its code
  // is built from the terminal id and the number 1.
  await open([{ payment_method_id: shop.cash }]);
  expect((await registersOf()).body.data).toMatchObject([
    {
      register_name: 'Caja 1',
      register_code: `TERM-${shop.terminal_id}-REG-1`,
      payment_method_name: 'Efectivo',
    },
  ]);
});

test('a closed register keeps what was counted, whatever happens to its terminal and methods later', async () => {
  // Three units at 1,000.1 come to 3,000.3, but the session reports whole amounts, so 3,000 is
  // expected below.
  const shop = await anOpenShop({ products: [{ price: 1000.1 }] });
  const [product = 0] = shop.products;
  await shop.sell(product, 3);
  const close = (body: object) => shop.owner.post(`${SESSIONS}/${shop.session_id}/close`, body);
  const counted = { payment_method_id: shop.cash, real_amount: 2900, note: 'Faltan 100 pesos' };
  // Cash is listed twice, and the first entry counts: the real amount is 2,900, not 1.
  const closed = await close({ methods: [counted, { ...counted, real_amount: 1 }], description: 'Fin' });
  expect(closed.body.data).toMatchObject({
    session: { status: 'CLOSED', closing_description: 'Fin', closed_by: shop.owner.user.user_id },
    totals: { sold_amount: 3000, real_amount: 2900, difference_amount: -100, total_sales: 1 },
  });
  const summary = methodsOf(closed);
  // The counted amount is compared with the sales and not with the expected amount. The base of
  // 50,000 plus 3,000 sold gives 53,000 expected, while the difference is 2,900 - 3,000 = -100.
  expect(summary.Efectivo).toMatchObject({
    expected_amount: 53_000,
    real_amount: 2900,
    difference_amount: -100,
    closing_note: 'Faltan 100 pesos',
  });
  // Card was missing from the count, so closing stores 0 for it where an open session would still
  // show null.
  expect(summary.Tarjeta).toMatchObject({ real_amount: 0, difference_amount: 0 });
  // A second closing returns the first one and ignores its own count.
  const late = await close({ methods: [{ ...counted, real_amount: 7 }] });
  const { full_name: closed_by_name } = shop.owner.user;
  expect([closed.body.data.already_closed, late.body.data.already_closed]).toEqual([false, true]);
  expect(late.body.data.session).toMatchObject({
    closed_by_name,
    closed_at: closed.body.data.session.closed_at,
  });
  expect(methodsOf(late)).toEqual(summary);

  // Later changes of registers and payment methods leave the summary as it was.
  const registers = [{ name: 'Nueva', payment_method_ids: [shop.cash] }];
  // Replaces the register that the session was opened with. The next request deletes a payment
  // method that the summary lists, so the summary cannot depend on either of them still being
  // there.
  expect((await shop.owner.put(`/api/pos-terminals/${shop.terminal_id}`, { registers })).status).toBe(200);
  expect((await shop.owner.delete(`/api/payment-methods/${shop.card}`)).status).toBe(200);
  const later = methodsOf(await shop.owner.get(`${SESSIONS}/${shop.session_id}`));
  expect(later).toEqual(summary);
});

test('a register can only be closed with the totals that were shown to the user who counted', async () => {
  const shop = await anOpenShop();
  const [product = 0] = shop.products;
  const close = (methods: object[]) => shop.owner.post(`${SESSIONS}/${shop.session_id}/close`, { methods });
  const read = async () => methodsOf(await shop.owner.get(`${SESSIONS}/${shop.session_id}`));
  // Builds a count from a summary. Sending back `net_sales_amount` tells the server which sales
  // the user had seen, and this is what it compares when closing.
  const countOf = ({
    Efectivo: { session_method_id, net_sales_amount },
  }: Awaited<ReturnType<typeof read>>) => ({
    ...{ session_method_id, net_sales_amount, real_amount: 1000 },
  });
  await shop.sell(product, 1);
  const shown = await read();
  await shop.sell(product, 2);
  // The count was made when 1,000 had been sold, but the session has 3,000 by now, so closing is
  // refused with 409.
  const refused = await close([countOf(shown)]);
  expect([refused.status, refused.body.message]).toEqual([
    409,
    'La caja registró otras ventas mientras la contabas. Revisa los valores.',
  ]);
  const now = await read();
  // The refused attempt must not store its count, so the real amount is still null.
  expect(now.Efectivo).toMatchObject({ net_sales_amount: 3000, real_amount: null });
  // The fresh count names 3,000 and is accepted, although the money does not match: 1,000 - 3,000
  // = -2,000. Outdated sales prevent closing, a shortage does not.
  const closed = await close([countOf(now)]);
  expect(closed.body.data).toMatchObject({
    session: { status: 'CLOSED' },
    totals: { difference_amount: -2000 },
  });
});

test.each(['a sale', 'a change of a sale', 'a payment of a debt'] as const)(
  'a register is not closed with the totals from before %s that is just being stored',
  async what => {
    const shop = await anOpenShop();
    const { owner, location_id, terminal_id, session_id, cash: payment_method_id } = shop;
    const [product_id = 0] = shop.products;
    // Gives the second and third case a sale to work on. It has brought in no money yet, so a
    // count with net sales of 0 is correct until `store` runs.
    const { sale_id } = await shop.lend(product_id, 1);
    const saleItems = [{ product_id, quantity: 1, unit_price: 1000 }];
    const form = { location_id, terminal_id, payment_method_id, saleItems };
    const paid = { payment_status: 'PAID', status: 'COMPLETED' } as const;
    const seller = { ...owner.user, roles: ['admin'] };
    // Only the chosen function is called. The services are used directly instead of through HTTP
    // so that their writes happen inside the transaction below.
    const store = {
      'a sale': () => createCashSale(form, seller),
      'a change of a sale': () => updateSale(sale_id, readSaleUpdate({ payment_method_id }, paid), seller),
      'a payment of a debt': () => settlePendingSale(sale_id, form, seller),
    }[what];
    const counted = { payment_method_id, net_sales_amount: 0, real_amount: 0 };
    let closing: Promise<Reply> | undefined;
    await db.transaction(async () => {
      await store();
      // The closing request is sent after the money was stored but before the transaction commits.
      // Awaiting it alone could block forever if it waits for this transaction, so the race ends
      // after 300 ms and lets the commit happen. The reply is awaited outside, and it must be 409,
      // because the count of 0 no longer holds.
      closing = owner.post(`${SESSIONS}/${session_id}/close`, { methods: [counted] });
      await Promise.race([closing, pause(300)]);
    });
    expect((await closing)?.status).toBe(409);
  },
);

test('registers keep the order in which they were created, also in a session', async () => {
  // Name and code would both sort Bodega first, so the expected order can only come from the order
  // of creation.
  const { owner, terminal_id } = await aClosedShop(({ cash, card }) => [
    { name: 'Mostrador', code: 'B', payment_method_ids: [card] },
    { name: 'Bodega', code: 'A', payment_method_ids: [cash] },
  ]);
  const namesOf = (rows: Record<string, string>[], name: string) => rows.map(row => row[name]);
  const terminal = await owner.get(`/api/pos-terminals/${terminal_id}`);
  const registers = await owner.get(`/api/pos-cash/registers?terminal_id=${terminal_id}`);
  const opened = await owner.post(`${SESSIONS}/open`, { terminal_id });
  expect(namesOf(terminal.body.data.registers, 'name')).toEqual(['Mostrador', 'Bodega']);
  expect(namesOf(registers.body.data, 'register_name')).toEqual(['Mostrador', 'Bodega']);
  expect(namesOf(opened.body.data.methods, 'register_name')).toEqual(['Mostrador', 'Bodega']);
});

test('every sale at a terminal is counted in its open register', async () => {
  const shop = await anOpenShop();
  const sale = {
    location_id: shop.location_id,
    terminal_id: shop.terminal_id,
    payment_method_id: shop.card,
    total_amount: 1000,
    saleItems: [{ product_id: shop.products[0], quantity: 1, unit_price: 1000 }],
  };
  // The request names a terminal but no session. The server has to find the open one by itself.
  expect((await shop.owner.post('/api/pos-sales', sale)).status).toBe(201);
  const closed = await shop.owner.post(`${SESSIONS}/${shop.session_id}/close`);
  // The next session starts at zero, so the sale belongs to the session that was open when it was
  // made and not to the terminal as a whole.
  const next = await shop.owner.post(`${SESSIONS}/open`, { terminal_id: shop.terminal_id });
  expect(methodsOf(closed).Tarjeta).toMatchObject({
    sold_amount: 1000,
    expected_amount: 1000,
    total_sales: 1,
  });
  expect(methodsOf(next).Tarjeta).toMatchObject({ sold_amount: 0, total_sales: 0 });
  const received = [{ payment_method_id: shop.card, total_sales: 1, total_received: 1000 }];
  const breakdown = `/api/pos-cash/dashboard/payment-methods?session_id=${shop.session_id}`;
  expect((await shop.owner.get(breakdown)).body.data).toMatchObject(received);
  const dashboard = `/api/dashboard/admin/shift-stats?sessionId=${shop.session_id}`;
  expect((await shop.owner.get(dashboard)).body.data).toMatchObject({
    shiftSalesByPaymentMethod: received,
    shiftSalesByCashier: [{ total_sales: 1, total_sold: 1000 }],
  });
});

test('a cashier cannot see the register of a terminal without access to it', async () => {
  const shop = await anOpenShop();
  const cashier = await aColleague(shop.owner, 'cashier');
  const form = { location_id: shop.location_id, terminal_name: 'Caja 2' };
  const { terminal_id } = (await shop.owner.post('/api/pos-cash/terminals', form)).body.data;
  // The grant covers just the new terminal. The cashier has none for the terminal that the shop
  // started with.
  const grants = [{ user_id: cashier.user.user_id, actions: ['session.open'] }];
  await shop.owner.put('/api/pos-cash/terminals/access-grants', { terminal_id, grants });
  const cycle = await shop.owner.post('/api/pos-cash/operational-cycles/open', { terminal_id });
  // An operational cycle belongs to one terminal, so naming the cycle is enough to check access.
  // Adding the id of another terminal must not widen that access, hence 403 in the second request.
  const own = `${SESSIONS}/open?operational_cycle_id=${cycle.body.data.cycle_id}`;
  expect((await cashier.get(own)).status).toBe(200);
  expect((await cashier.get(`${own}&terminal_id=${shop.terminal_id}`)).status).toBe(403);
});

test('register sessions are visible only in their company and to users with access to the terminal', async () => {
  const shop = await anOpenShop();
  const cashier = await aColleague(shop.owner, 'cashier');
  const { session_id, terminal_id } = shop;
  const choose = 'Selecciona un punto de venta permitido para consultar caja operativa';
  const reach = 'No tienes permiso para operar este punto de venta';
  // Each row holds a reply, its status and its message. The foreign owner gets the same 404 for an
  // existing session and for the malformed id `abc`, so the reply does not reveal which sessions
  // exist.
  const refusals = [
    [await cashier.get(`${SESSIONS}/open`), 403, choose],
    [await cashier.get(`${SESSIONS}/open?terminal_id=${terminal_id}`), 403, reach],
    [await cashier.get(`/api/pos-cash/registers?terminal_id=${terminal_id}`), 403, reach],
    [await cashier.post(`${SESSIONS}/open`, { terminal_id }), 403, reach],
    [await cashier.post(`${SESSIONS}/${session_id}/close`), 403, reach],
    [await stranger.owner.post(`${SESSIONS}/${session_id}/close`), 404, 'Sesión de caja no encontrada'],
    [await stranger.owner.post(`${SESSIONS}/abc/close`), 404, 'Sesión de caja no encontrada'],
    [await shop.owner.post(`${SESSIONS}/open`), 400, 'terminal_id es obligatorio para abrir caja'],
  ] as const;
  for (const [{ status, body }, ...refusal] of refusals) expect([status, body.message]).toEqual(refusal);
  // Unlike closing, reading a foreign session is answered with an empty summary instead of an
  // error message.
  const foreign = await stranger.owner.get(`${SESSIONS}/${session_id}`);
  expect(foreign.body.data).toEqual({ session: null, methods: [], totals: null });

  const listed = async (query: string) =>
    (await shop.owner.get(`${SESSIONS}${query}`)).body.data.map(
      (session: { session_id: number }) => session.session_id,
    );
  // The status filter ignores case: `open` finds a session whose status is OPEN.
  expect([await listed('/open'), await listed('?status=open'), await listed('?status=CLOSED')]).toEqual([
    [session_id],
    [session_id],
    [],
  ]);
});

test('lists of sessions and accounts are paginated, the newest first', async () => {
  const { owner, company_id, terminal_id, location_id } = await anOpenShop();
  const opened = (day: number) => `2020-01-${String(day).padStart(2, '0')} 08:00:00`;
  const days = Array.from({ length: 30 }, (_, day) => ({ opened_at: opened(day + 1) }));
  // Stored directly, since the API would not open a second session at the same terminal. Rows
  // without a status also appear in the list of open sessions.
  await RegisterSession.createMany(days.map(day => ({ ...day, company_id, terminal_id })));
  await SaleAccount.createMany(days.map(day => ({ ...day, company_id, location_id, name: 'Mesa' })));
  for (const path of [SESSIONS, `${SESSIONS}/open`, '/api/pos-cash/accounts']) {
    const { data, pagination } = (await owner.get(`${path}?limit=10&page=2`)).body;
    // The session that the shop opened today is newer than the 30 stored ones. Page 1 therefore
    // holds it and days 30 to 22, and page 2 starts at day 21; 31 sessions need 4 pages. Accounts
    // have no such extra row, so page 2 starts at day 20 and 30 rows fill 3 pages.
    const newest = path.includes('sessions') ? 21 : 20;
    expect(data.map((row: { opened_at: string }) => row.opened_at)).toEqual(
      Array.from({ length: 10 }, (_, index) => opened(newest - index)),
    );
    expect(pagination).toMatchObject({ totalPages: path.includes('sessions') ? 4 : 3, hasNextPage: true });
  }
});
