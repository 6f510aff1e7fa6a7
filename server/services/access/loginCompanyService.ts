import { db } from '../../lib/database.ts';
import { HttpError } from '../../lib/errors.ts';
import { containing } from '../../lib/model/conditions.ts';
import { Company } from '../../model/access/company.ts';
import { readKey, readText } from '../../utils/input.ts';
import { pageInfo } from '../../utils/pagination.ts';
import { type Credentials, findByCredentials } from './authService.ts';
import type { RemoteAddress } from './passwordRateLimiter.ts';
import { hasAdminRole } from './tokenService.ts';

/** Public columns, for choosing a company on the sign-in screen. */
const PUBLIC_COLUMNS = ['company_id', 'name', 'email', 'logo_url', 'is_active', 'created_at'] as const;

/** Limits the response, because the endpoint is public. */
const MAX_COMPANIES = 200;

/** The oldest companies, and the total number. */
export async function listLoginCompanies() {
  const data = await Company.findAll({
    columns: PUBLIC_COLUMNS,
    order: { company_id: 'asc' },
    limit: MAX_COMPANIES,
  });
  return { data, pagination: pageInfo({ page: 1, limit: MAX_COMPANIES }, await Company.count()) };
}

/** Searches companies by name or e-mail, shortest names first, so that an exact name is always among the results. */
export async function findLoginCompanies(search: string) {
  const matchesSearchSql = ['name', 'email'].map(column => db.sql.isLike(column, ':pattern')).join(' OR ');
  const found = await db.selectArrays(
    `SELECT company_id FROM companies WHERE ${matchesSearchSql}
     ORDER BY LENGTH(name), company_id LIMIT ${MAX_COMPANIES}`,
    { pattern: containing(search).value },
  );
  return { data: await Company.findByKeys(found.flat(), { columns: PUBLIC_COLUMNS }) };
}

/**
 * Verifies the credentials of an administrator and returns the company. Users of an inactive company cannot sign in, so
 * this needs the password instead of a token.
 */
export async function authenticateCompanyAdmin(caller: RemoteAddress, form: Credentials): Promise<number> {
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

/** Activates or deactivates a company. */
export async function setLoginCompanyActiveState(companyId: number, isActive: boolean) {
  await Company.update({ is_active: isActive }, { company_id: companyId });
  return Company.findByKey(companyId, { columns: PUBLIC_COLUMNS });
}
