/*
 * Tests registration, sign-in, tokens, profiles and passwords over HTTP with a real database. Most
 * tests create their own owner, who registers a company, and then send requests with the token of
 * that owner or of a colleague. Where the interface offers no way to reach a state, a test changes
 * the rows directly or signs a token itself. Together they fix how a token relates to the stored
 * user: its roles and its password are compared with the database on later requests.
 */
import { setTimeout as pause } from 'node:timers/promises';
import jwt from 'jsonwebtoken';
import { expect, test } from 'vitest';
import { db } from '../../server/lib/database.ts';
import { Company } from '../../server/model/access/company.ts';
import { Role } from '../../server/model/access/role.ts';
import { User } from '../../server/model/access/user.ts';
import { UserRole } from '../../server/model/access/userRole.ts';
import { aColleague, anOwner, send, signIn } from '../support/server.ts';

/**
 * Sends the body without a token. Its type is unknown because several tests send values of wrong
 * types on purpose.
 */
const register = (body: unknown) => send('POST', '/api/auth/register', { body });
const login = (body: unknown) => send('POST', '/api/auth/login', { body });

/**
 * The capital in the e-mail matters: the user keeps it as entered, while the company gets it in
 * small letters.
 */
const ana = { username: 'ana', email: 'Ana@shop.co', full_name: 'Ana Ruiz', password: 'secret' };

test('a registration creates a company and its administrator, who then signs in separately', async () => {
  // The role in the form must be ignored, or people could choose their own rights. The empty name
  // of the company is replaced by the full name of the user.
  const { status, body } = await register({ ...ana, role: 'cashier', company: { name: '' } });
  expect(status).toBe(201);
  // Takes out the values that differ from run to run. The rest is compared as a whole, so an added
  // field such as a token or a password hash would make the test fail.
  const { user_id, company_id, created_at, updated_at, permissions, ...user } = body.data;
  expect(user).toEqual({
    username: 'ana',
    email: 'Ana@shop.co',
    full_name: 'Ana Ruiz',
    company: expect.objectContaining({ company_id, name: 'Ana Ruiz', email: 'ana@shop.co', currency: 'COP' }),
    roles: [expect.objectContaining({ name: 'admin' })],
  });
  expect(user.company).not.toHaveProperty('dian_api_key');
  expect(permissions.users).toContain('delete');

  // Signing in returns the same user as the registration, including permissions and times.
  const session = await signIn(ana.email, ana.password);
  expect(session.user).toEqual(body.data);
});

test.each([
  { change: { full_name: '' }, message: 'All fields are required: username, email, full_name, password' },
  {
    change: { password: 12345678 },
    message: 'All fields are required: username, email, full_name, password',
  },
  { change: { email: ['a@b.co'] }, message: 'All fields are required: username, email, full_name, password' },
  { change: { email: 'new@shop' }, message: 'Invalid email format' },
  { change: { password: 'short' }, message: 'Password must be at least 6 characters long' },
  { change: { email: 'taken@shop.co', username: 'taken' }, message: 'User with this email already exists' },
  { change: { email: 'Taken@Shop.co' }, message: 'User with this email already exists' },
])('a registration with $change is refused', async ({ change, message }) => {
  await register({ ...ana, username: 'taken', email: 'taken@shop.co' });
  // Counted after the first registration, so that the check at the end shows whether the refused
  // one left a company behind.
  const companies = await Company.count();
  const { status, body } = await register({ ...ana, username: 'new', email: 'new@shop.co', ...change });
  expect({ status, body }).toEqual({ status: 400, body: { success: false, message } });
  expect(await Company.count()).toBe(companies);
});

// Only the e-mail must be unique. Eight users with the same username are all stored, each with a
// company of its own.
test.each([
  { shared: 'email', stored: 1 },
  { shared: 'username', stored: 8 },
])('of eight registrations at once with one $shared, $stored are stored', async ({ shared, stored }) => {
  const companies = await Company.count();
  // Locks the admin role, so that all registrations reach the same point before one is stored.
  const obstacle = db.transaction(async () => {
    // The transaction is not awaited yet, so it holds the lock while the registrations arrive. The
    // pause must be long enough for all eight to get that far.
    await Role.update({ description: 'Busy' }, { name: 'admin' });
    await pause(500);
  });
  const replies = await Promise.all(
    Array.from({ length: 8 }, (_, number) => {
      const own = { username: `${shared}${number}`, email: `${shared}${number}@shop.co` };
      // The shared field comes last and replaces the individual value. With a shared e-mail, the
      // usernames still differ, and the other way round.
      return register({ ...ana, ...own, [shared]: 'same@shop.co' });
    }),
  );
  // Waits for the transaction, so that an error in it fails this test and does not appear during
  // the next one.
  await obstacle;
  const refused = replies.filter(({ status }) => status !== 201);
  const message = 'User with this email already exists';
  // With a shared e-mail, 7 replies must have the usual message rather than an error of the
  // database. With a shared username the list is empty.
  expect(refused.map(({ body }) => body.message)).toEqual(Array(8 - stored).fill(message));
  expect(await Company.count()).toBe(companies + stored);
});

test('a registration creates the administrator role if it is missing', async () => {
  // Deletes the role before the registration, which must then create it again with working
  // permissions, as the request for the profile shows.
  await Role.destroy({ name: 'admin' });
  const owner = await anOwner();
  expect(owner.user.roles).toEqual([expect.objectContaining({ name: 'admin' })]);
  expect((await owner.get('/api/auth/profile')).status).toBe(200);
});

test('a sign-in can choose the company, and needs the e-mail and password as texts', async () => {
  const { email, password, user } = await anOwner();
  const other = await anOwner();
  const wrong = { status: 401, message: 'Invalid email or password' };
  const missing = { status: 401, message: 'Email and password are required' };
  const right = { status: 200, message: 'Login successful' };
  // A company_id that is no usable number, such as 'abc' or 0, is ignored, while that of another
  // company leads to the same reply as a wrong password. The object with a length of 8 would pass
  // a check that looks at the length alone.
  const cases = [
    { sent: { email, password, company_id: String(user.company_id) }, expected: right },
    { sent: { email, password, company_id: 'abc' }, expected: right },
    { sent: { email, password, company_id: 0 }, expected: right },
    { sent: { email: email.toUpperCase(), password }, expected: right },
    { sent: { email, password, company_id: other.user.company_id }, expected: wrong },
    { sent: { email, password: 'another' }, expected: wrong },
    { sent: { email: 'nobody@shop.co', password }, expected: wrong },
    { sent: { email: user.username, password }, expected: wrong },
    { sent: { email: [email], password }, expected: missing },
    { sent: { email, password: { length: 8 } }, expected: missing },
  ];
  for (const { sent, expected } of cases) {
    const { status, body } = await login(sent);
    // The second argument names the data that was sent, as a failure in the loop would not show
    // which case it was.
    expect({ status, message: body.message }, JSON.stringify(sent)).toEqual(expected);
  }
});

/**
 * The part of a bcrypt hash after its version. Three cases put different versions before it, and
 * all must accept the same password.
 */
const SALTED = '04$tYzlNs7JsbTD2cAmvg4PUOcNjqliT07fZKasNYSF8tImVG94AAToS';

test.each([
  `$2a$${SALTED}`,
  `$2b$${SALTED}`,
  `$2y$${SALTED}`,
  // A salt that begins like the prefix of another hash version.
  '$2b$04$2yzlNs7JsbTD2cAmvg4PUObNw48j32uf6wopE.om8DYcPsE.wdw1e',
])('a user can sign in with a password stored as %s', async hash => {
  const { email, user } = await anOwner();
  await db.run('UPDATE users SET password_hash = ? WHERE user_id = ?', [hash, user.user_id]);
  // The password contains a letter outside ASCII, so it also depends on the encoding. The same
  // word with a plain n must be refused.
  expect((await login({ email, password: 'contraseña' })).status).toBe(200);
  expect((await login({ email, password: 'contrasena' })).status).toBe(401);
});

test('users of an inactive company cannot sign in or refresh, and only the right password reveals why', async () => {
  const { email, password, user, post } = await anOwner();
  await Company.update({ is_active: false }, { company_id: user.company_id });
  // With a wrong password the reply is the usual one, so outsiders do not learn that the company
  // is inactive.
  expect((await login({ email, password: 'another' })).body.message).toBe('Invalid email or password');
  // The refresh uses a token from before the company was deactivated, so the state of the company
  // is read again and not taken from the token.
  for (const { status, body } of [await login({ email, password }), await post('/api/auth/refresh')]) {
    expect({ status, message: body.message }).toEqual({ status: 403, message: 'Company is inactive' });
  }
});

/**
 * Must equal the secret with which the server checks tokens. Otherwise the tokens signed here
 * would be refused for their signature, and the tests would no longer reach the case they are
 * meant for.
 */
const secret = 'a secret for tests';
/**
 * Header and signature of a valid token. Combined with another payload in the table below, the
 * signature no longer matches.
 */
const [header, , signature] = jwt.sign({}, secret).split('.');

// The header needs a scheme and a token with exactly one space between them. An exp of 1 is one
// second after the start of 1970. If such a token also has a wrong signature, the reply is
// 'Invalid token', so the signature is checked before the expiry.
test.each([
  { authorization: '', message: 'Access token is required' },
  { authorization: 'Bearer', message: 'Access token is required' },
  { authorization: `Bearer  ${jwt.sign({ user_id: 1 }, secret)}`, message: 'Access token is required' },
  { authorization: jwt.sign({ user_id: 1 }, secret), message: 'Access token is required' },
  { authorization: `Bearer ${jwt.sign({ exp: 1 }, secret)}`, message: 'Token has expired' },
  { authorization: `Bearer ${jwt.sign({ exp: 1 }, 'another')}`, message: 'Invalid token' },
  { authorization: `Bearer ${jwt.sign({}, '', { algorithm: 'none' })}`, message: 'Invalid token' },
  { authorization: `Bearer ${header}.YWJj.${signature}`, message: 'Invalid token' },
  { authorization: `Bearer ${jwt.sign({ user_id: 999_999 }, secret)}`, message: 'Invalid token' },
])('the authorization "$authorization" is refused: $message', async ({ authorization, message }) => {
  const { status, body } = await send('POST', '/api/auth/refresh', { headers: { authorization } });
  expect({ status, body }).toEqual({ status: 401, body: { success: false, message } });
});

test('a token lasts a day, and a refresh signs the company and those roles that the user still has', async () => {
  const { user, token, email } = await anOwner();
  const claims = jwt.decode(token) as jwt.JwtPayload;
  expect(Number(claims.exp) - Number(claims.iat)).toBe(24 * 3600);
  const { user_id, username, company_id } = user;
  expect(claims).toMatchObject({ user_id, username, email, company_id, roles: ['admin'] });

  const other = await anOwner();
  const cashier = await Role.findOne({ where: { name: 'cashier' } });
  await User.update({ company_id: other.user.company_id }, { user_id });
  // The token still names admin, but the user is now only a cashier. No role is in both, so the
  // renewed token has none: a refresh can take roles away but does not add new ones.
  await UserRole.update({ role_id: cashier?.role_id ?? 0 }, { user_id });
  // The scheme before the token is not checked.
  const headers = { authorization: `Token ${token}` };
  const { body } = await send('POST', '/api/auth/refresh', { headers });
  expect(body).toMatchObject({ message: 'Token refreshed successfully', data: { expires_in: '24h' } });
  // The company comes from the database, so the move to the other company takes effect with the
  // refresh.
  const renewed = { user_id, username, email, company_id: other.user.company_id, roles: [] };
  expect(jwt.decode(body.data.token)).toMatchObject(renewed);
});

test('a removed role loses its permissions at once, and an added one applies from the next sign-in', async () => {
  const owner = await anOwner();
  // This session stays the one of an administrator, as its token was signed before the role
  // changes below.
  const { user, email, password, get, put } = await aColleague(owner, 'admin');
  const path = `/api/users/${user.user_id}`;
  expect((await owner.put(path, { role: 'cashier' })).status).toBe(200);
  expect((await put(path, { role: 'admin' })).status).toBe(403);
  // A cashier may read products, as the new session shows below. The old token is still refused,
  // since its role admin is gone and the new role is not in it.
  expect((await get('/api/products')).status).toBe(403);
  expect((await get('/api/auth/profile')).status).toBe(401);

  const cashier = await signIn(email, password);
  expect((await cashier.get('/api/products')).status).toBe(200);
  const [{ role_id }] = (await owner.get('/api/roles?name=admin')).body.data;
  // Adds the role admin beside cashier. The open session keeps only the rights of a cashier until
  // the user signs in again.
  await owner.post(`/api/roles/${role_id}/users/${user.user_id}`);
  expect((await cashier.get('/api/users')).status).toBe(403);
  // The profile shows the same permissions that the server checks.
  expect((await cashier.get('/api/auth/profile')).body.data).toMatchObject({
    roles: [{ name: 'cashier' }],
    permissions: cashier.user.permissions,
  });
  expect((await (await signIn(email, password)).get('/api/users')).status).toBe(200);
});

test('users without permission for profiles can read their own, which shows what the sign-in shows', async () => {
  const owner = await anOwner();
  const made = await owner.post('/api/roles', { name: 'packer', permissions: ['products.read'] });
  const { user, get, put } = await aColleague(owner, 'packer');
  const permissions = ['products.read', 'clients.read'];
  // Changes the permissions of the role after the user signed in. They apply without a new
  // sign-in, unlike an added role, as the token names the role and not its permissions.
  await owner.put(`/api/roles/${made.body.data.role_id}`, { permissions });
  const changed = { ...user, permissions: { products: ['read'], clients: ['read'] } };
  expect((await get('/api/auth/profile')).body.data).toEqual(changed);
  // Only reading the own profile is free. Changing it, or reading the same user by its id, still
  // needs a permission.
  expect((await put('/api/auth/profile', { full_name: 'Other' })).status).toBe(403);
  expect((await get(`/api/users/${user.user_id}`)).status).toBe(403);
});

test('a token of an earlier version knows its roles by their names', async () => {
  const owner = await anOwner();
  // Removes role_ids and keeps all other claims, among them those that bind the token to the
  // password and its expiry.
  const { role_ids, ...claims } = jwt.decode(owner.token) as jwt.JwtPayload;
  expect(role_ids).toHaveLength(1);
  const token = jwt.sign(claims, secret);
  expect((await send('GET', '/api/users', { token })).status).toBe(200);
  const { role_id = 0 } = (await Role.findOne({ where: { name: 'cashier' } })) ?? {};
  // Replaces the role in the database. The name admin in the token no longer belongs to a role of
  // the user, so even products, which cashiers may read, are refused.
  await UserRole.update({ role_id }, { user_id: owner.user.user_id });
  expect((await send('GET', '/api/products', { token })).status).toBe(403);
});

test('users can change only their name and e-mail, and the e-mail must be unused', async () => {
  const { email, user, get, put } = await anOwner();
  const other = await anOwner();
  // Sends the unchanged e-mail along, which must not count as taken by the user itself. Username
  // and company are ignored without an error as long as another field is valid.
  const change = { full_name: 'New Name', email, username: 'other', company_id: other.user.company_id };
  const { status, body } = await put('/api/auth/profile', change);
  expect({ status, message: body.message }).toEqual({ status: 200, message: 'Profile updated successfully' });
  const { updated_at } = body.data;
  // The reply to the change has null as company, while the profile that is read afterwards
  // contains it again.
  expect(body.data).toEqual({ ...user, full_name: 'New Name', company: null, updated_at });
  expect((await get('/api/auth/profile')).body.data).toEqual({ ...user, full_name: 'New Name', updated_at });

  // Neither field can be used: the username is not changeable, and null is no e-mail. With nothing
  // left to change, the request is refused.
  const nothing = await put('/api/auth/profile', { username: 'other', email: null });
  expect(nothing).toMatchObject({ status: 400, body: { message: 'No valid fields to update' } });
  for (const taken of [other.email, other.email.toUpperCase()]) {
    const refused = await put('/api/auth/profile', { email: taken });
    expect(refused).toMatchObject({ status: 400, body: { message: 'Email already exists' } });
  }
});

test('two users whose e-mails already differ by capitals only can sign in and change the rest', async () => {
  const owner = await anOwner();
  const other = await anOwner();
  const email = owner.email.toUpperCase();
  // Written directly, as the forms refuse an e-mail that differs from another only by capitals.
  await User.update({ email }, { user_id: other.user.user_id });
  for (const person of [owner, { ...other, email }]) {
    const { user } = await signIn(person.email, person.password);
    // If two users match without regard to capitals, the one with the exact spelling must be
    // chosen, or one of them could not sign in.
    expect(user.user_id).toBe(person.user.user_id);
    // The form contains the user's own e-mail. It must be accepted although it collides with that
    // of the other user, as it is not changed.
    const form = { full_name: 'New Name', email: person.email };
    expect((await person.put('/api/auth/profile', form)).status).toBe(200);
    expect((await person.put(`/api/users/${user.user_id}`, form)).status).toBe(200);
  }
});

test('a new password needs the current one, replaces it, and ends the sessions of other devices', async () => {
  const { email, password, user, put, post, get } = await anOwner();
  const change = async (current_password: unknown, new_password: unknown) => {
    const { status, body } = await put('/api/auth/change-password', { current_password, new_password });
    return [status, body.message];
  };
  // The order of the checks shows in the replies: first both values must be texts, then the length
  // of the new password is checked, and only then the current one.
  expect(await change(password, 123456)).toEqual([400, 'Current password and new password are required']);
  expect(await change('wrong', 'short')).toEqual([400, 'New password must be at least 6 characters long']);
  expect(await change('wrong', 'longer')).toEqual([400, 'Current password is incorrect']);
  expect(await change(password, 'longer')).toEqual([200, 'Password changed successfully']);
  expect((await login({ email, password })).status).toBe(401);
  // Tokens from before the change are refused, as they may have been stolen.
  for (const reply of [await post('/api/auth/refresh'), await get('/api/users')]) {
    expect(reply).toMatchObject({
      status: 401,
      body: { message: 'The password was changed. Please sign in again' },
    });
  }
  const session = await signIn(email, 'longer');
  // The reply contains a new token for the device on which the password was changed. The token of
  // the session itself is refused from then on, like those of other devices.
  const { body } = await session.put('/api/auth/change-password', {
    current_password: 'longer',
    new_password: 'the longest',
  });
  expect((await session.post('/api/auth/refresh')).status).toBe(401);
  const { token } = body.data;
  expect((await send('POST', '/api/auth/refresh', { token })).status).toBe(200);

  // Tokens also end when the password is changed directly in the database.
  await User.update({ password_hash: 'another' }, { user_id: user.user_id });
  expect((await send('GET', '/api/users', { token })).status).toBe(401);
  // Tokens of earlier versions are refused, as they are not bound to a password.
  const unmarked = jwt.sign({ user_id: user.user_id, roles: ['admin'] }, secret);
  expect((await send('GET', '/api/users', { token: unmarked })).status).toBe(401);
});
