/*
 * Keeps one shared set of default roles, stored without a company, and gives a new company its own
 * copies, each linked through `stands_for` to the shared role of the same name.
 */
import { Role } from '../../model/access/role.ts';
import { storeDefaultPermissions } from './permissionService.ts';

const ADMIN = { name: 'admin', description: 'Administrator role with full system access' };
const OTHER_ROLES = [
  { name: 'manager', description: 'Manager role with management permissions' },
  { name: 'user', description: 'Standard user role with basic permissions' },
  { name: 'cashier', description: 'Cashier role with point-of-sale permissions' },
];

export const DEFAULT_ROLES = [ADMIN, ...OTHER_ROLES];

const findSharedRoles = () => Role.findAll({ where: { company_id: null } });

export async function ensureDefaultRoles() {
  // Compares names only, so a repeated call adds just the missing roles and leaves stored
  // descriptions unchanged.
  const present = new Set((await findSharedRoles()).map(role => role.name));
  await Role.createMany(DEFAULT_ROLES.filter(role => !present.has(role.name)));
}

/** Creates the default roles of a new company with their default permissions, and returns the administrator role. */
export async function createDefaultRoles(company_id: number) {
  const common = new Map((await findSharedRoles()).map(role => [role.name, role.role_id]));
  // Without a shared role of that name, `stands_for` is undefined, and `keysOf` falls back to the
  // role's own id.
  const own = (role: typeof ADMIN) => ({ ...role, company_id, stands_for: common.get(role.name) });
  const admin = await Role.create(own(ADMIN));
  await Role.createMany(OTHER_ROLES.map(own));
  // Must follow the inserts, because it selects the company's roles from the table.
  await storeDefaultPermissions(company_id);
  return admin;
}
