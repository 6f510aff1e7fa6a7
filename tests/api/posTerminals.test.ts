/*
 * Drives the terminal endpoints as an owner or a cashier and checks what they store, refuse and
 * show. Each test builds its own shop and so starts with its own ids, while one further shop, made
 * once when the module loads, supplies ids that do not belong to the company under test. A change
 * is usually followed by a separate read, so that the stored state is checked and not just the
 * reply. Steps inside a test build on each other: sessions are closed, names doubled and terminals
 * deleted in a fixed order.
 */
import { expect, test } from 'vitest';
import { aColleague, type Reply } from '../support/server.ts';
import { anOpenShop, aShop } from '../support/shop.ts';

const TERMINALS = '/api/pos-terminals';
const stranger = await anOpenShop();

const namesOf = ({ body }: Reply) => body.data.map((row: { terminal_name: string }) => row.terminal_name);

test('a terminal is made with its registers, changed, and deleted', async () => {
  const { owner, location_id, cash, card } = await aShop();
  // The input is untidy on purpose: the padded name must be stored as "Cajón", the card id sent as
  // a string must come back as a number, and the repeated cash id must collapse, so [cash, "card",
  // cash] is read back as [cash, card].
  const registers = [{ name: ' Cajón ', code: 'C1', payment_method_ids: [cash, String(card), cash] }];
  const made = await owner.post(TERMINALS, { location_id, terminal_name: 'Caja 1', registers });
  expect(made.status).toBe(201);
  const { terminal_id } = made.body.data;
  const path = `${TERMINALS}/${terminal_id}`;
  const expected = {
    terminal_name: 'Caja 1',
    status: 'ACTIVE',
    location: { name: 'Counter' },
    registers: [{ name: 'Cajón', code: 'C1', status: 'ACTIVE', payment_method_ids: [cash, card] }],
  };
  expect((await owner.get(path)).body.data).toMatchObject(expected);
  expect((await owner.get(TERMINALS)).body).toMatchObject({
    data: [expected],
    pagination: { totalItems: 1 },
  });

  // No registers are named in this change, so the existing ones must survive it. The empty list
  // sent further down is different: it removes them.
  const renamed = await owner.put(path, { terminal_name: 'Caja A', status: 'INACTIVE' });
  expect(renamed.body.data).toMatchObject({ terminal_name: 'Caja A', registers: expected.registers });
  // The lower-case search text has to find "Caja A", and the status filter has to see the new
  // INACTIVE value.
  expect(namesOf(await owner.get(`${TERMINALS}?search=caja&status=INACTIVE`))).toEqual(['Caja A']);
  expect((await owner.put(path, { registers: [] })).body.data.registers).toEqual([]);

  expect((await owner.delete(path)).status).toBe(200);
  // A deleted terminal answers 403, not 404.
  expect(await owner.get(path)).toMatchObject({ status: 403 });
});

test('a terminal that breaks a rule is refused, and the earlier registers stay', async () => {
  const { owner, location_id, cash, card } = await aShop();
  // With no ids after the name, the rest parameter gives an empty list, which is how the case
  // without a payment method is built.
  const register = (name: unknown, ...payment_method_ids: unknown[]) => ({ name, payment_method_ids });
  const registers = [register('Cajón', cash, card)];
  const { body } = await owner.post(TERMINALS, { location_id, terminal_name: 'Caja 1', registers });
  const path = `${TERMINALS}/${body.data.terminal_id}`;
  // Each entry pairs one invalid change with a part of the message it must cause. The register
  // cases cover an empty name, no method, one method in two registers, and a method from the other
  // shop.
  const refused: [object, string][] = [
    [{ registers: [register('', cash)] }, 'Cada caja debe tener nombre'],
    [{ registers: [register('A')] }, 'La caja "A" debe tener al menos un método de pago'],
    [
      { registers: [register('A', cash), register('B', cash)] },
      'Un método de pago no puede pertenecer a más de una caja',
    ],
    [
      { registers: [register('A', stranger.cash)] },
      `El método de pago ${stranger.cash} no está activo o no pertenece a la compañía`,
    ],
    [{ status: 'BROKEN' }, 'Status must be either ACTIVE or INACTIVE'],
    [{ location_id: stranger.location_id }, `Location with ID ${stranger.location_id} does not exist`],
    [{ terminal_name: 'x'.repeat(300) }, 'Validation failed'],
  ];
  for (const [changes, message] of refused) {
    // A valid new name travels with each invalid change, except in the last case, which replaces
    // it with one of 300 characters. If a refused request were stored in part, "Nunca" would show
    // up in the read after the loop.
    const reply = await owner.put(path, { terminal_name: 'Nunca', ...changes });
    expect(reply).toMatchObject({ status: 400, body: { message: expect.stringContaining(message) } });
  }
  expect((await owner.get(path)).body.data).toMatchObject({
    terminal_name: 'Caja 1',
    registers: [{ name: 'Cajón', payment_method_ids: [cash, card] }],
  });
  // Creation through this second route has its own checks: the location must be given, and it must
  // belong to the company.
  for (const [form, message] of [
    [{ terminal_name: 'x' }, 'location_id es obligatorio para crear la terminal'],
    [{ location_id: stranger.location_id, terminal_name: 'x' }, 'no existe o no pertenece a la compañía'],
  ] as const) {
    const reply = await owner.post('/api/pos-cash/terminals', form);
    expect(reply).toMatchObject({ status: 400, body: { message: expect.stringContaining(message) } });
  }
});

test('while its register is open, neither a terminal nor its payment methods change', async () => {
  const { owner, terminal_id, session_id, cash } = await anOpenShop();
  // The same four requests run twice, first against an open register and then after it is closed.
  // They run one after another because the order matters the second time: the payment method is
  // renamed before it is deleted, and the terminal is deleted last.
  const attempts = async () => [
    await owner.put(`${TERMINALS}/${terminal_id}`, { terminal_name: 'Caja 9' }),
    await owner.put(`/api/payment-methods/${cash}`, { name: 'Billetes' }),
    await owner.delete(`/api/payment-methods/${cash}`),
    await owner.delete(`${TERMINALS}/${terminal_id}`),
  ];
  const reason = 'porque la terminal Caja 1 tiene una caja abierta. Ciérrala antes de continuar.';
  // All four must fail with 409 and name "Caja 1", which also shows that the first request did not
  // rename the terminal before the later ones ran.
  for (const { status, body } of await attempts()) {
    expect([status, body.message]).toEqual([409, expect.stringContaining(reason)]);
  }
  await owner.post(`/api/pos-cash/sessions/${session_id}/close`);
  for (const { status } of await attempts()) expect(status).toBe(200);
});

test('a terminal is named with its location wherever money is taken, if another location has one of that name', async () => {
  const shop = await anOpenShop({ products: [{ stock: 5 }] });
  const { owner, terminal_id, session_id, cash, client_id, products } = shop;
  // The loan gives the client an open debt and the next request opens a cycle, so that those two
  // reads below have a row with a terminal name to return.
  await shop.lend(products[0] ?? 0, 1);
  await owner.post('/api/pos-cash/operational-cycles/open', { terminal_id });
  // Collects the name from six places. A Set of them has a single member only if all six agree, so
  // one place that shows a different name fails the comparison.
  const readNames = async () => {
    const read = async (path: string) => (await owner.get(`/api${path}`)).body.data;
    const [inList] = await read('/pos-terminals/dropdown/all');
    const [register] = await read('/credit-accounts/registers');
    const [debt] = await read(`/credit-accounts/open/${client_id}`);
    return [
      (await read(`/pos-terminals/${terminal_id}`)).display_name,
      (await read(`/pos-cash/sessions/${session_id}`)).session.terminal_name,
      (await read(`/pos-cash/operational-cycles/open?terminal_id=${terminal_id}`)).terminal_name,
      inList.display_name,
      ...[register, debt].map(row => row.terminal_name),
    ];
  };
  expect(new Set(await readNames())).toEqual(new Set(['Caja 1']));
  const { location_id } = (await owner.post('/api/locations', { name: 'Norte' })).body.data;
  const registers = [{ name: 'Cajón', payment_method_ids: [cash] }];
  // A second "Caja 1" in "Norte" makes the bare name ambiguous. From then on the first terminal is
  // shown as "Caja 1 · Counter", while its stored terminal_name stays "Caja 1".
  await owner.post('/api/pos-cash/terminals', { location_id, terminal_name: 'Caja 1', registers });
  expect(new Set(await readNames())).toEqual(new Set(['Caja 1 · Counter']));
  expect((await owner.get(`${TERMINALS}/${terminal_id}`)).body.data.terminal_name).toBe('Caja 1');
});

test('a cashier sees the terminals of her location and those granted individually', async () => {
  const shop = await aShop();
  const { owner, location_id } = shop;
  const other = (await owner.post('/api/locations', { name: 'Bodega' })).body.data.location_id;
  const make = async (terminal_name: string, location: number) =>
    (await owner.post(TERMINALS, { location_id: location, terminal_name })).body.data.terminal_id;
  await make('Caja 1', location_id);
  // Caja 2 and Caja 3 share a location that is not the cashier's. Only Caja 2 is granted to her,
  // so seeing it while Caja 3 stays hidden proves that a grant covers one terminal and not its
  // whole location.
  const granted = await make('Caja 2', other);
  const hidden = await make('Caja 3', other);
  const cashier = await aColleague(owner, 'cashier', { location_id });
  const grants = [{ user_id: cashier.user.user_id, actions: ['session.open'] }];
  await owner.put('/api/pos-cash/terminals/access-grants', { terminal_id: granted, grants });

  expect(namesOf(await owner.get(`${TERMINALS}/dropdown/all`))).toEqual(['Caja 1', 'Caja 2', 'Caja 3']);
  expect(namesOf(await cashier.get(`${TERMINALS}/dropdown/all`))).toEqual(['Caja 1', 'Caja 2']);
  // The order is requested explicitly because toEqual compares the names position by position.
  expect(namesOf(await cashier.get(`${TERMINALS}?sortBy=terminal_name&sortOrder=asc`))).toEqual([
    'Caja 1',
    'Caja 2',
  ]);
  expect(await cashier.get(`${TERMINALS}/${hidden}`)).toMatchObject({
    status: 403,
    body: { message: 'No tienes permiso para ver este punto de venta' },
  });
});
