import { db } from '../lib/database.ts';
import type { RequestUser } from '../middleware/authenticate.ts';

/** The company that runs the server: the first one that registered on it. */
export async function findOwnerCompany(): Promise<number | null> {
  const [row] = await db.select<{ id: number | null }>('SELECT MIN(company_id) AS id FROM companies');
  return row?.id ?? null;
}

/** Who may reach into other companies: anybody else who registers is only the "admin" of a company of their own. */
export async function isServerOwner({ roles, company_id }: RequestUser): Promise<boolean> {
  if (roles.includes('superadmin')) return true;
  return roles.includes('admin') && company_id === (await findOwnerCompany());
}
