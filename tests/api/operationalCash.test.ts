/*
 * Drives the cash API over HTTP: funds, categories, operational cycles and the movements booked
 * into funds. Tests that need a clean company build their own owner or open shop, while one shop
 * opened at load time supplies foreign ids and a foreign user. Models and the grant service are
 * called directly for setup that a test does not send through a route, and for a row count. The
 * usual path is to open a cycle, post movements that name it, then read balances or lists filtered
 * by its id.
 */
import { expect, test } from 'vitest';
import { OperationalCycle } from '../../server/model/cash/operationalCycle.ts';
import { Supplier } from '../../server/model/catalog/supplier.ts';
import { PaymentMethod } from '../../server/model/sales/paymentMethod.ts';
import { replaceGrants } from '../../server/services/access/resourceAccessGrantService.ts';
import { aColleague, anOwner, type Reply } from '../support/server.ts';
import { anOpenShop, type OpenShop } from '../support/shop.ts';

const CASH = '/api/pos-cash';
/**
 * Opened at load time because the table of refused cycles reads its terminal_id while tests are
 * still being collected. What tests leave in it is shared: one adds a fund and a category, and
 * another opens a cycle on its terminal, which would be refused if an earlier test had left one
 * open there.
 */
const stranger = await anOpenShop();

/**
 * `more` is spread last, so a case can replace the shop's own terminal_id as well as add a base
 * amount.
 */
async function openCycle(shop: OpenShop, more: object = {}): Promise<Reply> {
  return shop.owner.post(`${CASH}/operational-cycles/open`, { terminal_id: shop.terminal_id, ...more });
}

const codesOf = ({ body }: Reply) => body.data.map((row: { code: string }) => row.code);

test('the first request creates the funds and categories of a company, once', async () => {
  const owner = await anOwner();
  // Five reads at once for a new company may each find no defaults and try to create them. The
  // exact two funds and twelve categories below would not hold if more than one of them succeeded.
  await Promise.all([...Array(5)].map(() => owner.get(`${CASH}/movement-categories`)));
  expect(codesOf(await owner.get(`${CASH}/funds`))).toEqual(['inventory', 'profit']);
  const categories = await owner.get(`${CASH}/movement-categories`);
  expect(categories.body.data).toHaveLength(12);
  expect(categories.body.data[0]).toMatchObject({
    name: 'Ajuste',
    default_fund_code: null,
    default_movement_type: null,
  });
});

// Without a code, the fund gets one made from its name: lower case, underscores between words and
// none at the end. 'Gastos de Café' becomes 'gastos_de_caf' because the é leaves no trace, and
// '---' leaves nothing at all, so it is refused for its code rather than its name. A given code is
// trimmed and lowered too, which makes ' INVENTORY ' collide with a default fund. Numbers are
// accepted as text, objects are not.
test.each([
  { form: { name: 'Caja Menor' }, status: 201, answer: { code: 'caja_menor', is_active: 1 } },
  {
    form: { name: 'Gastos de Café', is_active: false },
    status: 201,
    answer: { code: 'gastos_de_caf', is_active: 0 },
  },
  { form: { name: 2027, code: 15 }, status: 201, answer: { name: '2027', code: '15' } },
  { form: { name: 'Otro', code: ' INVENTORY ' }, status: 400, answer: 'Ya existe un fondo con ese código' },
  { form: { name: '---' }, status: 400, answer: 'El código del fondo es obligatorio' },
  { form: { name: { first: 'x' } }, status: 400, answer: 'El nombre del fondo es obligatorio' },
  { form: { name: 'x'.repeat(121) }, status: 400, answer: expect.stringContaining('Validation failed') },
])('the new fund $form answers $status', async ({ form, status, answer }) => {
  // A new owner per case means that the clash with 'inventory' can come only from the defaults,
  // which must exist by the time the POST looks for duplicates.
  const owner = await anOwner();
  const reply = await owner.post(`${CASH}/funds`, form);
  expect(reply.status).toBe(status);
  // `answer` holds fields of the record for a 201 and the message otherwise. The message is
  // compared with toEqual because some cases pass a stringContaining matcher, which toBe would not
  // apply.
  if (status === 201) expect(reply.body.data).toMatchObject(answer as object);
  else expect(reply.body.message).toEqual(answer);
});

test('a change of a fund or a category keeps the fields that it does not name, and reactivates it', async () => {
  const { owner } = stranger;
  const fund = (await owner.post(`${CASH}/funds`, { name: 'Viajes', description: 'Taxi', is_active: 0 })).body
    .data;
  // The code is fixed at creation: 'other' is ignored and 'viajes' stays although the name
  // changes. The form leaves is_active out, and the fund created with 0 comes back as 1.
  const changedFund = await owner.put(`${CASH}/funds/${fund.fund_id}`, { name: 'Taxis', code: 'other' });
  expect(changedFund.body.data).toMatchObject({
    code: 'viajes',
    name: 'Taxis',
    description: 'Taxi',
    is_active: 1,
  });

  // 'Profit' and 'salida' are stored in their normal forms, 'profit' and 'OUT'.
  const form = {
    name: 'Flores',
    default_fund_code: 'Profit',
    default_movement_type: 'salida',
    is_active: false,
  };
  const category = (await owner.post(`${CASH}/movement-categories`, form)).body.data;
  expect(category).toMatchObject({
    code: 'flores',
    default_fund_code: 'profit',
    default_movement_type: 'OUT',
  });
  // Returns the whole body, since a success is read from `data` and a refusal from `message`.
  const change = async (changes: object) => {
    const path = `${CASH}/movement-categories/${category.category_id}`;
    return (await owner.put(path, changes)).body;
  };
  // Spreading the created row demands that its other fields are unchanged by an empty form. The
  // two overrides must follow the spread, or the old is_active and updated_at would be expected.
  expect((await change({})).data).toMatchObject({
    ...category,
    is_active: 1,
    updated_at: expect.any(String),
  });
  // An empty fund code clears the default, whereas a missing one keeps it. An unknown type such as
  // 'x' also ends as null, unlike the unknown fund 'moon', which is refused.
  expect((await change({ default_fund_code: '', default_movement_type: 'x' })).data).toMatchObject({
    default_fund_code: null,
    default_movement_type: null,
  });
  expect((await change({ name: '' })).message).toBe('El nombre de la categoría es obligatorio');
  expect((await change({ default_fund_code: 'moon' })).message).toBe(
    'El fondo por defecto de la categoría no existe',
  );

  // The ids exist but belong to another company. The empty category form was accepted from its own
  // owner above, so the 400 here comes from the company and not from the form.
  const other = await anOwner();
  expect((await other.put(`${CASH}/funds/${fund.fund_id}`, { name: 'Mine' })).body.message).toBe(
    'Fondo no encontrado',
  );
  expect((await other.put(`${CASH}/movement-categories/${category.category_id}`, {})).status).toBe(400);
});

test('simultaneous requests open one cash cycle per terminal', async () => {
  const shop = await anOpenShop();
  // The five openings compete for one terminal. Which of them wins is not fixed, so the statuses
  // are sorted before they are compared.
  const openings = await Promise.all([...Array(5)].map(() => openCycle(shop, { opening_base_amount: 100 })));
  expect(openings.map(({ status }) => status).toSorted()).toEqual([201, 400, 400, 400, 400]);
  expect(openings.find(({ status }) => status === 400)?.body.message).toBe(
    'Ya existe un ciclo administrativo abierto para este punto',
  );
  const read = () => shop.owner.get(`${CASH}/operational-cycles/open?terminal_id=${shop.terminal_id}`);
  const { data } = (await read()).body;
  // The opening did not name a register session, so effective_register_session_id shows that the
  // server finds the terminal's session itself.
  expect(data).toMatchObject({
    status: 'OPEN',
    opening_base_amount: 100,
    terminal_name: 'Caja 1',
    effective_register_session_id: shop.session_id,
    opened_by: shop.owner.user.user_id,
  });
  // The stranger has to try first, while the cycle is still open; otherwise the 404 could be
  // mistaken for a consequence of the closing. The `description` sent here comes back as
  // closing_note.
  const close = (by = shop.owner) =>
    by.post(`${CASH}/operational-cycles/${data.cycle_id}/close`, { description: 'Semana 2' });
  expect((await close(stranger.owner)).status).toBe(404);
  expect((await close()).body.data).toMatchObject({ status: 'CLOSED', closing_note: 'Semana 2' });
  expect((await close()).body.message).toBe('El ciclo administrativo ya está cerrado');
  expect((await read()).body.data).toBeNull();
  // Closing frees the terminal, so the limit of one counts open cycles and not past ones.
  expect((await openCycle(shop)).status).toBe(201);
});

// The base amount is read under either name, and text that is no number gets the same answer as a
// negative one. The stranger's terminal does exist, so its 403 is about access, while the empty id
// is refused as a bad choice.
test.each([
  [{ opening_base_amount: -1 }, 400, 'La base inicial no puede ser negativa'],
  [{ base_amount: 'abc' }, 400, 'La base inicial no puede ser negativa'],
  [{ base_amount: 1e15 }, 400, expect.stringContaining('Validation failed')],
  [{ terminal_id: '' }, 400, 'Selecciona una terminal POS válida'],
  [{ terminal_id: stranger.terminal_id }, 403, 'No tienes permiso para operar este punto de venta'],
])('a cycle with %o is refused', async (form, status, message) => {
  const shop = await anOpenShop();
  const reply = await openCycle(shop, form);
  expect([reply.status, reply.body.message]).toEqual([status, message]);
  // Counted in the table itself, so a row stored in spite of the refusal would be noticed.
  expect(await OperationalCycle.count({ company_id: shop.company_id })).toBe(0);
});

test('money can be put into a fund and taken out again', async () => {
  const shop = await anOpenShop();
  const { cycle_id } = (await openCycle(shop, { opening_base_amount: 500 })).body.data;
  const { supplier_id } = await Supplier.create({ company_id: shop.company_id, name: 'Molino' });
  // The form is spread last and can override the cycle and payment method. The status is not
  // checked here, so a refused booking shows up only in later expectations.
  const book = async (form: object) => {
    const common = { operational_cycle_id: cycle_id, payment_method_id: shop.cash };
    return (await shop.owner.post(`${CASH}/fund-movements`, { ...common, ...form })).body.data;
  };
  await book({ amount: '1000.50', category_code: 'capital_injection' });
  const payment = await book({
    amount: 300,
    category_code: 'supplier_payment',
    supplier_id,
    third_party: 'Don Juan',
    third_party_document: 900123456,
  });
  // The form named neither direction, fund nor terminal: the first two follow from the category
  // and the terminal from the cycle. `third_party` comes back as third_party_name, and the numeric
  // document as text.
  expect(payment).toMatchObject({
    movement_type: 'OUT',
    amount: 300,
    fund_code: 'inventory',
    category_name: 'Pago a proveedor',
    payment_method_name: 'Efectivo',
    supplier_name: 'Molino',
    third_party_name: 'Don Juan',
    third_party_document: '900123456',
    terminal_id: shop.terminal_id,
    created_by_name: shop.owner.user.full_name,
  });
  // An adjustment has no direction or fund of its own, so the form must give both.
  await book({ amount: 5, category_code: 'adjustment', type: 'salida', fund_code: 'profit' });

  // Removed after the bookings to show that balances and lists keep movements whose payment method
  // is gone. A query that required the method would drop them.
  await PaymentMethod.destroy({ payment_method_id: shop.cash });
  const query = `operational_cycle_id=${cycle_id}`;
  const balances = await shop.owner.get(`${CASH}/fund-balances?${query}`);
  // Inventory is 1000.5 - 300 = 700.5 and profit is 0 - 5 = -5. The cycle's opening base of 500 is
  // in neither, and a fund may go below zero.
  expect(balances.body.data).toMatchObject([
    { code: 'inventory', total_in: 1000.5, total_out: 300, balance: 700.5 },
    { code: 'profit', total_in: 0, total_out: 5, balance: -5 },
  ]);
  const listed = async (more: string) => {
    const { body } = await shop.owner.get(`${CASH}/fund-movements?${query}&${more}`);
    return body.data.map((row: { amount: number }) => row.amount);
  };
  // Newest first. A limit of 0 is raised to one row and an unknown movement type is ignored, but a
  // session_id that is no number matches nothing instead of dropping the filter.
  expect(await listed('')).toEqual([5, 300, 1000.5]);
  expect(await listed('limit=0')).toEqual([5]);
  expect(await listed('movement_type=entrada')).toEqual([1000.5]);
  expect(await listed('movement_type=x&limit=2')).toEqual([5, 300]);
  expect(await listed('session_id=abc')).toEqual([]);
});

test('what users have recorded is listed without the movements of sales, however many there are', async () => {
  const shop = await anOpenShop();
  const { cycle_id: operational_cycle_id } = (await openCycle(shop)).body.data;
  const rent = { amount: 300, category_code: 'rent', payment_method_id: shop.cash, operational_cycle_id };
  await shop.owner.post(`${CASH}/fund-movements`, rent);
  // The sale must follow the rent, so that its own movements are the newest and fill the single
  // row that `limit=1` allows.
  await shop.sell(shop.products[0] ?? 0, 1);
  const listed = async (more: string) => {
    const query = `operational_cycle_id=${operational_cycle_id}&limit=1${more}`;
    const { body } = await shop.owner.get(`${CASH}/fund-movements?${query}`);
    return body.data.map((row: { category_code: string }) => row.category_code);
  };
  expect(await listed('')).toEqual(['sale_profit']);
  // The filter has to apply before the limit. Taking one row first and then removing sales would
  // give an empty list.
  expect(await listed('&manual=true')).toEqual(['rent']);
});

test('a movement that is sent again after a lost answer is booked once', async () => {
  const { owner, cash } = await anOpenShop();
  const rent = { amount: 10, category_code: 'rent', payment_method_id: cash, request_id: 'rent-1' };
  const replies = await Promise.all([1, 2, 3].map(() => owner.post(`${CASH}/fund-movements`, rent)));
  // Repeats get the first reply in full, status 201 included, and no conflict error.
  for (const { status, body } of replies) expect([status, body]).toEqual([201, replies[0]?.body]);
  // Equal replies alone would not rule out extra rows, so the stored movements are counted as
  // well.
  expect((await owner.get(`${CASH}/fund-movements`)).body.data).toHaveLength(1);
});

test('a movement that breaks a rule is refused, and nothing is booked', async () => {
  const shop = await anOpenShop();
  const { cycle_id } = (await openCycle(shop)).body.data;
  const strangeCycle = (await openCycle(stranger)).body.data.cycle_id;
  const supplier = await Supplier.create({ company_id: stranger.company_id, name: 'Molino' });
  // An acceptable rent payment. Each case below spreads its change over it, so the message can be
  // traced to that change.
  const form = {
    amount: 10,
    category_code: 'rent',
    payment_method_id: shop.cash,
    terminal_id: shop.terminal_id,
  };
  // The status is 400 unless a case names another. 0.004 is positive yet counts as zero, as it
  // would when rounded to cents. Rent is tied to exits from the profit fund, so naming IN or
  // 'inventory' contradicts it. The two adjustment cases show that the direction is asked for
  // before the fund.
  const refusals: [change: object, message: string, status?: number][] = [
    [{ amount: 0.004 }, 'El valor del movimiento debe ser mayor a cero'],
    [{ amount: 'ten' }, 'El valor del movimiento debe ser mayor a cero'],
    [{ amount: 1e13 }, 'Validation failed: amount is too large'],
    [{ category_code: 'moon' }, 'Selecciona una categoría activa para el movimiento'],
    [{ category_code: 'adjustment' }, 'Selecciona si el movimiento es entrada o salida'],
    [{ movement_type: 'IN' }, 'La categoría Arriendo solo permite salidas'],
    [{ category_code: 'adjustment', type: 'IN' }, 'Selecciona un fondo activo para el movimiento'],
    [{ fund_code: 'inventory' }, 'La categoría Arriendo solo permite movimientos en Fondo de Utilidad'],
    [{ payment_method_id: stranger.cash }, 'Selecciona un método de pago activo de la compañía'],
    [{ session_id: stranger.session_id }, 'La sesión de caja no pertenece a la compañía'],
    [{ operational_cycle_id: strangeCycle }, 'El ciclo administrativo no pertenece a la compañía', 404],
    [{ supplier_id: supplier.supplier_id }, 'El proveedor no pertenece a la compañía', 404],
  ];
  for (const [change, message, status = 400] of refusals) {
    const reply = await shop.owner.post(`${CASH}/fund-movements`, { ...form, ...change });
    expect([reply.status, reply.body.message]).toEqual([status, message]);
  }
  // The cycle is closed after the other refusals, and the unchanged form then fails for that
  // reason alone.
  await shop.owner.post(`${CASH}/operational-cycles/${cycle_id}/close`);
  const late = await shop.owner.post(`${CASH}/fund-movements`, { ...form, operational_cycle_id: cycle_id });
  expect(late.body.message).toBe('El ciclo administrativo está cerrado');
  expect((await shop.owner.get(`${CASH}/fund-movements`)).body.data).toEqual([]);
});

// Rent is an exit from the profit fund. The right to that fund is required, and a right to book
// one direction limits the user to it: with 'profit.create' alone the exit passes, with the entry
// right added it does not. An exit right does not make up for having the wrong fund.
test.each([
  { actions: [], answer: 403 },
  { actions: ['profit.create'], answer: 201 },
  { actions: ['profit.create', 'movement.entry.create'], answer: 403 },
  { actions: ['inventory.create', 'movement.exit.create'], answer: 403 },
])(
  'with the rights $actions at a terminal, a payment of the rent answers $answer',
  async ({ actions, answer }) => {
    const shop = await anOpenShop();
    const cashier = await aColleague(shop.owner, 'cashier');
    const terminal = { company_id: shop.company_id, resource_id: shop.terminal_id };
    const { user_id } = cashier.user;
    // The same in all cases, including the one without cash rights, so the differing answers come
    // from the grants at the operational cash terminal.
    await replaceGrants({ ...terminal, resource_type: 'posTerminal' }, [
      { user_id, actions: ['session.open'] },
    ]);
    await replaceGrants({ ...terminal, resource_type: 'operationalCashTerminal' }, [{ user_id, actions }]);
    const { status } = await cashier.post(`${CASH}/fund-movements`, {
      amount: 10,
      category_code: 'rent',
      payment_method_id: shop.cash,
      terminal_id: shop.terminal_id,
    });
    expect(status).toBe(answer);
  },
);

test("money can be taken out of a terminal's fund only with the right to book exits there", async () => {
  const shop = await anOpenShop();
  const { owner, company_id, location_id, cash } = shop;
  const { cycle_id } = (await openCycle(shop)).body.data;
  // A second terminal at the same location, with its own register and session, so that a request
  // can mix the places of two terminals.
  const bar = await owner.post(`${CASH}/terminals`, {
    ...{ location_id, terminal_name: 'Bar' },
    registers: [{ name: 'Cajón', payment_method_ids: [cash] }],
  });
  const { terminal_id } = bar.body.data;
  const { session } = (await owner.post(`${CASH}/sessions/open`, { terminal_id })).body.data;
  const cashier = await aColleague(owner, 'cashier', { location_id });
  const { user_id } = cashier.user;
  // 'profit.create' is part of each grant, which leaves the direction as the only difference.
  const grant = (resource_id: number, actions: string[]) =>
    replaceGrants({ company_id, resource_type: 'operationalCashTerminal', resource_id }, [
      { user_id, actions: ['profit.create', ...actions] },
    ]);
  const pay = async (place: object) => {
    const rent = { amount: 10, category_code: 'rent', payment_method_id: cash };
    return (await cashier.post(`${CASH}/fund-movements`, { ...rent, ...place })).status;
  };
  // Each place involves the shop's first terminal, by its id, its cycle or its session. The last
  // three also name the bar's terminal or session.
  const places = [
    { terminal_id: shop.terminal_id },
    { operational_cycle_id: cycle_id },
    { operational_cycle_id: cycle_id, terminal_id },
    { operational_cycle_id: cycle_id, session_id: session.session_id },
    { session_id: shop.session_id, terminal_id },
  ];
  await grant(shop.terminal_id, ['movement.entry.create']);
  await grant(terminal_id, ['movement.exit.create']);
  // The exit right at the bar does not help when the first terminal is involved too: every
  // terminal that a movement touches must allow the exit. The next line shows that the bar's grant
  // works on its own.
  expect(await Promise.all(places.map(pay))).toEqual([403, 403, 403, 403, 403]);
  expect(await pay({ terminal_id, session_id: session.session_id })).toBe(201);
  await grant(shop.terminal_id, ['movement.exit.create']);
  expect(await Promise.all(places.map(pay))).toEqual([201, 201, 201, 201, 201]);
});
