/*
 * Tests the payment methods of a company through the API: their life from creation to deletion,
 * the requests that are refused, and a race between deleting a method and opening a register that
 * uses it. Each test makes its own company, and one owner of another company serves for the
 * requests that must fail.
 */
import { expect, test } from 'vitest';
import { RegisterSessionMethod } from '../../server/model/cash/registerSessionMethod.ts';
import { anOwner } from '../support/server.ts';
import { aShop } from '../support/shop.ts';

const METHODS = '/api/payment-methods';
/**
 * Shared by the file, and used only for requests that are refused.
 */
const stranger = await anOwner();

test('a payment method is made, found, taken out of use and deleted', async () => {
  const owner = await anOwner();
  const made = await owner.post(METHODS, { name: 'Efectivo', type: 'CASH' });
  expect(made).toMatchObject({ status: 201, body: { data: { name: 'Efectivo', is_active: true } } });
  await owner.post(METHODS, { name: 'Tarjeta', type: 'CARD', is_active: false });
  const path = `${METHODS}/${made.body.data.payment_method_id}`;

  // Returns just the names; the argument may be a query or a further piece of the path.
  const names = async (query: string) =>
    (await owner.get(METHODS + query)).body.data.map((method: { name: string }) => method.name);
  // Without a filter the dropdown leaves out methods that are not in use.
  expect([await names('/dropdown'), await names('/dropdown?is_active=false')]).toEqual([
    ['Efectivo'],
    ['Tarjeta'],
  ]);
  expect([await names('?search=tarj'), await names('?is_active=true')]).toEqual([['Tarjeta'], ['Efectivo']]);

  // A form with one field changes only that field; the name stays.
  expect((await owner.put(path, { is_active: false })).body.data).toMatchObject({ name: 'Efectivo' });
  expect(await names('/dropdown')).toEqual([]);
  expect((await owner.delete(path)).status).toBe(200);
  expect(await owner.get(path)).toMatchObject({ status: 404, body: { message: 'Payment method not found' } });
});

test('bad forms and the methods of other companies are refused', async () => {
  const owner = await anOwner();
  const form = { name: 'Efectivo', type: 'CASH' };
  const path = `${METHODS}/${(await owner.post(METHODS, form)).body.data.payment_method_id}`;
  // To another company the method looks as if it did not exist: 404, not 403.
  const refused = [
    [await owner.post(METHODS, { name: 'Solo' }), 400],
    [await owner.post(METHODS, { ...form, type: 'SHELLS' }), 400],
    [await owner.put(path, { type: 'SHELLS' }), 400],
    [await stranger.put(path, { name: 'Mine' }), 404],
    [await stranger.delete(path), 404],
    [await stranger.get(path), 404],
  ] as const;
  for (const [reply, status] of refused) expect(reply.status).toBe(status);
  // Reading it again shows that no refused request changed the name or type.
  expect((await owner.get(path)).body.data).toMatchObject(form);
});

test('a payment method cannot go while a register opens with it', async () => {
  const { owner, location_id, cash } = await aShop();
  // Every round has its own method and terminal, so an earlier result cannot influence it.
  const openWhileDeleting = async (round: number) => {
    const form = { name: `Vale ${round}`, type: 'OTHER' };
    const { payment_method_id } = (await owner.post(METHODS, form)).body.data;
    const registers = [{ name: 'Cajón', payment_method_ids: [cash, payment_method_id] }];
    const terminal = { location_id, terminal_name: `Caja ${round}`, registers };
    const { terminal_id } = (await owner.post('/api/pos-terminals', terminal)).body.data;
    // Both requests start together, and either may win.
    const [opened, deleted] = await Promise.all([
      owner.post('/api/pos-cash/sessions/open', { terminal_id }),
      owner.delete(`${METHODS}/${payment_method_id}`),
    ]);
    // Opening succeeds in both cases, as the register also has cash.
    expect(opened.status).toBe(201);
    // The stored session decides which reply is right: 409 if the method got into it, 200 if it
    // was deleted first.
    const isInSession = (await RegisterSessionMethod.count({ payment_method_id })) > 0;
    expect(deleted.status).toBe(isInSession ? 409 : 200);
  };
  for (let round = 0; round < 20; round++) await openWhileDeleting(round);
});
