import { Role } from '../../model/access/role.ts';
import { storeDefaultPermissions } from './permissionService.ts';

const ADMIN = { name: 'admin', description: 'Administrator role with full system access' };
const OTHERS = [
  { name: 'manager', description: 'Manager role with management permissions' },
  { name: 'user', description: 'Standard user role with basic permissions' },
  { name: 'cashier', description: 'Cashier role with point-of-sale permissions' },
];

/** The roles that come with the system. */
export const FIRST_ROLES = [ADMIN, ...OTHERS];

const findCommonRoles = () => Role.findAll({ where: { company_id: null } });

export async function ensureFirstRoles() {
  const present = new Set((await findCommonRoles()).map(role => role.name));
  await Role.createMany(FIRST_ROLES.filter(role => !present.has(role.name)));
}

/** Gives a new company its own of these, whatever others have made of theirs, and tells that of administrators. */
export async function createFirstRoles(company_id: number) {
  const common = new Map((await findCommonRoles()).map(role => [role.name, role.role_id]));
  const own = (role: typeof ADMIN) => ({ ...role, company_id, stands_for: common.get(role.name) });
  const admin = await Role.create(own(ADMIN));
  await Role.createMany(OTHERS.map(own));
  await storeDefaultPermissions(company_id);
  return admin;
}
