import { expect, test } from 'vitest';
import { aColleague } from '../support/server.ts';
import { anOpenShop } from '../support/shop.ts';

const ACCESS = '/api/pos-cash/terminals';
const shop = await anOpenShop();
const { owner, terminal_id, session_id } = shop;
const cashier = await aColleague(owner, 'cashier', { location_id: shop.location_id });
const stranger = await anOpenShop();

const grant = (actions: unknown, more: object = {}) =>
  owner.put(`${ACCESS}/access-grants`, {
    terminal_id,
    grants: [{ user_id: cashier.user.user_id, actions }],
    ...more,
  });
const actionsOf = async (person = cashier) =>
  (await person.get(`${ACCESS}/access/current?terminal_id=${terminal_id}`)).body.data.actions;

const ALL = ['session.open', 'session.close', 'sale.credit.create', 'cart.quantity.decrease'];

test('what a user may do at a terminal follows the grants there', async () => {
  const attempts = async () => {
    const credit = { payment_status: 'pending', terminal_id, location_id: shop.location_id };
    const saleItems = [{ product_id: shop.products[0], quantity: 1, unit_price: 1000 }];
    const replies = [
      await cashier.post('/api/pos-cash/sessions/open', { terminal_id }),
      await cashier.post('/api/pos-cash/sales', { ...credit, payment_method_id: shop.cash, saleItems }),
    ];
    return replies.map(reply => reply.status);
  };
  expect([await actionsOf(), await attempts()]).toEqual([ALL, [201, 201]]);
  expect((await grant(['session.open'])).body.data).toMatchObject([
    { user: { user_id: cashier.user.user_id }, actions: ['session.open'] },
  ]);
  expect([await actionsOf(), await attempts()]).toEqual([['session.open'], [201, 403]]);
  await grant([]);
  expect([await actionsOf(), await attempts()]).toEqual([[], [403, 403]]);
  expect(await cashier.post(`/api/pos-cash/sessions/${session_id}/close`)).toMatchObject({
    status: 403,
    body: { message: 'No tienes permiso para realizar esta acción en esta terminal' },
  });
  expect(await actionsOf(owner)).toEqual(ALL);

  const removed = await grant([], { grants: undefined });
  expect([removed.body.data, await actionsOf()]).toEqual([[], ALL]);
});

test('grants that cannot be stored leave the earlier ones, and those of others are not reached', async () => {
  await grant(['session.open']);
  expect((await grant(['session.close', 'session.close'])).status).toBe(409);
  expect(await actionsOf()).toEqual(['session.open']);
  const foreign = { user_id: stranger.owner.user.user_id, actions: ['session.open'] };
  expect((await grant([], { grants: [foreign, null] })).body.data).toEqual([]);

  for (const wrong of ['abc', '0', '-3', '2.5', '']) {
    const reply = await owner.get(`${ACCESS}/access-grants?terminal_id=${wrong}`);
    expect(reply).toMatchObject({ status: 400, body: { message: 'terminal_id es obligatorio' } });
  }
  const refused = [
    await stranger.owner.get(`${ACCESS}/access-grants?terminal_id=${terminal_id}`),
    await stranger.owner.get(`${ACCESS}/access/current?terminal_id=${terminal_id}`),
    await cashier.get(`${ACCESS}/access-grants?terminal_id=${terminal_id}`),
  ];
  expect(refused.map(reply => reply.status)).toEqual([403, 403, 403]);
});

test('each kind of access has its own actions', async () => {
  const path = '/api/pos-cash/operational-cycles';
  const current = await cashier.get(`${path}/access/current?terminal_id=${terminal_id}`);
  const { actions } = current.body.data;
  const grants = [{ user_id: cashier.user.user_id, actions: ['cycle.read', 'profit.read'] }];
  await owner.put(`${path}/access-grants`, { terminal_id, grants });
  const configured = await cashier.get(`${path}/access/current?terminal_id=${terminal_id}`);
  expect(configured.body.data.actions).toEqual(['cycle.read', 'profit.read']);
  expect(actions).not.toEqual(['cycle.read', 'profit.read']);
  const funds = await cashier.get(`/api/pos-cash/funds?terminal_id=${terminal_id}`);
  expect(funds.body.data.map((fund: { code: string }) => fund.code)).toEqual(['profit']);
});
