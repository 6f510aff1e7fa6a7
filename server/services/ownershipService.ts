import { db } from '../lib/database.ts';
import { HttpError } from '../lib/errors.ts';
import type { RequestUser } from './access/requestUser.ts';

/** The company that runs the server: the first one that registered on it. */
export async function findOwnerCompany(): Promise<number | null> {
  const [row] = await db.select<{ id: number | null }>('SELECT MIN(company_id) AS id FROM companies');
  return row?.id ?? null;
}

/** What stands beside the server belongs to the company that runs it. */
export async function requireOwnerCompany(companyId: number, refusal: string) {
  if (companyId !== (await findOwnerCompany())) throw new HttpError(403, refusal);
}

/** Who may reach into other companies: anybody else who registers is only the "admin" of a company of their own. */
export async function isServerOwner({ roles, company_id }: RequestUser): Promise<boolean> {
  if (roles.includes('superadmin')) return true;
  return roles.includes('admin') && company_id === (await findOwnerCompany());
}
