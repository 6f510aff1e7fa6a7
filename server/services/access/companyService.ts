import { settings } from '../../config/settings.ts';
import { db } from '../../lib/database.ts';
import { HttpError } from '../../lib/errors.ts';
import { Company } from '../../model/access/company.ts';
import { Role } from '../../model/access/role.ts';
import { User } from '../../model/access/user.ts';
import { DEFAULTS } from '../../utils/constants.ts';
import { readKey } from '../../utils/input.ts';
import { findPictures, removePictures } from '../companyPictures.ts';
import { requireFound } from '../companyRecords.ts';
import { deleteCompanyRows } from '../deletedRecords.ts';
import { deleteUnusedImage } from '../fileService.ts';
import { findOwnerCompany, isServerOwner } from '../ownershipService.ts';
import { saveSetting } from '../settingsService.ts';
import { requireEmailFormat } from './accountRules.ts';
import { replaceSharedRoleAssignments } from './companyRoles.ts';
import type { RequestUser } from './requestUser.ts';
import { countAdministrators } from './roleRules.ts';
import { hasAdminRole } from './tokenService.ts';

export async function getCompany(companyId: number, { lock = false } = {}) {
  return requireFound(await Company.findByKey(companyId, { lock }), 'Company not found');
}

/** Currency of a company, which determines how amounts are rounded and compared. */
export async function findCurrency(companyId: number): Promise<string> {
  return currencyOf(await Company.findByKey(companyId));
}

export const currencyOf = (company: { currency: string | null } | null | undefined): string =>
  company?.currency || DEFAULTS.CURRENCY;

/** Profile fields, with the values that replace empty ones. */
const PROFILE = {
  name: '',
  email: null,
  phone: null,
  address: null,
  logo_url: null,
  currency: DEFAULTS.CURRENCY,
  date_format: DEFAULTS.DATE_FORMAT,
  timezone: DEFAULTS.TIMEZONE,
};

type Profile = { [Field in keyof typeof PROFILE]?: string | (typeof PROFILE)[Field] };

/** Reads the profile fields in a form. Missing fields stay unchanged. */
export function readProfile(form: { [Field in keyof Profile]?: unknown }): Profile {
  const fields = Object.keys(PROFILE) as (keyof Profile)[];
  const given = fields.filter(field => form[field] !== undefined);
  return Object.fromEntries(given.map(field => [field, form[field] || PROFILE[field]]));
}

export async function updateCompany(companyId: number, profile: Profile) {
  if (profile.email) requireEmailFormat(profile.email);
  const { logo_url } = await getCompany(companyId);
  await Company.update(profile, { company_id: companyId });
  const company = await getCompany(companyId);
  for (const [key, value] of settingsOf(company, Object.keys(profile)))
    await saveSetting(companyId, key, value);
  if (company.logo_url !== logo_url) await db.afterCommit(() => deleteUnusedImage(companyId, logo_url));
  return company;
}

/** Settings that duplicate the changed profile fields, for users without the right to read the company. */
function settingsOf(company: Awaited<ReturnType<typeof getCompany>>, changed: string[]) {
  const isPeso = company.currency === DEFAULTS.CURRENCY;
  const settings = {
    name: { organization_name: company.name },
    email: { admin_email: company.email },
    phone: { phone: company.phone },
    address: { address: company.address },
    logo_url: { logo_url: company.logo_url },
    currency: {
      currency: company.currency,
      currency_locale: isPeso ? 'es-CO' : 'en-US',
      currency_fraction_digits: isPeso ? '0' : '2',
    },
    date_format: { date_format: company.date_format },
    timezone: { timezone: company.timezone },
  };
  return Object.entries(settings)
    .filter(([field]) => changed.includes(field))
    .flatMap(([, values]) => Object.entries(values).map(([key, value]) => [key, value ?? ''] as const));
}

/** Lists all companies for the server's owner, and for other administrators only their own. */
export async function listCompanies(user: RequestUser) {
  requireAdmin(user);
  const isOwner = await isServerOwner(user);
  return Company.findAll({
    where: { company_id: isOwner ? undefined : user.company_id },
    columns: ['company_id', 'name', 'email', 'is_active', 'created_at'],
    order: { created_at: 'desc', company_id: 'desc' },
  });
}

/** Activates or deactivates a company. Users of an inactive company cannot use the server. */
export async function setCompanyActiveState(id: unknown, isActive: boolean, user: RequestUser) {
  const company = await lockManagedCompany(id, user, isActive ? undefined : 'deactivate');
  await company.save({ is_active: isActive });
  return company;
}

/**
 * Deletes a company without business data, or an inactive one with all its data. Companies with accounting records
 * cannot be deleted, nor the one that runs the server.
 */
export async function deleteCompany(id: unknown, user: RequestUser) {
  const company = await lockManagedCompany(id, user, 'delete');
  const { company_id } = company;
  if (company_id === (await findOwnerCompany())) throw new HttpError(403, 'Forbidden');
  // Waits for running transactions of its users, so that their rows are counted.
  await User.findAll({ where: { company_id }, columns: ['user_id'], lock: true });
  const counts = await countBusinessRows(company_id);
  // The last administrator can only be deleted with the company, so this user does not count as business data.
  const hasOnlyAdministrator = counts.users === 1 && (await countAdministrators(company_id)) === 1;
  const blockingCounts = hasOnlyAdministrator ? { ...counts, users: 0 } : counts;
  const isInUse = company.is_active && Object.values(blockingCounts).some(count => count > 0);
  if (isInUse || (await hasAccountingRows(company))) {
    throw new HttpError(409, 'Company has related business data and cannot be deleted automatically', {
      counts,
    });
  }
  // In earlier versions, users of other companies could have roles of this one.
  await replaceSharedRoleAssignments(await Role.findAll({ where: { company_id } }));
  const pictures = await findPictures(company_id);
  await deleteCompanyRows(company_id);
  await company.destroy();
  await db.afterCommit(() => removePictures(pictures));
  return { company_id, counts: Object.fromEntries(Object.keys(counts).map(table => [table, 0])) };
}

function requireAdmin(user: RequestUser) {
  if (!hasAdminRole(user.roles)) throw new HttpError(403, 'Forbidden');
}

/**
 * Locks the company that an administrator manages. Users cannot deactivate or delete the company that they are signed
 * in to.
 */
async function lockManagedCompany(id: unknown, user: RequestUser, refusedOnOwn?: 'deactivate' | 'delete') {
  requireAdmin(user);
  const companyId = readKey(id);
  if (!companyId) throw new HttpError(400, 'Invalid company id');
  const isOwn = companyId === user.company_id;
  if (isOwn && refusedOnOwn) {
    throw new HttpError(400, `You cannot ${refusedOnOwn} the company currently assigned to your session`);
  }
  if (!isOwn && !(await isServerOwner(user))) throw new HttpError(403, 'Forbidden');
  return getCompany(companyId, { lock: true });
}

/** Tables with business data, and the condition for rows that count. */
const BUSINESS_ROWS = {
  users: 'AND deleted_at IS NULL',
  products: 'AND deleted_at IS NULL',
  pos_sales: '',
  pos_registers: '',
  locations: 'AND deleted_at IS NULL',
};

/** Tables with accounting records, and the condition for rows that count. */
const ACCOUNTING_ROWS = { pos_sales: '', pos_cash_fund_movements: '', dian_documents: '' };

/**
 * On phones every commit writes the whole database, so data of other companies slows down each sale. There, an inactive
 * company can be deleted unless it has documents submitted to the tax authority.
 */
const SUBMITTED_DOCUMENTS = { dian_documents: 'AND is_submitted = 1 AND is_practice = 0' };

async function hasAccountingRows({ company_id, is_active }: { company_id: number; is_active: boolean }) {
  const books = settings.phoneDataDir && !is_active ? SUBMITTED_DOCUMENTS : ACCOUNTING_ROWS;
  const entries = Object.entries(books).map(
    ([table, condition]) => `EXISTS (SELECT 1 FROM ${table} WHERE company_id = :company_id ${condition})`,
  );
  const [row] = await db.selectArrays(`SELECT ${entries.join(' OR ')}`, { company_id });
  return row?.[0] === 1;
}

async function countBusinessRows(companyId: number): Promise<Record<string, number>> {
  const counts = Object.entries(BUSINESS_ROWS).map(
    ([table, condition]) =>
      `(SELECT COUNT(*) FROM ${table} WHERE company_id = :companyId ${condition}) AS ${table}`,
  );
  const [row] = await db.select<Record<string, number>>(`SELECT ${counts.join(', ')}`, { companyId });
  return { ...row };
}
