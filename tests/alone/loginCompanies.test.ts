import { compare } from 'bcrypt';
import { expect, test, vi } from 'vitest';
import { Company } from '../../server/model/access/company.ts';
import { Role } from '../../server/model/access/role.ts';
import { UserRole } from '../../server/model/access/userRole.ts';
import { aColleague, anOwner, type Person, send } from '../support/server.ts';

// Uses the real bcrypt cost, which other tests lower.
vi.unmock('../../server/utils/constants.ts');
vi.mock('bcrypt', async original => {
  const bcrypt = await original<typeof import('bcrypt')>();
  return { ...bcrypt, compare: vi.fn(bcrypt.compare) };
});

const change = (
  companyId: unknown,
  action: string,
  { email, password }: { email?: unknown; password?: unknown },
) => send('POST', `/api/auth/login-companies/${companyId}/${action}`, { body: { email, password } });

const signInStatus = async ({ email, password }: Person) =>
  (await send('POST', '/api/auth/login', { body: { email, password } })).status;

test('an administrator can deactivate and reactivate the company, and the sign-in list shows its state', async () => {
  const owner = await anOwner({ company_name: 'Corner Shop' });
  const other = await anOwner();
  const { company_id, created_at } = owner.user.company;
  const shown = { company_id, name: 'Corner Shop', email: owner.email, logo_url: null, created_at };

  for (const message of ['Company deactivated successfully', 'Company deactivated successfully']) {
    const { status, body } = await change(company_id, 'deactivate', owner);
    expect({ status, body }).toEqual({
      status: 200,
      body: { success: true, message, data: { ...shown, is_active: false } },
    });
  }
  expect(await signInStatus(owner)).toBe(403);
  const { body } = await send('GET', '/api/auth/login-companies');
  expect(body.data).toEqual([
    { ...shown, is_active: false },
    expect.objectContaining({ company_id: other.user.company_id, is_active: true }),
  ]);

  const { body: answer } = await change(company_id, 'reactivate/', owner);
  expect(answer).toMatchObject({ message: 'Company reactivated successfully', data: { is_active: true } });
  expect(await signInStatus(owner)).toBe(200);
});

test('only an administrator of the company can deactivate it', async () => {
  const owner = await anOwner();
  const stranger = await anOwner();
  const cashier = await aColleague(owner, 'cashier');
  const maestro = await aColleague(owner, 'cashier');
  const { role_id } = await Role.create({ name: 'maestro' });
  await UserRole.update({ role_id }, { user_id: maestro.user.user_id });
  const { company_id } = owner.user;

  const invalid = { status: 401, message: 'Invalid admin credentials' };
  const notAdmin = { status: 403, message: 'Only a company admin can change this company state' };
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
  expect(await signInStatus(owner)).toBe(200);
});

test('the list of companies is limited, and a search covers all of them', async () => {
  const names = Array.from({ length: 300 }, (_, number) => `Panadería ${number}`);
  await Company.createMany(names.map(name => ({ name })));
  const { user } = await anOwner({ company_name: 'PAN' });
  const list = async (search = '') => (await send('GET', `/api/auth/login-companies?search=${search}`)).body;
  const { data, pagination } = await list();
  expect([data.length, pagination.totalItems]).toEqual([200, await Company.count()]);
  const found = await list('pan');
  expect([found.data.length, found.data[0].company_id]).toEqual([200, user.company_id]);
  expect((await list('panaderia 29')).data.map(({ name }: { name: string }) => name)).toEqual([
    'Panadería 29',
    ...names.slice(290),
  ]);
  expect((await list(user.email)).data).toHaveLength(1);
  expect((await list('100%25 nobody')).data).toEqual([]);
});

test('a refused sign-in does the same hashing work for unknown e-mails, so its response time reveals nothing', async () => {
  const { email, user } = await anOwner();
  for (const path of ['login', `login-companies/${user.company_id}/reactivate`]) {
    for (const person of [email, 'nobody@shop.co']) {
      vi.mocked(compare).mockClear();
      const { status } = await send('POST', `/api/auth/${path}`, {
        body: { email: person, password: 'wrong' },
      });
      expect(status).toBe(401);
      // A complete hash of the usual cost; with another one the response time would reveal unknown users.
      const ofUsualCost = expect.stringMatching(/^\$2b\$10\$[./\w]{53}$/);
      expect(vi.mocked(compare).mock.calls, `${path} of ${person}`).toEqual([['wrong', ofUsualCost]]);
    }
  }
});
