import { db } from '../../lib/database.ts';
import { HttpError } from '../../lib/errors.ts';
import { inNameOf } from '../../lib/fairSemaphore.ts';
import { containing } from '../../lib/model/conditions.ts';
import { Company } from '../../model/access/company.ts';
import { readKey, readText } from '../../utils/input.ts';
import { pageInfo } from '../../utils/pagination.ts';
import { type Credentials, findByCredentials } from './authService.ts';
import type { Caller } from './passwordTries.ts';
import { hasAdminRole } from './tokenService.ts';

/** What everybody may know of a company: the sign-in screen lets people choose theirs. */
const SHOWN = ['company_id', 'name', 'email', 'logo_url', 'is_active', 'created_at'] as const;

/** Anybody may ask for them, so there is an end. None of their texts is longer than 255 letters. */
const MOST_COMPANIES = 200;

/** The oldest companies of the server, and how many there are. */
export async function listLoginCompanies() {
  const data = await Company.findAll({ columns: SHOWN, order: { company_id: 'asc' }, limit: MOST_COMPANIES });
  return { data, pagination: pageInfo({ page: 1, limit: MOST_COMPANIES }, await Company.count()) };
}

/** Those with the text in their name or e-mail, the shortest names first: the whole name always finds its company. */
export async function findLoginCompanies({ connection }: Caller, search: string) {
  const isFound = ['name', 'email'].map(column => db.sql.isLike(column, ':pattern')).join(' OR ');
  const read = () =>
    db.lists(
      `SELECT company_id FROM companies WHERE ${isFound}
       ORDER BY LENGTH(name), company_id LIMIT ${MOST_COMPANIES}`,
      { pattern: containing(search).value },
    );
  const found = await inNameOf(connection, read);
  return { data: await Company.findByKeys(found.flat(), { columns: SHOWN }) };
}

/** The company of an administrator. Nobody of an inactive one can sign in, so a password decides. */
export async function requireCompanyAdmin(caller: Caller, form: Credentials): Promise<number> {
  const companyId = readKey(form.company_id);
  const [email, password] = [readText(form.email), readText(form.password)];
  if (!companyId) throw new HttpError(401, 'Company is required');
  if (!email || !password) throw new HttpError(401, 'Admin email and password are required');
  const user = await findByCredentials(caller, email, password, companyId);
  if (!user?.company) throw new HttpError(401, 'Invalid admin credentials');
  if (!hasAdminRole(user.roles.map(role => role.name))) {
    throw new HttpError(403, 'Only a company admin can change this company state');
  }
  return companyId;
}

/** Takes a company out of service or back into it. */
export async function setLoginCompanyActiveState(companyId: number, isActive: boolean) {
  await Company.update({ is_active: isActive }, { company_id: companyId });
  return Company.findByKey(companyId, { columns: SHOWN });
}
