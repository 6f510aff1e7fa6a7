import { HttpError } from '../../lib/errors.ts';
import { Company } from '../../model/access/company.ts';
import { findByCredentials } from './authService.ts';
import type { Caller } from './passwordTries.ts';
import { hasAdminRole } from './tokenService.ts';

/** What everybody may know of a company: the sign-in screen lets people choose theirs. */
const SHOWN = ['company_id', 'name', 'email', 'logo_url', 'is_active', 'created_at'] as const;

/** Every company of the server, the oldest first. */
export function listLoginCompanies() {
  return Company.findAll({ columns: SHOWN, order: { created_at: 'asc', company_id: 'asc' } });
}

/** Takes a company out of service or back into it. Nobody of an inactive one can sign in, so a password decides. */
export async function setLoginCompanyActiveState(
  caller: Caller,
  isActive: boolean,
  companyId?: number,
  email?: string,
  password?: string,
) {
  if (!companyId) throw new HttpError(401, 'Company is required');
  if (!email || !password) throw new HttpError(401, 'Admin email and password are required');
  await requireCompanyAdmin(caller, companyId, email, password);
  await Company.update({ is_active: isActive }, { company_id: companyId });
  return Company.findByKey(companyId, { columns: SHOWN });
}

async function requireCompanyAdmin(caller: Caller, companyId: number, email: string, password: string) {
  const user = await findByCredentials(caller, email, password, companyId);
  if (!user?.company) throw new HttpError(401, 'Invalid admin credentials');
  if (!hasAdminRole(user.roles.map(role => role.name))) {
    throw new HttpError(403, 'Only a company admin can change this company state');
  }
}
