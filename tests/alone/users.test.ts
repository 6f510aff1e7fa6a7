/*
 * Sends requests to the user endpoints as people of two companies and compares the replies with
 * stored rows. The two owners and three locations are created once, before the tests are
 * registered, because the tables of cases already need their ids. The tests share this data and
 * leave users behind, so they look at their own records or at a difference in counts; where a
 * whole list or the number of administrators matters, they start a fresh company. The models are
 * used directly to set up roles or states and to check rows that a reply does not show.
 */
import { expect, test, vi } from 'vitest';
import { db } from '../../server/lib/database.ts';
import { migrateRecords } from '../../server/migrations/index.ts';
import { Permission } from '../../server/model/access/permission.ts';
import { Role } from '../../server/model/access/role.ts';
import { RolePermission } from '../../server/model/access/rolePermission.ts';
import { User } from '../../server/model/access/user.ts';
import { UserRole } from '../../server/model/access/userRole.ts';
import { Location } from '../../server/model/catalog/location.ts';
import { Log } from '../../server/model/log.ts';
import { aColleague, anOwner, type Person, signIn } from '../support/server.ts';

/**
 * Two separate companies: the first is the one under test, the second supplies foreign users,
 * names and locations that must stay out of reach.
 */
const owner = await anOwner();
const stranger = await anOwner();
const shop = await aLocation(owner, 'Shop');
const store = await aLocation(owner, 'Store');
const elsewhere = await aLocation(stranger, 'Elsewhere');

/**
 * The calls above this function work because function declarations are hoisted; turned into a
 * constant arrow function, it would fail at load time.
 */
function aLocation({ user }: Person, name: string) {
  return Location.create({ company_id: user.company_id, name });
}

/**
 * Counts the forms made so far, so that two forms differ in user name and e-mail unless a test
 * overrides them on purpose.
 */
let forms = 0;
const aForm = (details: object = {}) => {
  forms += 1;
  const name = `person${forms}`;
  return { username: name, email: `${name}@shop.co`, full_name: name, password: 'secret-1', ...details };
};

test('a colleague is added with a role and a place of work, and can sign in', async () => {
  // User names are unique only within a company.
  const { username } = stranger.user;
  // Borrows the user name of the other company's owner, which must not count as taken, and sends
  // the role in capitals; the reply is expected to carry it as 'cashier'.
  const form = aForm({ username, role: 'CASHIER', location_id: shop.location_id });
  const { status, body } = await owner.post('/api/users', form);
  expect(status).toBe(201);
  expect(body).toMatchObject({
    message: 'User created successfully',
    data: {
      username: form.username,
      company_id: owner.user.company_id,
      role: 'cashier',
      roles: [{ name: 'cashier', description: expect.any(String) }],
      assigned_location_id: shop.location_id,
      assigned_location: { location_id: shop.location_id, name: 'Shop' },
    },
  });
  // Searching the serialized reply covers nested objects too, so a field with this word in its
  // name would be noticed at any depth.
  expect(JSON.stringify(body)).not.toContain('password');
  // Creating and reading must describe the user identically, so a client can use the reply to the
  // creation without loading the user again.
  const { body: read } = await owner.get(`/api/users/${body.data.user_id}`);
  expect(read.data).toEqual(body.data);
  await signIn(form.email, form.password);
});

// Each row spoils an otherwise valid form. The second row has two faults, a location of 0 and a
// bad e-mail, and expects the message about the location, which pins the order of the checks. The
// e-mail in capitals belongs to another company: unlike user names, e-mails must be unique across
// companies and regardless of case.
test.each([
  { form: { password: '' }, message: 'All fields are required: username, email, full_name, password' },
  { form: { location_id: 0, email: 'x' }, message: 'Invalid location_id' },
  { form: { location_id: 1.5 }, message: 'Invalid location_id' },
  { form: { location_id: elsewhere.location_id }, message: 'Assigned location not found' },
  { form: { email: 'a@b' }, message: 'Invalid email format' },
  { form: { password: '12345' }, message: 'Password must be at least 6 characters long' },
  { form: { email: stranger.email.toUpperCase() }, message: 'User with this email already exists' },
  { form: { username: owner.user.username }, message: 'Username already exists' },
])('a colleague with $form is refused: $message', async ({ form, message }) => {
  // Counts the users of both companies, so a refused form that still left a row behind would show
  // up in the second count.
  const before = await User.count();
  const { status, body } = await owner.post('/api/users', aForm(form));
  expect({ status, body }).toEqual({ status: 400, body: { success: false, message } });
  expect(await User.count()).toBe(before);
});

test('several simultaneous requests to add a user with the same e-mail create one user', async () => {
  const email = 'wanted@shop.co';
  // The forms differ in their user names, so the shared e-mail is the one thing the requests can
  // collide on.
  const forms = Array.from({ length: 6 }, () => aForm({ email }));
  const replies = await Promise.all(forms.map(form => owner.post('/api/users', form)));
  // Which request wins is open, therefore the statuses are sorted before comparing: one 201 and
  // five 400. A lost race has to end as an ordinary refusal, not as a server error.
  expect(replies.map(({ status }) => status).sort()).toEqual([201, 400, 400, 400, 400, 400]);
  expect(await User.count({ email })).toBe(1);
});

/**
 * The ids are ready here because the locations were awaited at the top level; a beforeAll hook
 * would run too late for the tables below.
 */
const SHOP = shop.location_id;
const STORE = store.location_id;

// The user is created with the shop as location in every row. A change without location_id keeps
// the place, while 'none' or null clears it. An empty role takes away the role and the place
// together, even when a location is sent along. Without a role no place is kept: in the last row
// the user gains a role, yet the location from the creation does not come back.
test.each([
  { had: 'cashier', change: {}, role: 'cashier', place: SHOP },
  { had: 'cashier', change: { location_id: STORE }, role: 'cashier', place: STORE },
  { had: 'cashier', change: { location_id: 'none' }, role: 'cashier', place: null },
  { had: 'cashier', change: { role: 'Manager' }, role: 'manager', place: SHOP },
  { had: 'cashier', change: { role: 'manager', location_id: STORE }, role: 'manager', place: STORE },
  { had: 'cashier', change: { role: 'manager', location_id: null }, role: 'manager', place: null },
  { had: 'cashier', change: { role: '', location_id: STORE }, role: null, place: null },
  { had: undefined, change: { location_id: STORE }, role: null, place: null },
  { had: undefined, change: { role: 'cashier' }, role: 'cashier', place: null },
])('a user with the role $had who is changed to $change works as $role at $place', async row => {
  const form = aForm({ role: row.had, location_id: SHOP });
  const { body: created } = await owner.post('/api/users', form);
  const { status, body } = await owner.put(`/api/users/${created.data.user_id}`, row.change);
  expect(status).toBe(200);
  expect(body.data).toMatchObject({ role: row.role, assigned_location_id: row.place });
  // A change of role replaces the old one, so the list has one entry or none; it would have two if
  // the new role were merely added.
  expect(body.data.roles).toHaveLength(row.role ? 1 : 0);
});

// Each row adds one unacceptable value to changes that would pass by themselves. For example, {
// role: 'pilot' } replaces the valid 'manager', while the new name and e-mail stay acceptable.
test.each([
  { change: { role: 'pilot' }, message: "Role 'pilot' not found" },
  { change: { location_id: elsewhere.location_id }, message: 'Assigned location not found' },
  { change: { email: stranger.email.toUpperCase() }, message: 'Email already exists' },
  { change: { username: owner.user.username }, message: 'Username already exists' },
])('a change with $change is refused and changes nothing', async ({ change, message }) => {
  const { user } = await aColleague(owner, 'cashier', { location_id: SHOP });
  const before = await owner.get(`/api/users/${user.user_id}`);
  // The refused value comes last in the spread, so it overrides the valid one with the same key.
  const changes = { full_name: 'Somebody Else', email: 'else@shop.co', role: 'manager', ...change };
  const { status, body } = await owner.put(`/api/users/${user.user_id}`, changes);
  expect({ status, message: body.message }).toEqual({ status: 400, message });
  // Comparing the whole record proves that the acceptable part of the change, such as the full
  // name, was not stored either: a change goes through completely or not at all.
  expect((await owner.get(`/api/users/${user.user_id}`)).body).toEqual(before.body);
});

test('an empty user name keeps the stored one, and the unchanged e-mail is accepted', async () => {
  const { user, email } = await aColleague(owner, 'cashier');
  // Sends back the e-mail the user already has. The check for duplicates must leave out the user
  // being changed, or saving an untouched form would fail.
  const change = { username: '', email, full_name: 'New Name', password: 'other-secret' };
  const { body } = await owner.put(`/api/users/${user.user_id}`, change);
  expect(body.data).toMatchObject({ username: user.username, email, full_name: 'New Name' });
  // Signs in with the password from before the change: the 'other-secret' sent above must not
  // replace it.
  await signIn(email, 'secret-1');
});

test('a user name that is sent as a number is stored as text', async () => {
  // The underscore is just a digit separator, so the request carries the number 70012. Creating
  // and changing are both checked, as each must convert the name to text.
  const { body } = await owner.post('/api/users', aForm({ username: 70_012 }));
  expect(body.data.username).toBe('70012');
  const changed = await owner.put(`/api/users/${body.data.user_id}`, { username: 70_013 });
  expect(changed.body.data.username).toBe('70013');
});

test('a user of another company does not exist', async () => {
  const path = `/api/users/${stranger.user.user_id}`;
  // The three requests run one after another while the array is built. They answer 404 instead of
  // 403, so the reply does not reveal that the id exists elsewhere.
  for (const reply of [
    await owner.get(path),
    await owner.put(path, { role: '' }),
    await owner.delete(path),
  ]) {
    expect(reply).toMatchObject({ status: 404, body: { message: 'User not found' } });
  }
  // The change above asked to remove the role, so reading it as the other owner shows that nothing
  // was written before the 404.
  expect((await stranger.get(path)).body.data.role).toBe('admin');
});

test('only users with full access can grant full access', async () => {
  const { role_id } = await Role.create({ name: 'clerk', company_id: owner.user.company_id });
  // An array in the condition matches either name. The clerk gets these two permissions and
  // nothing else, so the permission to manage users is there and a 403 below must come from a
  // stricter rule.
  const permissions = await Permission.findAll({ where: { name: ['users.create', 'users.update'] } });
  await RolePermission.createMany(permissions.map(({ permission_id }) => ({ role_id, permission_id })));
  const { user, post, put } = await aColleague(owner, 'clerk');

  expect((await post('/api/users', aForm({ role: 'admin' }))).status).toBe(403);
  // The clerk aims at their own account here, and with a capital letter; neither may open a way to
  // full access.
  expect((await put(`/api/users/${user.user_id}`, { role: 'Admin' })).status).toBe(403);
  expect((await post('/api/users', aForm({ role: 'cashier' }))).status).toBe(201);
});

test('users without full access cannot change a user who has it, or their own role', async () => {
  // The deputy may change users and roles in general, so the refusals below depend on who the
  // target is and not on a lacking permission.
  const permissions = ['users.read', 'users.update', 'users.delete', 'roles.update'];
  await owner.post('/api/roles', { name: 'deputy', permissions });
  const deputy = await aColleague(owner, 'deputy');
  // The fallback to an empty object satisfies the type checker when no role is found; role_id
  // would then be undefined and the role requests below would not give the expected message.
  const { role_id } = (await Role.findOne({ where: { name: 'cashier' } })) ?? {};
  const [boss, self] = [owner, deputy].map(({ user }) => user.user_id);
  const stronger = 'Only somebody with the same rights can change this user';
  const ownRole = 'You cannot change your own role';
  // A role can be changed through the user or through the role's own list of users. Both ways are
  // tried against both rules, so that a rule enforced in one place cannot be bypassed through the
  // other.
  const cases = [
    { reply: await deputy.put(`/api/users/${boss}`, { email: 'deputy2@shop.co' }), message: stronger },
    { reply: await deputy.delete(`/api/users/${boss}`), message: stronger },
    { reply: await deputy.post(`/api/roles/${role_id}/users/${boss}`), message: stronger },
    { reply: await deputy.put(`/api/users/${self}`, { role: 'manager' }), message: ownRole },
    { reply: await deputy.post(`/api/roles/${role_id}/users/${self}`), message: ownRole },
  ];
  for (const { reply, message } of cases) {
    expect([reply.status, reply.body.message]).toEqual([403, message]);
  }
  // Repeats the role and location the deputy already has. A form that sends the whole record must
  // pass, since the rule concerns a different role and not the mere presence of the field.
  const unchanged = { full_name: 'The Deputy', role: 'deputy', location_id: null };
  expect((await deputy.put(`/api/users/${self}`, unchanged)).status).toBe(200);
});

test('a user who may manage users can assign ordinary roles, but no permissions that the user lacks', async () => {
  // The recruiter lacks the permissions of both roles created next, yet may hand out 'seller' and
  // not 'chief'. The difference lies in what the roles contain: posOrders.create and reports.read
  // are accepted, roles.update is not.
  await owner.post('/api/roles', { name: 'recruiter', permissions: ['users.create', 'users.update'] });
  await owner.post('/api/roles', { name: 'seller', permissions: ['posOrders.create', 'reports.read'] });
  await owner.post('/api/roles', { name: 'chief', permissions: ['roles.update'] });
  const recruiter = await aColleague(owner, 'recruiter');
  const chief = await aColleague(owner, 'chief');

  const hired = await recruiter.post('/api/users', aForm({ role: 'seller' }));
  expect(hired.status).toBe(201);
  const seller = `/api/users/${hired.body.data.user_id}`;
  // The recruiter can still edit the person just hired, although the seller has permissions that
  // the recruiter lacks.
  expect((await recruiter.put(seller, { email: 'seller@shop.co' })).status).toBe(200);

  const lacking = 'You can only give permissions that you have yourself';
  const stronger = 'Only somebody with the same rights can change this user';
  const takeOver = { email: 'mine@shop.co' };
  // The first two cases give the stronger role to a new and to an existing user, and are refused
  // because of the role. The third touches nothing but an e-mail and is refused because of the
  // person who holds the role.
  const cases = [
    { reply: await recruiter.post('/api/users', aForm({ role: 'chief' })), message: lacking },
    { reply: await recruiter.put(seller, { role: 'chief' }), message: lacking },
    { reply: await recruiter.put(`/api/users/${chief.user.user_id}`, takeOver), message: stronger },
  ];
  for (const { reply, message } of cases) {
    expect([reply.status, reply.body.message]).toEqual([403, message]);
  }
});

test('an administrator of a shop cannot change a user who runs the server', async () => {
  const { user } = await aColleague(stranger, 'cashier');
  // This role is created without a company and attached directly through the model, next to the
  // cashier role the user already has. One stronger role among several must be enough to protect
  // the account.
  const { role_id } = await Role.create({ name: 'superadmin' });
  await UserRole.create({ user_id: user.user_id, role_id });
  const path = `/api/users/${user.user_id}`;
  // The administrator belongs to the same company as the user, so the user is found and the answer
  // is 403, not the 404 given for strangers.
  expect((await stranger.put(path, { email: 'mine@shop.co' })).status).toBe(403);
});

test('a company keeps its last administrator, also when two remove each other at once', async () => {
  const last = { status: 400, body: { message: 'A company needs at least one administrator' } };
  const first = await anOwner();
  // The id is needed for the fourth way of losing the role, which goes through the role and not
  // through the user.
  const { role_id } = (await Role.findOne({ where: { name: 'admin' } })) ?? {};
  const path = `/api/users/${first.user.user_id}`;
  // With a cashier in the company, a check that merely counted the remaining users would let the
  // administrator go; the count has to look at the role.
  await aColleague(first, 'cashier');
  expect(await first.delete(path)).toMatchObject(last);
  expect(await first.put(path, { role: 'cashier' })).toMatchObject(last);
  expect(await first.put(path, { role: '' })).toMatchObject(last);
  expect(await first.delete(`/api/roles/${role_id}/users/${first.user.user_id}`)).toMatchObject(last);

  // Repeats the race with a new company each time, because a single round may happen to run in an
  // order that hides a conflict.
  for (let round = 1; round <= 3; round += 1) {
    const chief = await anOwner();
    const second = await aColleague(chief, 'admin');
    // Each request is acceptable alone, since two administrators exist when they start. If both
    // checked that count before either wrote, both would succeed and the company would end up with
    // none.
    const replies = await Promise.all([
      chief.delete(`/api/users/${second.user.user_id}`),
      second.put(`/api/users/${chief.user.user_id}`, { role: 'cashier' }),
    ]);
    // The status of the loser is left open: depending on the order, that person may have lost the
    // account, the role or just the race.
    expect(replies.filter(({ status }) => status === 200)).toHaveLength(1);
    // Filters on the name of the joined role. One administrator must remain, whichever request
    // won.
    expect(await User.count({ company_id: chief.user.company_id, 'roles.name': 'admin' })).toBe(1);
  }
});

test('deleting a user removes the assigned role and keeps the logged activities', async () => {
  const { user, get } = await aColleague(owner, 'admin');
  // Opening the list writes one 'view' entry for this person, which is the entry counted after the
  // deletion.
  await get('/api/users');
  expect((await owner.delete(`/api/users/${user.user_id}`)).body).toEqual({
    success: true,
    message: 'User deleted successfully',
  });
  // Looks at the tables directly, because the user can no longer be read through the API. The link
  // to the role goes, while the log entry keeps the id of the deleted user.
  expect(await UserRole.count({ user_id: user.user_id })).toBe(0);
  expect(await Log.count({ user_id: user.user_id, action: 'view', entity_type: 'user' })).toBe(1);
});

// Covers two ways for a location to vanish: through the endpoint, and as a row removed without it,
// followed by the migration of records.
test.each(['now', 'by an earlier version'])(
  'a user whose location was deleted %s can be saved',
  async when => {
    const { location_id } = await Location.create({ company_id: owner.user.company_id, name: 'Bodega' });
    const { user } = await aColleague(owner, 'cashier', { location_id });
    const path = `/api/users/${user.user_id}`;
    if (when === 'now') await owner.delete(`/api/locations/${location_id}`);
    else {
      // Deleting through the model skips whatever the endpoint does for the users of the location,
      // so the stored user may still point to it until the migration has run.
      await Location.destroy({ location_id });
      await migrateRecords(new Set(['users.deleted_at']));
    }
    const { full_name, role, assigned_location_id } = (await owner.get(path)).body.data;
    expect([role, assigned_location_id]).toEqual(['cashier', null]);
    // Sends back what was read, as an edit form would. A leftover id would be refused with
    // 'Assigned location not found', and the user could not be saved even for a new name.
    const form = { full_name, role, location_id: assigned_location_id };
    expect((await owner.put(path, form)).status).toBe(200);
  },
);

test('the activity log shows what was changed in a user, and never a password', async () => {
  // The location is sent as text and must be logged as a number. The unknown field 'note' must not
  // reach the log at all.
  const form = aForm({ role: 'cashier', location_id: `${SHOP}`, note: 'unread' });
  const { body } = await owner.post('/api/users', form);
  const { user_id } = body.data;
  await owner.put(`/api/users/${user_id}`, { full_name: 'New Name', password: 'secret-2' });
  await owner.delete(`/api/users/${user_id}`);
  // Restricts the rows to what the owner did to this user, oldest first, so they line up with the
  // three requests above.
  const rows = await Log.findAll({
    where: { entity_type: 'user', entity_id: user_id, user_id: owner.user.user_id },
    order: { log_id: 'asc' },
  });
  const { username, email, full_name } = form;
  // The descriptions are JSON text and are parsed first, so the order of keys does not matter. The
  // comparison is exact, hence a logged password would fail it. The change sent no location and is
  // logged with null there, although the table of changes further up shows that such a request
  // keeps the place.
  expect(rows.map(({ action, description }) => [action, JSON.parse(String(description))])).toEqual([
    ['create', { username, email, full_name, role: 'cashier', location_id: SHOP }],
    ['update', { full_name: 'New Name', location_id: null }],
    ['delete', { username, email }],
  ]);
});

test('a page lists the users of one company, with the same number of statements for any number of users', async () => {
  const chief = await anOwner();
  // The queue would repeat, and so count twice, the statements of a list that takes too long.
  vi.spyOn(db, 'queueReads').mockImplementation(work => work());
  // This spy merely counts; the real method still runs and returns the rows.
  const statements = vi.spyOn(db, 'selectArrays');
  const listed = async (query: string) => {
    // Forgets the calls made while users were being created, so the price covers this one request,
    // including what it takes to check the person asking.
    statements.mockClear();
    const { body } = await chief.get(`/api/users?${query}`);
    const names = body.data.map((user: { username: string }) => user.username);
    return { names, pagination: body.pagination, price: statements.mock.calls.length };
  };
  // The price with one user is the yardstick. A list that loaded roles or locations user by user
  // would cost more with five.
  const alone = await listed('');
  const team: string[] = [];
  for (const role of ['cashier', 'cashier', 'manager', 'admin']) {
    team.push((await aColleague(chief, role)).user.username);
  }
  const usernames = [chief.user.username, ...team];

  expect(await listed('limit=200')).toEqual({
    names: usernames.toReversed(),
    pagination: { page: 1, limit: 200, total: 5, totalPages: 1 },
    price: alone.price,
  });
  // With five users and two per page, page 2 holds positions 2 and 3 counted from zero, and 5 / 2
  // rounds up to three pages.
  expect(await listed('page=2&limit=2&sort=user_id&order=ASC')).toMatchObject({
    names: usernames.slice(2, 4),
    pagination: { page: 2, limit: 2, total: 5, totalPages: 3 },
  });
  // Gives the later tests the real queue again.
  vi.restoreAllMocks();
});

// The rows look at different fields: the full name regardless of case, the e-mail, and the name of
// the role. Matches are expected newest first, so 'eva', who is added second, leads.
test.each([
  { search: 'QUINT', found: ['eva', 'adan'] },
  { search: 'adan@', found: ['adan'] },
  { search: 'cashi', found: ['eva'] },
  { search: 'nobody', found: [] },
])('a search for "$search" finds $found.length of all the colleagues', async ({ search, found }) => {
  const chief = await anOwner();
  // A new company is made for every row, and the id of its owner keeps names and e-mails distinct
  // between the rows.
  const add = (name: string, role: string) =>
    aColleague(chief, role, {
      username: `${name}${chief.user.user_id}`,
      email: `${name}@${chief.user.user_id}.co`,
      full_name: `${name} Quintero`,
    });
  await add('adan', 'manager');
  await add('eva', 'cashier');
  // With a limit of 1 the total must still count the matches and not the rows on the page: 'QUINT'
  // gives 2.
  const { body } = await chief.get(`/api/users?search=${search}&limit=1`);
  expect(body.pagination.total).toBe(found.length);
  const matches = await chief.get(`/api/users?search=${search}`);
  const names = matches.body.data.map(({ full_name }: { full_name: string }) => full_name);
  expect(names).toEqual(found.map(name => `${name} Quintero`));
});

test('a user without a company cannot manage users', async () => {
  const { user, email, password } = await aColleague(owner, 'admin');
  // The company is taken away before the second sign-in, so the new session belongs to an
  // administrator without one. An empty list would hide the problem, therefore 403 is expected.
  await User.update({ company_id: null }, { user_id: user.user_id });
  const { get } = await signIn(email, password);
  expect(await get('/api/users')).toMatchObject({
    status: 403,
    body: { message: 'Company context is required to manage users' },
  });
});
