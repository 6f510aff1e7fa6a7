/*
 * Checks that users cannot act beyond their permissions or their location, largely by walking the
 * routes registered on the app and calling them as users with different roles. A shop, a second
 * location, the roles and a supervisor who works at that second location are set up at load time
 * and shared by the tests. The sweeps compare answers and stored rows with what is expected, so
 * they pick up newly registered routes by themselves. The remaining tests cover actions at a
 * location without terminals and a repeated deletion.
 */
import { expect, test, vi } from 'vitest';
import { routesOf } from '../support/routes.ts';
import type { Person, Reply } from '../support/server.ts';

const { app } = await import('../../server/app.ts');
const { db } = await import('../../server/lib/database.ts');
const { Inventory } = await import('../../server/model/catalog/inventory.ts');
const { Location } = await import('../../server/model/catalog/location.ts');
const { readSchema } = await import('../../server/lib/schema/readSchema.ts');
const { getAllPermissionNames } = await import('../../server/utils/permissionCatalog.ts');
const { aSale, createSale } = await import('../support/sales.ts');
const { aColleague, send } = await import('../support/server.ts');
const { anOpenShop } = await import('../support/shop.ts');
const { validRequestBody, sessionKeepingRoutes } = await import('../support/fuzzer.ts');

const UNREACHED = 'No tienes permiso para operar este punto de venta';

/** Permissions that are not limited to a location. */
const COMPANY_WIDE_PERMISSIONS =
  /readAll$|^(stockMovement|reservedQuantity|locations|users|roles|settings)\./;

const shop = await anOpenShop({ products: [{ stock: 1000 }] });
const { owner, location_id, terminal_id, session_id } = shop;
/**
 * Company-wide permissions would let their holder act at any location, which would defeat the
 * checks of the place, so the supervisor's role goes without them.
 */
const permissions = getAllPermissionNames().filter(name => !COMPANY_WIDE_PERMISSIONS.test(name));
await owner.post('/api/roles', { name: 'supervisor', permissions });
// Differs from the supervisor by one permission that the pattern removed, so a different answer
// for the two roles can be traced to it.
await owner.post('/api/roles', { name: 'keeper', permissions: [...permissions, 'stockMovement.create'] });
const elsewhere = (await owner.post('/api/locations', { name: 'Sur' })).body.data.location_id;
/**
 * Holds the permissions but works at 'Sur', which leaves the location as the reason for a refusal
 * at the shop. The role must exist before this call.
 */
const supervisor = await aColleague(owner, 'supervisor', { location_id: elsewhere });

/** Creates one record of each kind at the location and returns their keys. */
async function recordsOfPlace() {
  const place = { location_id, terminal_id };
  const credit = { ...place, payment_status: 'PENDING' };
  // Sales are left in three states, cancelled, ordinary and on credit, because a route may turn
  // down a sale for its state before it looks at the place.
  const cancelled = await createSale(shop, place);
  await owner.post(`/api/pos-sales/${cancelled.sale_id}/cancel`);
  const closed = await owner.post('/api/pos-terminals', { location_id, terminal_name: 'Caja 2' });
  const cycle = await owner.post('/api/pos-cash/operational-cycles/open', { terminal_id });
  const account = await owner.post('/api/pos-cash/accounts', place);
  // Ids from different tables share one list. A route with a parameter is tried with all of them,
  // so the kind that it expects is among them.
  return [
    ...[terminal_id, closed.body.data.terminal_id, session_id],
    ...[cycle.body.data.cycle_id, account.body.data.account_id],
    ...[(await createSale(shop, place)).sale_id, (await createSale(shop, credit)).sale_id, cancelled.sale_id],
  ] as number[];
}

/** All rows of the location, from every table with a location or terminal column. */
async function readRowsOfLocation() {
  const found: unknown[] = [];
  // Tables come from the schema, so a new table with one of the two columns is compared without a
  // change here.
  for (const [name, { columns }] of await readSchema()) {
    // The location of a user is part of the user, not of the location.
    if (name === 'user_roles') continue;
    // The shorthand object pairs each column name with the shop's id. A table that has both
    // columns is read twice, once by each. Sorting by the first column keeps two snapshots
    // comparable.
    for (const [column, key] of Object.entries({ terminal_id, location_id }))
      if (columns.has(column))
        found.push([
          name,
          await db.selectArrays(`SELECT * FROM ${name} WHERE ${column} = ? ORDER BY 1`, [key]),
        ]);
  }
  return found;
}

test('a user without access to a location cannot change anything there through any route', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(console, 'log').mockImplementation(() => {});
  // Ids of different tables can be the same number, and a duplicate would only repeat the same
  // requests.
  const keys = [...new Set(await recordsOfPlace())];
  // A route may reject a body before it checks the place, so each address gets three differently
  // shaped ones. A single refusal for the place is enough to count for the route.
  const forms = [
    validRequestBody(shop),
    { ...aSale(shop), terminal_id },
    { notes: 'x', name: 'x', terminal_name: 'x' },
  ];
  const before = await readRowsOfLocation();
  const open: string[] = [];
  for (const { method, path, steps } of sessionKeepingRoutes(routesOf(app.router))) {
    if (method === 'GET') continue;
    // All parameters of a path get the same key: with 7, '/a/:x/b/:y' becomes '/a/7/b/7'. Paths
    // without parameters are called once per form.
    const addresses = path.includes(':') ? keys.map(key => path.replace(/:\w+/g, `${key}`)) : [path];
    const answers = new Set<string>();
    for (const address of addresses)
      for (const body of forms) {
        const reply = await send(method, address, { token: supervisor.token, body });
        answers.add(reply.body.message);
      }
    // Routes with the `atPlace` step must refuse, and routes that refuse must have that step.
    if (answers.has(UNREACHED) !== steps.includes('atPlace')) open.push(`${method} ${path}: ${[...answers]}`);
    // Compared after each route rather than at the end, so that a failure names the route that
    // changed, added or removed a row.
    expect(await readRowsOfLocation(), `${method} ${path}`).toEqual(before);
  }
  // Mismatches are collected first, so one run reports all of them.
  expect(open).toEqual([]);
});

/** Changes without a permission: of the own account, by the rights at a terminal, and those that store nothing. */
const OPEN_TO_READERS =
  /\/(auth|operational-cycles\/(open|:id)|fund-movements|sent-sales|auto-fill|extract|validate|:id\/test|download-links)\b/;

test('no route changes anything for a user who may only read', async () => {
  const reading = getAllPermissionNames().filter(name => name.endsWith('.read'));
  await owner.post('/api/roles', { name: 'reader', permissions: reading });
  // Works at the shop's own location, so a refusal is due to the missing permission and not to the
  // place.
  const { token } = await aColleague(owner, 'reader', { location_id });
  const changes = routesOf(app.router).filter(
    ({ method, path }) => method !== 'GET' && !OPEN_TO_READERS.test(path),
  );
  for (const { method, path } of changes) {
    // Neither id 0 nor an empty body is meant to be valid. 'Forbidden' therefore has to be
    // answered before validation or a lookup, which would give another message.
    const { body } = await send(method, path.replace(/:\w+/g, '0'), { token, body: {} });
    expect(body.message, `${method} ${path}`).toBe('Forbidden');
  }
});

test.each([
  {
    user: 'without rights',
    right: 'none',
    method: 'GET',
    // Public data, the own account and the own network.
    reached: [
      ...['/health', '/api/app-version/', '/api/app-version/compare', '/api/settings/public/logo'],
      ...['/api/auth/login-companies', '/api/auth/profile', '/api/network/workspace'],
    ],
  },
  {
    user: 'who may only edit',
    right: 'update',
    method: 'DELETE',
    // Parts of a user and of the settings.
    reached: ['/api/roles/:roleId/users/:userId', '/api/weight-device-connections/:id'],
  },
])('a user $user is refused by nearly all $method routes', async ({ right, method, reached }) => {
  // 'none' is there to match no permission and give an empty role, while 'update' collects the
  // names that end in '.update'.
  const permissions = getAllPermissionNames().filter(name => name.endsWith(`.${right}`));
  await owner.post('/api/roles', { name: right, permissions });
  const { token } = await aColleague(owner, right, { location_id });
  const open: string[] = [];
  for (const { path } of routesOf(app.router).filter(route => route.method === method)) {
    const { status } = await send(method, path.replace(/:\w+/g, '0'), { token });
    // Any status other than 403 counts as reached. A 404 for id 0 does too, since the request got
    // past the permission check.
    if (status !== 403) open.push(path);
  }
  // The lists must match exactly, so a listed route that starts to refuse fails the test as well
  // as a new open one. Sorting removes the order of registration.
  expect(open.sort()).toEqual(reached.sort());
});

/** Actions at a location without a terminal. */
const LOCATION_ACTIONS: Record<string, (who: Person, place: { location_id: number }) => Promise<Reply>> = {
  'write goods off': (who, place) =>
    who.post('/api/stockMovements', {
      ...{ ...place, product_id: shop.products[0], quantity: 1, description: 'Roto' },
      ...{ movement_type: 'OUT', reference_type: 'ADJUSTMENT' },
    }),
  // The terminal starts at the other location and the user gets a right at it, so that a refusal
  // concerns the destination and not the terminal being moved.
  async 'move a terminal there'(who, place) {
    const { user } = who;
    const made = await owner.post('/api/pos-terminals', { location_id: elsewhere, terminal_name: 'Caja' });
    const { terminal_id } = made.body.data;
    const grants = [{ user_id: user.user_id, actions: ['session.open'] }];
    await owner.put('/api/pos-cash/terminals/access-grants', { terminal_id, grants });
    return who.put(`/api/pos-terminals/${terminal_id}`, place);
  },
  'set up a terminal': (who, place) =>
    who.post('/api/pos-terminals', { ...place, terminal_name: 'Caja nueva' }),
  'sell on credit': (who, place) =>
    who.post('/api/pos-sales', aSale(shop, { ...place, payment_status: 'PENDING' })),
};

test.each(Object.entries(LOCATION_ACTIONS))(
  'at a location without terminals, only users who work there or manage all stock can %s',
  async (_, take) => {
    // 'there' stands for the location created inside, whose id the caller cannot know yet. Without
    // `worksAt` the person has no location.
    const can = async (role: string, worksAt?: 'there' | number) => {
      // A new location for each call, because an action may create a terminal there and the next
      // person would no longer meet a location without one. The stock of 10 covers writing off one
      // unit.
      const { location_id } = await Location.create({ company_id: shop.company_id, name: 'Bodega' });
      await Inventory.create({ product_id: shop.products[0] ?? 0, location_id, quantity: 10 });
      const person = await aColleague(owner, role, {
        location_id: worksAt === 'there' ? location_id : worksAt,
      });
      const { status, body } = await take(person, { location_id });
      // Three outcomes: 'refused' for the message about the place, true for success and false for
      // any other failure, so an unrelated error cannot pass for a refusal.
      return body.message === UNREACHED ? 'refused' : status < 300;
    };
    expect([await can('supervisor', elsewhere), await can('supervisor')]).toEqual(['refused', 'refused']);
    // The keeper works elsewhere, as the refused supervisor does, and gets through by
    // 'stockMovement.create' alone.
    expect([await can('supervisor', 'there'), await can('keeper', elsewhere)]).toEqual([true, true]);
    expect(await can('admin')).toBe(true);
  },
);

test('a repeated request to delete a terminal gets its first response, although the user has no access any more', async () => {
  const made = await owner.post('/api/pos-terminals', { location_id: elsewhere, terminal_name: 'Caja 3' });
  const remove = async (form?: object) => {
    const reply = await supervisor.delete(`/api/pos-terminals/${made.body.data.terminal_id}`, form);
    return reply.status;
  };
  const lost = { request_id: 'lost-1' };
  // The calls run in order. The first deletes the terminal, the second repeats its request_id and
  // gets the stored 200, and the third has no id, so it is handled as new and finds nothing.
  expect([await remove(lost), await remove(lost), await remove()]).toEqual([200, 200, 404]);
});
