/*
 * Checks how roles are created, changed, assigned and deleted, and which rights their holders get,
 * all through the API. Two companies are registered once for the whole file, and the order
 * matters, since the first one administers the server. Roles stay in the database after each test,
 * so tests of one company need distinct role names, and tests that change the default roles
 * register a company of their own. Colleagues made with `aColleague` hold a given role and act as
 * the restricted users.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { db } from '../../server/lib/database.ts';
import { not } from '../../server/lib/model/conditions.ts';
import { Permission } from '../../server/model/access/permission.ts';
import { Role } from '../../server/model/access/role.ts';
import { RolePermission } from '../../server/model/access/rolePermission.ts';
import { UserRole } from '../../server/model/access/userRole.ts';
import { bootstrapPermissions } from '../../server/services/access/permissionService.ts';
import { aColleague, anOwner, type Person, type Reply, rightsOf, send, signIn } from '../support/server.ts';
import { anOpenShop } from '../support/shop.ts';

/** Owner of the first registered company, who administers the server. */
let serverOwner: Person;
/**
 * Administrator of an ordinary company, without rights over the server; most tests act as this
 * person.
 */
let owner: Person;
beforeAll(async () => {
  serverOwner = await anOwner();
  owner = await anOwner();
});

const namesOf = (role: { permissions: { name: string }[] }) => role.permissions.map(({ name }) => name);
/**
 * Returns undefined when the company has no such role, which a test uses to show that nothing was
 * created.
 */
const roleId = async (name: string, { get }: Person = owner): Promise<number | undefined> =>
  (await get(`/api/roles?name=${name}`)).body.data[0]?.role_id;

test('a new role gets the chosen permissions, by key or name, and ignores unknown ones', async () => {
  const key = (await Permission.findOne({ where: { name: 'products.read' } }))?.permission_id;
  // Five entries give two permissions: the numeric key sent as a string, and `clients.read`, which
  // counts once although it is sent twice. The unknown key and the unknown name are dropped
  // without an error.
  const { status, body } = await owner.post('/api/roles', {
    name: '  Bodega ',
    permission_ids: [String(key), 'clients.read', 'clients.read', 999_999, 'nothing.read'],
  });
  expect(status).toBe(201);
  expect(body.data).toMatchObject({ name: 'bodega', permissions_count: 2, is_full_access: false });
  expect(namesOf(body.data)).toEqual(['clients.read', 'products.read']);

  // Names are stored trimmed and in lower case, so this is the same name as `bodega`.
  const twice = await owner.post('/api/roles', { name: 'BODEGA' });
  expect([twice.status, twice.body.message]).toEqual([400, 'Role with this name already exists']);
});

test('an update of a role changes only the fields sent, and an empty list removes all permissions', async () => {
  // The permissions come as a single string under the other accepted field name, not as a list.
  const { body } = await owner.post('/api/roles', { name: 'helper', permissions: 'clients.read' });
  const path = `/api/roles/${body.data.role_id}`;
  const described = await owner.put(path, { description: '' });
  // An empty description is stored as null, while the name and the permission, which were not
  // sent, stay.
  expect(described.body.data).toMatchObject({ name: 'helper', description: null, permissions_count: 1 });
  expect((await owner.put(path, { permission_ids: [] })).body.data.permissions_count).toBe(0);
  expect((await owner.put(path, {})).body.message).toBe('No valid fields to update');
  // An unknown role answers 400 to a change but 404 to a read; clients have to expect both.
  expect((await owner.put('/api/roles/99999', { name: 'nobody' })).status).toBe(400);
  expect((await owner.get('/api/roles/99999')).status).toBe(404);
});

test("companies can have roles of the same name, and cannot reach each other's", async () => {
  const { body } = await owner.post('/api/roles', { name: 'guard', permissions: ['clients.read'] });
  const made = await serverOwner.post('/api/roles', { name: 'guard', permissions: ['products.read'] });
  expect([made.status, namesOf(made.body.data)]).toEqual([201, ['products.read']]);
  const listed = await serverOwner.get('/api/roles?search=guard');
  // The exact comparison proves that the role of the same name in the other company is not listed.
  expect(listed.body.data).toEqual([made.body.data]);

  const guard = `/api/roles/${body.data.role_id}`;
  const { user_id } = serverOwner.user;
  const cases = [
    { reply: await serverOwner.get(guard), status: 404 },
    { reply: await serverOwner.get(`${guard}/users`), status: 404 },
    { reply: await serverOwner.put(guard, { permissions: [] }), status: 400 },
    { reply: await serverOwner.delete(guard), status: 400 },
    { reply: await serverOwner.post(`${guard}/users/${user_id}`), status: 400 },
    { reply: await serverOwner.delete(`${guard}/users/${user_id}`), status: 400 },
  ];
  // The message is that of a missing role, so a company does not learn that the number belongs to
  // another one. Reads give 404 and changes 400.
  for (const { reply, status } of cases) {
    expect([reply.status, reply.body.message]).toEqual([status, 'Role not found']);
  }
  // The role is the same as before all six attempts, so none of the refused changes took partial
  // effect.
  expect((await owner.get(guard)).body.data).toEqual(body.data);
});

test('a new company has the default roles, whatever other companies have changed in theirs', async () => {
  const other = await anOwner();
  const cashier = `/api/roles/${await roleId('cashier', other)}`;
  // Changes one default role and deletes another before the next company registers, which must get
  // fresh copies of both.
  expect((await other.put(cashier, { permissions: ['reports.read'] })).status).toBe(200);
  expect((await other.delete(`/api/roles/${await roleId('user', other)}`)).status).toBe(200);
  const { body } = await (await anOwner()).get('/api/roles?sortBy=name&sortOrder=asc');
  const roles = body.data.map((role: { name: string; permissions_count: number }) => [
    role.name,
    role.permissions_count,
  ]);
  // Entries keep the order in which they are written, which here is the ascending order by name
  // that the list asks for. The 116 of `admin` is the whole permission catalog.
  expect(roles).toEqual(Object.entries({ admin: 116, cashier: 34, manager: 0, user: 0 }));
  expect(await owner.put(`/api/roles/${await roleId('admin')}`, { name: 'boss' })).toMatchObject({
    status: 400,
    body: { message: 'The role "admin" cannot be renamed' },
  });
});

test('users without full access cannot change a role of their own, or grant permissions that they lack', async () => {
  const permissions = ['roles.read', 'roles.create', 'roles.update', 'clients.read'];
  const made = await owner.post('/api/roles', { name: 'foreman', permissions });
  const foreman = await aColleague(owner, 'foreman');
  // The new list would only take rights away, yet it is refused: a role of one's own is closed to
  // any change of its permissions.
  const own = await foreman.put(`/api/roles/${made.body.data.role_id}`, { permissions: ['clients.read'] });
  expect([own.status, own.body.message]).toEqual([403, 'You cannot change a role that you have yourself']);

  const lacking = [403, 'You can only give permissions that you have yourself'];
  const created = await foreman.post('/api/roles', { name: 'mover', permissions: ['users.update'] });
  expect([created.status, created.body.message]).toEqual(lacking);
  // The refusal must not leave a role without permissions behind.
  expect(await roleId('mover')).toBeUndefined();

  // Permissions that the user lacks may stay in a role that already has them.
  const { body } = await owner.post('/api/roles', { name: 'mover', permissions: ['users.read'] });
  const mover = `/api/roles/${body.data.role_id}`;
  // `users.read` was already there and `clients.read` is one the foreman has. The next request
  // adds `users.delete`, which is neither, and fails.
  expect((await foreman.put(mover, { permissions: ['users.read', 'clients.read'] })).status).toBe(200);
  const more = await foreman.put(mover, { permissions: ['users.read', 'users.delete'] });
  expect([more.status, more.body.message]).toEqual(lacking);
});

test('an editor can keep the permissions that a role has by its name, but cannot give them to a new role', async () => {
  // A company of its own, because the cashier role is emptied and deleted here, and the shared
  // company already has a `foreman`.
  const owner = await anOwner();
  const cashier = `/api/roles/${await roleId('cashier', owner)}`;
  // The stored list is now empty, but the answer still names 34 permissions, which the role gets
  // by its name alone.
  const defaults = namesOf((await owner.put(cashier, { permissions: [] })).body.data);
  expect(defaults).toHaveLength(34);
  await owner.post('/api/roles', { name: 'foreman', permissions: ['roles.create', 'roles.update'] });
  const foreman = await aColleague(owner, 'foreman');
  // The foreman has none of the defaults but may send them back unchanged. The one added
  // permission makes the whole request fail, and the role keeps its list.
  const more = await foreman.put(cashier, { permissions: [...defaults, 'users.delete'] });
  expect([more.status, namesOf((await owner.get(cashier)).body.data)]).toEqual([403, defaults]);
  // Leaving out the first default is allowed, and the result has to follow the list sent, although
  // the name would grant all 34.
  const fewer = await foreman.put(cashier, { permissions: defaults.slice(1) });
  expect([fewer.status, namesOf(fewer.body.data)]).toEqual([200, defaults.slice(1)]);
  await owner.delete(cashier);
  // With the role gone, creating it anew would give out its 34 default permissions, most of which
  // the foreman lacks.
  expect((await foreman.post('/api/roles', { name: 'cashier' })).status).toBe(403);
});

test("a user who may not change a colleague cannot remove permissions from the colleague's role", async () => {
  const permissions = ['roles.read', 'roles.update', 'clients.read', 'products.read'];
  await owner.post('/api/roles', { name: 'organiser', permissions });
  const organiser = await aColleague(owner, 'organiser');
  const made = await owner.post('/api/roles', {
    name: 'captain',
    permissions: ['users.update', 'clients.read'],
  });
  const captain = `/api/roles/${made.body.data.role_id}`;
  await aColleague(owner, 'captain');

  // Each list leaves out at least one permission of the role: both, then `clients.read`, then
  // `users.update`. All are refused, because a colleague holds the role and has `users.update`,
  // which the organiser lacks.
  for (const permissions of [[], ['users.update'], ['clients.read', 'products.read']]) {
    const { status, body } = await organiser.put(captain, { name: 'nobody', permissions });
    const message = 'Only somebody with the same rights can take rights from these people';
    expect([status, body.message]).toEqual([403, message]);
  }
  // The new name was sent with each refused list and must not have been stored either.
  expect((await owner.get(captain)).body.data).toEqual(made.body.data);
  // Keeps both permissions and adds one that the organiser has, so nobody loses a right.
  const more = { permissions: ['users.update', 'clients.read', 'products.read'] };
  expect((await organiser.put(captain, more)).status).toBe(200);

  const daily = await owner.post('/api/roles', { name: 'carrier', permissions: ['posOrders.create'] });
  await aColleague(owner, 'carrier');
  const carrier = `/api/roles/${daily.body.data.role_id}`;
  // The organiser lacks `posOrders.create` too, yet may take it away: not every missing right
  // protects the holders of a role.
  expect((await organiser.put(carrier, { permissions: ['clients.read'] })).status).toBe(200);
});

test('a request reads each permission of a user once, however many roles include it', async () => {
  const { company_id } = owner.user;
  const { user, email, password } = await aColleague(owner, 'user');
  // The same list serves to create the roles and, as a condition, to find their keys.
  const name = Array.from({ length: 300 }, (_, number) => `role ${number}`);
  await Role.createMany(name.map(name => ({ name, company_id })));
  const roles = await Role.findAll({ where: { name } });
  await UserRole.createMany(roles.map(({ role_id }) => ({ user_id: user.user_id, role_id })));
  // Leaves out `suppliers.read`, so that the 403 below shows that the rights were really
  // evaluated.
  const rights = await Permission.findAll({ where: { name: not('suppliers.read') } });
  const allow = ({ role_id }: { role_id: number }) =>
    rights.map(({ permission_id }) => ({ role_id, permission_id }));
  // 300 roles with 115 permissions each make 34,500 rows. Reading them all would go far beyond the
  // limit of 1000 rows checked below.
  await RolePermission.createMany(roles.flatMap(allow));

  const { get } = await signIn(email, password);
  // The queue would repeat the reads of a list that takes too long.
  vi.spyOn(db, 'queueReads').mockImplementation(work => work());
  // These spies still run the real reads and record the promises they return, which are awaited
  // later to count the rows.
  const reads = [vi.spyOn(db, 'select'), vi.spyOn(db, 'selectArrays')];
  const replies = [await get('/api/clients'), await get('/api/suppliers')];
  expect(replies.map(({ status }) => status)).toEqual([200, 403]);
  const results = await Promise.all(reads.flatMap(({ mock }) => mock.results.map(({ value }) => value)));
  expect(results.flat().length).toBeLessThan(1000);
  // No hook restores spies in this file, and the replaced queue would otherwise stay for the
  // following tests.
  vi.restoreAllMocks();
});

test.for(['maestro', 'Superadmin '])('only the owner of the server can create a role "%s"', async name => {
  // A reserved word within a longer name is harmless; the name as a whole counts, after trimming
  // and in lower case, as `Superadmin ` shows.
  const { body } = await owner.post('/api/roles', { name: `nearly ${name}` });
  expect((await owner.post('/api/roles', { name })).status).toBe(403);
  expect((await owner.put(`/api/roles/${body.data.role_id}`, { name })).status).toBe(403);
  const made = await serverOwner.post('/api/roles', { name, permission_ids: ['clients.read'] });
  // Only `clients.read` was asked for, but the name alone gives full access, so all 116
  // permissions are reported.
  expect(made.body.data).toMatchObject({ is_full_access: true, permissions_count: 116 });
});

test('a user who may manage roles cannot become an administrator', async () => {
  await owner.post('/api/roles', {
    name: 'keeper',
    permissions: ['roles.update', 'roles.create', 'roles.read'],
  });
  const keeper = await aColleague(owner, 'keeper');
  const path = `/api/roles/${await roleId('admin')}/users/${keeper.user.user_id}`;
  // The keeper may change roles, but giving itself `admin` would hand out rights that it lacks.
  expect((await keeper.post(path)).status).toBe(403);
  expect((await owner.post(path)).status).toBe(200);
  expect((await owner.post(path)).body.message).toBe('User already has this role');
  expect((await owner.delete(path)).status).toBe(200);
  expect((await owner.delete(path)).body.message).toBe('User does not have this role');
});

test.each<[way: string, give: (role: { role_id: number; name: string }, userId: number) => Promise<Reply>]>([
  ['by itself', ({ role_id }, userId) => owner.post(`/api/roles/${role_id}/users/${userId}`)],
  ['with the user', ({ name }, userId) => owner.put(`/api/users/${userId}`, { role: name })],
])('assigning a role %s and deleting it at the same time never both succeed', async (way, give) => {
  const { user } = await aColleague(owner, 'cashier');
  // The outcome depends on timing, so ten rounds give a mistake more chances to show. Each round
  // needs a new role, and its name contains the way and the round to be unique.
  for (let round = 1; round <= 10; round += 1) {
    const { body } = await owner.post('/api/roles', { name: `short-lived ${way} ${round}` });
    const replies = await Promise.all([
      give(body.data, user.user_id),
      owner.delete(`/api/roles/${body.data.role_id}`),
    ]);
    // Either order is fine: the assignment wins and the deletion is refused, or the role is gone
    // and cannot be assigned. Two successes would leave the user with a role that no longer
    // exists.
    expect(replies.map(({ status }) => status).sort()).toEqual([200, 400]);
  }
});

test('sellers can go on selling when their role is renamed', async () => {
  const shop = await anOpenShop();
  const { owner, location_id, terminal_id, cash, products } = shop;
  const permissions = ['posOrders.create', 'profile.read'];
  const { body } = await owner.post('/api/roles', { name: 'vendor', permissions });
  const own = `/api/roles/${body.data.role_id}`;
  const cashier = `/api/roles/${await roleId('cashier', owner)}`;
  // Without permissions, the role allows only what the server grants by its name.
  await owner.put(cashier, { permissions: [] });
  // Both sign in before the roles are renamed, so their tokens date from the old names.
  const people = [
    await aColleague(owner, 'vendor', { location_id }),
    await aColleague(owner, 'cashier', { location_id }),
  ];
  const sale = {
    ...{ location_id, terminal_id, payment_method_id: cash, total_amount: 1000 },
    saleItems: [{ product_id: products[0], quantity: 1, unit_price: 1000 }],
  };
  // The cashier role has no stored permissions left, so after the renaming its rights no longer
  // follow from the name. They must be kept in another way for the sales below to succeed.
  expect((await owner.put(own, { name: 'vendedora' })).status).toBe(200);
  expect((await owner.put(cashier, { name: 'cajera' })).status).toBe(200);
  for (const { user, get, post } of people) {
    expect((await post('/api/pos-cash/sales', sale)).status).toBe(201);
    // The first sale uses the old token and the second one issued after the renaming, as rights
    // must survive in both.
    const { token } = (await post('/api/auth/refresh')).body.data;
    expect((await send('POST', '/api/pos-cash/sales', { token, body: sale })).status).toBe(201);
    const profile = (await get('/api/auth/profile')).body.data;
    // Compares the complete rights with those at sign-in, so the renaming may neither remove nor
    // add any.
    expect(rightsOf(profile)).toEqual(rightsOf(user));
  }
});

test('a role lists only users of the own company, and users of other companies cannot be given roles', async () => {
  const stranger = await aColleague(serverOwner, 'manager');
  const colleague = await aColleague(owner, 'manager');
  const manager = await roleId('manager');
  const { body } = await owner.get(`/api/roles/${manager}/users`);
  // The match also compares the length of the list, so the manager of the other company must be
  // absent.
  expect(body.data).toMatchObject([{ username: colleague.user.username, UserRole: { role_id: manager } }]);
  expect(body.data[0]).not.toHaveProperty('password_hash');

  const { user_id } = stranger.user;
  expect((await owner.get(`/api/roles/users/${user_id}/roles`)).status).toBe(404);
  expect((await owner.post(`/api/roles/${manager}/users/${user_id}`)).body.message).toBe('User not found');
});

test('a role can only be deleted while no user has it', async () => {
  const { body } = await owner.post('/api/roles', { name: 'packer' });
  const path = `/api/roles/${body.data.role_id}`;
  const packer = await aColleague(owner, 'packer');
  expect((await owner.delete(path)).body.message).toBe('Cannot delete role that is assigned to users');
  // Deleting the only holder also frees the role, so the same request now succeeds.
  await owner.delete(`/api/users/${packer.user.user_id}`);
  expect((await owner.delete(path)).status).toBe(200);
});

test.each(['create', 'update'])('the right to %s sales gives access to related lists only', async action => {
  const role = `sales-${action}`;
  // Just one of the two rights is given, so each has to open the lists on its own.
  await owner.post('/api/roles', { name: role, permissions: [`posOrders.${action}`] });
  const seller = await aColleague(owner, role);
  const paths = ['products', 'clients', 'pos-terminals', 'payment-methods', 'suppliers', 'users'];
  const replies = await Promise.all(paths.map(path => seller.get(`/api/${path}`)));
  // The statuses follow the order of `paths`: a sale needs products, clients, terminals and
  // payment methods, but not suppliers or users. Reading clients does not include creating them.
  expect(replies.map(({ status }) => status)).toEqual([200, 200, 200, 200, 403, 403]);
  expect((await seller.post('/api/clients', { name: 'Doña Rosa' })).status).toBe(403);
});

test('a list of many roles is bounded and can be searched', async () => {
  const { body } = await owner.get('/api/roles?limit=500&search=cash&sortBy=name&sortOrder=asc');
  // The requested 500 is cut to 100. The total of 1 holds as long as no other role of the shared
  // company matches `cash`, and the 34 below as long as no test changes its cashier role.
  expect(body.pagination).toMatchObject({ itemsPerPage: 100, totalItems: 1 });
  expect(body.data[0]).toMatchObject({ name: 'cashier', permissions_count: 34 });
});

test('a restart restores the default permissions of cashiers, and removes those that cashiers may not have', async () => {
  const other = await anOwner();
  const cashier = `/api/roles/${await roleId('cashier', other)}`;
  await other.put(cashier, { permission_ids: ['stockMovement.create', 'reports.read'] });
  // Stands for a restart of the server, without starting a new process.
  await bootstrapPermissions();
  const { body } = await other.get(cashier);
  expect(namesOf(body.data)).toContain('reports.read');
  expect(namesOf(body.data)).not.toContain('stockMovement.create');
  // The 34 defaults plus `reports.read`, an allowed extra that survives; `stockMovement.create` is
  // taken away.
  expect(body.data.permissions_count).toBe(35);
});

test('the role editor gets the whole permission catalog, and users without the permission get 403', async () => {
  const { body } = await owner.get('/api/permissions');
  expect(body.data.permissions).toHaveLength(116);
  expect(body.data.groups.map(({ key }: { key: string }) => key)).toEqual([
    'operations',
    'catalog',
    'inventory',
    'analytics',
    'administration',
  ]);
  expect(body.data.fullAccessRoles).toEqual(['admin', 'maestro', 'superadmin']);
  const cashier = await aColleague(owner, 'cashier');
  expect((await cashier.get('/api/permissions')).body).toEqual({ success: false, message: 'Forbidden' });
  // A signed-in user's rights are grouped by area with a list of actions each; an area without any
  // right is absent instead of empty.
  expect(cashier.user.permissions['settings.organizationSettings']).toBeUndefined();
  expect(cashier.user.permissions.posOrders).toEqual(expect.arrayContaining(['read', 'create', 'update']));
});
