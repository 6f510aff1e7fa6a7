/*
 * Checks who may create, change, delete and give away roles, and what a role then allows. Two
 * owners are registered once for the file: the first runs the server and may change the roles
 * shared by all companies, the second stands for an ordinary company. Roles stay in the database
 * from one test to the next and their names must be unique, so a test that changes a shared role
 * can affect those after it. The last tests rely on the cashier having its name and its default
 * permissions.
 */
import { beforeAll, expect, onTestFinished, test } from 'vitest';
import { Permission } from '../../server/model/access/permission.ts';
import { Role } from '../../server/model/access/role.ts';
import { bootstrapPermissions } from '../../server/services/access/permissionService.ts';
import { aColleague, anOwner, type Person, type Reply, send } from '../support/server.ts';
import { anOpenShop } from '../support/shop.ts';

/** The first company that registers runs the server. */
let serverOwner: Person;
let owner: Person;
// The order matters: registering the ordinary owner first would swap the rights of the two. It
// also needs a database in which no company exists yet.
beforeAll(async () => {
  serverOwner = await anOwner();
  owner = await anOwner();
});

const namesOf = (role: { permissions: { name: string }[] }) => role.permissions.map(({ name }) => name);
/**
 * Looks in the roles of all companies and gives undefined when there is none of that name.
 */
const roleId = async (name: string) => (await Role.findOne({ where: { name } }))?.role_id;

test('a new role allows what was chosen, by key or name, and nothing that does not exist', async () => {
  const key = (await Permission.findOne({ where: { name: 'products.read' } }))?.permission_id;
  // Five entries leave two permissions: the key sent as text counts, the repeated name counts
  // once, and the two unknown ones are dropped without an error.
  const { status, body } = await owner.post('/api/roles', {
    name: '  Bodega ',
    permission_ids: [String(key), 'clients.read', 'clients.read', 999_999, 'nothing.read'],
  });
  expect(status).toBe(201);
  expect(body.data).toMatchObject({ name: 'bodega', permissions_count: 2, is_full_access: false });
  // The names come back in alphabetical order, not in the order sent.
  expect(namesOf(body.data)).toEqual(['clients.read', 'products.read']);

  // Names are trimmed and put in lower case before they are compared, so this is the same role as
  // above.
  const twice = await owner.post('/api/roles', { name: 'BODEGA' });
  expect([twice.status, twice.body.message]).toEqual([400, 'Role with this name already exists']);
});

test('a role changes only in what is sent, and an empty list of permissions takes them all away', async () => {
  // A single permission may be sent as plain text instead of a list.
  const { body } = await owner.post('/api/roles', { name: 'helper', permissions: 'clients.read' });
  const path = `/api/roles/${body.data.role_id}`;
  // An empty description is stored as null, and the permissions stay because they were not sent.
  const described = await owner.put(path, { description: '' });
  expect(described.body.data).toMatchObject({ name: 'helper', description: null, permissions_count: 1 });
  expect((await owner.put(path, { permission_ids: [] })).body.data.permissions_count).toBe(0);
  expect((await owner.put(path, {})).body.message).toBe('No valid fields to update');
  // An unknown role gives 400 when it is changed, but 404 when it is read.
  expect((await owner.put('/api/roles/99999', { name: 'nobody' })).status).toBe(400);
  expect((await owner.get('/api/roles/99999')).status).toBe(404);
});

test('the roles that all companies share are changed by the owner of the server alone', async () => {
  const cashier = `/api/roles/${await roleId('cashier')}`;
  expect((await owner.put(cashier, { description: 'Mine' })).status).toBe(403);
  expect((await owner.delete(cashier)).status).toBe(403);
  expect((await serverOwner.put(cashier, { description: 'Ours' })).status).toBe(200);

  const admin = `/api/roles/${await roleId('admin')}`;
  // Deleting admin is refused to an ordinary owner, and below not even the owner of the server may
  // rename it.
  expect((await owner.delete(admin)).status).toBe(403);
  expect(await serverOwner.put(admin, { name: 'boss' })).toMatchObject({
    status: 400,
    body: { message: 'The role "admin" cannot be renamed' },
  });
});

test('a role stays with the company that made it, whoever else gives it to people', async () => {
  const { body } = await owner.post('/api/roles', { name: 'guard', permissions: ['clients.read'] });
  const guard = `/api/roles/${body.data.role_id}`;
  const stranger = await anOwner();
  // Another company may give the role to its people, but this does not let it change the role.
  await aColleague(stranger, 'guard');
  expect(await stranger.put(guard, { permissions: [] })).toMatchObject({
    status: 403,
    body: { message: 'Only the company that made this role can change it' },
  });
  expect((await stranger.delete(guard)).status).toBe(403);
  expect((await owner.put(guard, { description: 'At the door' })).status).toBe(200);
  expect((await serverOwner.put(guard, { description: 'At the gate' })).status).toBe(200);
  // To the owner of the server they are all strangers, so none of them may lose it.
  expect((await serverOwner.delete(guard)).status).toBe(400);
  // The company that made the role can delete it although a colleague of the stranger still has
  // it; only holders in its own company would prevent that.
  expect((await owner.delete(guard)).status).toBe(200);
});

test('without full access nobody changes a role of their own, or gives more than they have', async () => {
  const permissions = ['roles.read', 'roles.create', 'roles.update', 'clients.read'];
  const made = await owner.post('/api/roles', { name: 'foreman', permissions });
  const foreman = await aColleague(owner, 'foreman');
  // Refused even though the change would only take permissions away.
  const own = await foreman.put(`/api/roles/${made.body.data.role_id}`, { permissions: ['clients.read'] });
  expect([own.status, own.body.message]).toEqual([403, 'You cannot change a role that you have yourself']);

  const lacking = [403, 'You can only give permissions that you have yourself'];
  const created = await foreman.post('/api/roles', { name: 'mover', permissions: ['users.update'] });
  expect([created.status, created.body.message]).toEqual(lacking);
  // The refused request must not leave a role behind, or the next one could not use the same name.
  expect(await roleId('mover')).toBeUndefined();

  // What a stronger colleague has put into a role may stay there.
  const { body } = await owner.post('/api/roles', { name: 'mover', permissions: ['users.read'] });
  const mover = `/api/roles/${body.data.role_id}`;
  // The foreman does not have users.read, but it was in the role already. Only what is added is
  // compared with his own permissions, and clients.read is among them.
  expect((await foreman.put(mover, { permissions: ['users.read', 'clients.read'] })).status).toBe(200);
  // Here users.delete is new to the role and he lacks it, so the whole change is refused.
  const more = await foreman.put(mover, { permissions: ['users.read', 'users.delete'] });
  expect([more.status, more.body.message]).toEqual(lacking);
});

// The capital letter and the trailing space in the second name check that it is brought to its
// plain form before it is compared.
test.for(['maestro', 'Superadmin '])('nobody but the owner of the server makes a role "%s"', async name => {
  // A name that merely contains the reserved word is allowed. The role then serves to try the same
  // name by renaming.
  const { body } = await owner.post('/api/roles', { name: `nearly ${name}` });
  expect((await owner.post('/api/roles', { name })).status).toBe(403);
  expect((await owner.put(`/api/roles/${body.data.role_id}`, { name })).status).toBe(403);
  const made = await serverOwner.post('/api/roles', { name, permission_ids: ['clients.read'] });
  // The name alone gives full access: one permission was sent, yet the role counts all 116 of the
  // catalog.
  expect(made.body.data).toMatchObject({ is_full_access: true, permissions_count: 116 });
});

test('somebody who may manage roles cannot become an administrator', async () => {
  await owner.post('/api/roles', {
    name: 'keeper',
    permissions: ['roles.update', 'roles.create', 'roles.read'],
  });
  const keeper = await aColleague(owner, 'keeper');
  const path = `/api/roles/${await roleId('admin')}/users/${keeper.user.user_id}`;
  // The keeper may update roles, but giving himself one that allows more than his own is refused.
  expect((await keeper.post(path)).status).toBe(403);
  expect((await owner.post(path)).status).toBe(200);
  // Giving a role twice, or taking it away twice, is answered with a message of its own.
  expect((await owner.post(path)).body.message).toBe('User already has this role');
  expect((await owner.delete(path)).status).toBe(200);
  expect((await owner.delete(path)).body.message).toBe('User does not have this role');
});

// The two ways of giving a role are functions because this table is built before beforeAll has set
// owner; they read it only when called.
test.each<[way: string, give: (role: { role_id: number; name: string }, userId: number) => Promise<Reply>]>([
  ['by itself', ({ role_id }, userId) => owner.post(`/api/roles/${role_id}/users/${userId}`)],
  ['with the user', ({ name }, userId) => owner.put(`/api/users/${userId}`, { role: name })],
])('nobody loses a role that is deleted at the moment when it is given %s', async (way, give) => {
  const { user } = await aColleague(owner, 'cashier');
  // Which request gets through first can differ from round to round, so the race is run ten times,
  // each with a new role.
  for (let round = 1; round <= 10; round += 1) {
    const { body } = await owner.post('/api/roles', { name: `short-lived ${way} ${round}` });
    const replies = await Promise.all([
      give(body.data, user.user_id),
      owner.delete(`/api/roles/${body.data.role_id}`),
    ]);
    // Exactly one of the two may succeed. If the role is given first, deleting it is refused
    // because somebody has it; if it is deleted first, there is nothing left to give. Two
    // successes would mean that the user lost the role. Sorting makes the winner irrelevant.
    expect(replies.map(({ status }) => status).sort()).toEqual([200, 400]);
  }
});

/**
 * Turns an object such as { clients: ['read'] } into ['clients.read'], sorted so that two sets of
 * rights can be compared whatever their order.
 */
const rightsOf = ({ permissions }: { permissions: Record<string, string[]> }) =>
  Object.entries(permissions)
    .flatMap(([resource, actions]) => actions.map(action => `${resource}.${action}`))
    .sort();

test('whoever is selling goes on when her role gets another name', async () => {
  const shop = await anOpenShop();
  // This owner belongs to the new shop and hides the one of the file within this test.
  const { owner, location_id, terminal_id, cash, products } = shop;
  const permissions = ['posOrders.create', 'profile.read'];
  const { body } = await owner.post('/api/roles', { name: 'vendor', permissions });
  const own = `/api/roles/${body.data.role_id}`;
  const shared = `/api/roles/${await roleId('cashier')}`;
  // What it allows lies in its name alone.
  await serverOwner.put(shared, { permissions: [] });
  // The shared role can only be renamed by the owner of the server, the other one by the company
  // that made it.
  const rename = async (names: [string, string]) => {
    expect((await owner.put(own, { name: names[0] })).status).toBe(200);
    expect((await serverOwner.put(shared, { name: names[1] })).status).toBe(200);
  };
  // Both people are signed up before the renaming, so user holds the rights they had under the old
  // names.
  const people = [
    await aColleague(owner, 'vendor', { location_id }),
    await aColleague(owner, 'cashier', { location_id }),
  ];
  const sale = {
    ...{ location_id, terminal_id, payment_method_id: cash, total_amount: 1000 },
    saleItems: [{ product_id: products[0], quantity: 1, unit_price: 1000 }],
  };
  await rename(['vendedora', 'cajera']);
  // Runs even if an expectation below fails. Later tests look for the cashier by name and would
  // not find it as cajera.
  onTestFinished(() => rename(['vendor', 'cashier']));
  for (const { user, get, post } of people) {
    // First with the token from before the renaming, then with a refreshed one: neither may lose
    // the right to sell.
    expect((await post('/api/pos-cash/sales', sale)).status).toBe(201);
    const { token } = (await post('/api/auth/refresh')).body.data;
    expect((await send('POST', '/api/pos-cash/sales', { token, body: sale })).status).toBe(201);
    const profile = (await get('/api/auth/profile')).body.data;
    // The rights after the renaming must equal those from the start, also for the cashier, whose
    // role was emptied above.
    expect(rightsOf(profile)).toEqual(rightsOf(user));
  }
});

test('a role shows the people of the own company, and those of others cannot be reached', async () => {
  const stranger = await aColleague(serverOwner, 'manager');
  const colleague = await aColleague(owner, 'manager');
  const manager = await roleId('manager');
  const { body } = await owner.get(`/api/roles/${manager}/users`);
  // Both people have the same shared role, but the list holds one entry only, since the stranger
  // works for another company.
  expect(body.data).toMatchObject([{ username: colleague.user.username, UserRole: { role_id: manager } }]);
  expect(body.data[0]).not.toHaveProperty('password_hash');

  const { user_id } = stranger.user;
  // A user of another company is answered like one that does not exist.
  expect((await owner.get(`/api/roles/users/${user_id}/roles`)).status).toBe(404);
  expect((await owner.post(`/api/roles/${manager}/users/${user_id}`)).body.message).toBe('User not found');
});

test('a role that somebody has cannot be deleted, another one can', async () => {
  const { body } = await owner.post('/api/roles', { name: 'packer' });
  const path = `/api/roles/${body.data.role_id}`;
  const packer = await aColleague(owner, 'packer');
  expect((await owner.delete(path)).body.message).toBe('Cannot delete role that is assigned to users');
  // A deleted user no longer counts as having the role, so the same request succeeds afterwards.
  await owner.delete(`/api/users/${packer.user.user_id}`);
  expect((await owner.delete(path)).status).toBe(200);
});

test('the list tells which roles one may change', async () => {
  // The answer depends on who asks: the cashier is shared, so only the owner of the server gets
  // true.
  const mayChange = async ({ get }: Person) =>
    (await get('/api/roles?search=cashier')).body.data[0].may_change;
  expect([await mayChange(serverOwner), await mayChange(owner)]).toEqual([true, false]);
});

test('who may sell reads what a sale needs, and changes nothing of it', async () => {
  await owner.post('/api/roles', { name: 'seller', permissions: ['posOrders.create'] });
  const seller = await aColleague(owner, 'seller');
  const paths = ['products', 'clients', 'pos-terminals', 'payment-methods', 'suppliers', 'users'];
  const replies = await Promise.all(paths.map(path => seller.get(`/api/${path}`)));
  // A single permission to sell opens the first four lists for reading. Suppliers and users are
  // not needed for a sale and stay closed.
  expect(replies.map(({ status }) => status)).toEqual([200, 200, 200, 200, 403, 403]);
  expect((await seller.post('/api/clients', { name: 'Doña Rosa' })).status).toBe(403);
});

test('a list of many roles is bounded and can be searched', async () => {
  const { body } = await owner.get('/api/roles?limit=500&search=cash&sortBy=name&sortOrder=asc');
  // The limit of 500 is cut to 100.
  expect(body.pagination).toMatchObject({ itemsPerPage: 100, totalItems: 1 });
  // An earlier test emptied this role and renamed it back and forth, and still it counts its 34
  // permissions.
  expect(body.data[0]).toMatchObject({ name: 'cashier', permissions_count: 34 });
});

test('the start brings the cashier back to the defaults, and takes back what no cashier may do', async () => {
  const cashier = await roleId('cashier');
  // Replaces the whole set with one permission that a cashier must not have and one that is merely
  // extra.
  await serverOwner.put(`/api/roles/${cashier}`, {
    permission_ids: ['stockMovement.create', 'reports.read'],
  });
  await bootstrapPermissions();
  const { body } = await owner.get(`/api/roles/${cashier}`);
  expect(namesOf(body.data)).toContain('reports.read');
  expect(namesOf(body.data)).not.toContain('stockMovement.create');
  // The 34 defaults are back, and reports.read stays as the extra one: 34 + 1 = 35.
  expect(body.data.permissions_count).toBe(35);
});

test('the role editor gets the whole catalog, and a route only lets those pass who may', async () => {
  const { body } = await owner.get('/api/permissions');
  expect(body.data.permissions).toHaveLength(116);
  // The groups are compared in order, so moving one in the catalog fails here.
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
  // Permissions are grouped under the name of their resource, and a resource without any allowed
  // action has no key at all.
  expect(cashier.user.permissions['settings.organizationSettings']).toBeUndefined();
  expect(cashier.user.permissions.posOrders).toEqual(expect.arrayContaining(['read', 'create', 'update']));
});
