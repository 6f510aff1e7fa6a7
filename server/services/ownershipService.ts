import { db } from '../lib/database.ts';
import { HttpError } from '../lib/errors.ts';
import type { RequestUser } from './access/requestUser.ts';

/** The company that runs the server: the first one registered on it. */
export async function findOwnerCompany(): Promise<number | null> {
  const [row] = await db.select<{ id: number | null }>('SELECT MIN(company_id) AS id FROM companies');
  return row?.id ?? null;
}

/** Restricts access to devices and services in the server's network to the company that runs it. */
export async function requireOwnerCompany(companyId: number, refusal: string) {
  if (companyId !== (await findOwnerCompany())) throw new HttpError(403, refusal);
}

/**
 * True if the user may manage other companies. An "admin" of another company may not, because anyone can register one.
 */
export async function isServerOwner({ roles, company_id }: RequestUser): Promise<boolean> {
  if (roles.includes('superadmin')) return true;
  return roles.includes('admin') && company_id === (await findOwnerCompany());
}
