import { Role } from '../../model/access/role.ts';

/** The roles that come with the system and belong to no company. */
export const FIRST_ROLES = [
  { name: 'admin', description: 'Administrator role with full system access' },
  { name: 'manager', description: 'Manager role with management permissions' },
  { name: 'user', description: 'Standard user role with basic permissions' },
  { name: 'cashier', description: 'Cashier role with point-of-sale permissions' },
];

export async function ensureFirstRoles() {
  const present = new Set((await Role.findAll()).map(role => role.name));
  await Role.createMany(FIRST_ROLES.filter(role => !present.has(role.name)));
}
