/*
 * Sends an administrator's e-mail and password to take a company out of service or back, then
 * checks the effect by signing in and by reading the list of companies. `change` sends the
 * request, and `signInStatus` tells the state from outside: 403 while the company is out of
 * service, 200 otherwise. The last test compares how long refusals take for a known and an unknown
 * address.
 */
import { expect, test, vi } from 'vitest';
import { Role } from '../../server/model/access/role.ts';
import { UserRole } from '../../server/model/access/userRole.ts';
import { cpuTime } from '../support/cpuTime.ts';
import { aColleague, anOwner, type Person, send } from '../support/server.ts';

// Here it matters how long a password takes.
vi.unmock('../../server/utils/constants.ts');

/**
 * The credentials are typed as unknown so that a case can send a password that is not a text, such
 * as 1.
 */
const change = (
  companyId: unknown,
  action: string,
  { email, password }: { email?: unknown; password?: unknown },
) => send('POST', `/api/auth/login-companies/${companyId}/${action}`, { body: { email, password } });

const signInStatus = async ({ email, password }: Person) =>
  (await send('POST', '/api/auth/login', { body: { email, password } })).status;

test('an administrator takes the company out of service and back, and everybody sees it in the list', async () => {
  const owner = await anOwner({ company_name: 'Corner Shop' });
  const other = await anOwner();
  const { company_id, created_at } = owner.user.company;
  const shown = { company_id, name: 'Corner Shop', email: owner.email, logo_url: null, created_at };

  // The second round repeats the request: a company that is already out of service gives the same
  // answer, not an error.
  for (const message of ['Company deactivated successfully', 'Company deactivated successfully']) {
    const { status, body } = await change(company_id, 'deactivate', owner);
    expect({ status, body }).toEqual({
      status: 200,
      body: { success: true, message, data: { ...shown, is_active: false } },
    });
  }
  expect(await signInStatus(owner)).toBe(403);
  const { body } = await send('GET', '/api/auth/login-companies');
  // The exact comparison needs a database with just these two companies, in this order. Being out
  // of service does not remove a company from the list.
  expect(body.data).toEqual([
    { ...shown, is_active: false },
    expect.objectContaining({ company_id: other.user.company_id, is_active: true }),
  ]);

  const { body: answer } = await change(company_id, 'reactivate/', owner);
  expect(answer).toMatchObject({ message: 'Company reactivated successfully', data: { is_active: true } });
  expect(await signInStatus(owner)).toBe(200);
});

test('nobody else can take a company out of service', async () => {
  const owner = await anOwner();
  const stranger = await anOwner();
  const cashier = await aColleague(owner, 'cashier');
  const maestro = await aColleague(owner, 'cashier');
  const { role_id } = await Role.create({ name: 'maestro' });
  await UserRole.update({ role_id }, { user_id: maestro.user.user_id });
  const { company_id } = owner.user;

  const invalid = { status: 401, message: 'Invalid admin credentials' };
  const notAdmin = { status: 403, message: 'Only a company admin can change this company state' };
  // The administrator of another company gets the same 401 as a wrong password, while colleagues
  // with the right password but another role get 403.
  const cases = [
    { by: owner, companyId: '0', expected: { status: 401, message: 'Company is required' } },
    { by: owner, companyId: 'abc', expected: { status: 401, message: 'Company is required' } },
    {
      by: { ...owner, password: 1 },
      expected: { status: 401, message: 'Admin email and password are required' },
    },
    { by: { ...owner, password: 'wrong' }, expected: invalid },
    { by: stranger, expected: invalid },
    { by: cashier, expected: notAdmin },
    { by: maestro, expected: notAdmin },
  ];
  for (const { by, companyId = company_id, expected } of cases) {
    const { status, body } = await change(companyId, 'deactivate', by);
    expect({ status, message: body.message }).toEqual(expected);
  }
  // Signing in still works, so none of the attempts changed the company before it was refused.
  expect(await signInStatus(owner)).toBe(200);
});

test('how long a refusal takes does not tell whether somebody has the e-mail', async () => {
  const { email, user } = await anOwner();
  const shortest = async (path: string, person: string) => {
    const times: number[] = [];
    for (let attempt = 1; attempt <= 5; attempt += 1) {
      const start = cpuTime();
      const { status } = await send('POST', path, { body: { email: person, password: 'wrong' } });
      times.push(cpuTime() - start);
      expect(status).toBe(401);
    }
    // Other work can only add to a measurement, so the smallest of five comes closest to the real
    // cost.
    return Math.min(...times);
  };
  for (const path of ['login', `login-companies/${user.company_id}/reactivate`]) {
    const known = await shortest(`/api/auth/${path}`, email);
    // If the known address costs 60, the unknown one must cost more than 30. Leaving out the
    // password check for an unknown address would fall far below that.
    expect(await shortest(`/api/auth/${path}`, 'nobody@shop.co'), path).toBeGreaterThan(known / 2);
  }
});
