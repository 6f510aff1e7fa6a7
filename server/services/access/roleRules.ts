import { HttpError } from '../../lib/errors.ts';
import { Company } from '../../model/access/company.ts';
import { User } from '../../model/access/user.ts';
import { UserRole } from '../../model/access/userRole.ts';
import { normalizeName, type Resource, splitPermissionName } from '../../utils/permissionCatalog.ts';
import { isServerOwner } from '../ownershipService.ts';
import { type CompanyRole, roleKeysOf } from './companyRoles.ts';
import {
  getPermissionsForRoles,
  hasFullAccess,
  isFullAccessRole,
  loadPermissionCheck,
} from './permissionService.ts';
import type { RequestUser } from './requestUser.ts';
import { ADMIN_ROLE_NAMES } from './tokenService.ts';

const ONLY_OWN_PERMISSIONS = 'You can only give permissions that you have yourself';

/** Role names with full access are reserved: "admin" for users with full access, the others for the server's owner. */
export async function requireMayUseRoleName(giver: RequestUser, roleName: string): Promise<void> {
  const name = normalizeName(roleName);
  if (!isFullAccessRole(name)) return;
  const isAllowed = name === 'admin' ? hasFullAccess(giver) : await isServerOwner(giver);
  if (!isAllowed) throw new HttpError(403, 'Forbidden');
}

/** Resources that give control over other users and the company. */
const ADMINISTRATION_RESOURCES: readonly Resource[] = [
  'users',
  'roles',
  'settings.organizationSettings',
  'settings.additionalSettings',
];

/**
 * True if the roles include administration rights that the user lacks. Other rights do not count: any user who manages
 * roles may assign them.
 */
async function hasHigherAdministration(roles: string[], user: RequestUser) {
  if (hasFullAccess(user)) return false;
  if (hasFullAccess({ roles })) return true;
  const permissions = await getPermissionsForRoles({ ...user, roles });
  const mayDo = await loadPermissionCheck(user);
  return ADMINISTRATION_RESOURCES.some(resource =>
    permissions[resource]?.some(action => !mayDo(resource, action)),
  );
}

/**
 * Refuses assigning a role with more administration rights than the giver has. Who adds a user also sets the password,
 * and could sign in as that user.
 */
export async function requireMayAssignRole(giver: RequestUser, roleName: string) {
  await requireMayUseRoleName(giver, roleName);
  if (await hasHigherAdministration([roleName], giver)) throw new HttpError(403, ONLY_OWN_PERMISSIONS);
}

/** True if the editor may not change at least one of the users. */
async function hasSuperiorUser(user_id: number | number[], editor: RequestUser) {
  const links = await UserRole.findAll({ where: { user_id }, include: { role: { columns: ['name'] } } });
  const names = [...new Set(links.map(({ role }) => normalizeName(role?.name)))];
  return names.includes('superadmin')
    ? !(await isServerOwner(editor))
    : hasHigherAdministration(names, editor);
}

/**
 * Refuses changing users with more administration rights: with a changed e-mail, the editor could take over the
 * account.
 */
export async function requireMayChangeUser(editor: RequestUser, userId: number) {
  if (await hasSuperiorUser(userId, editor)) {
    throw new HttpError(403, 'Only somebody with the same rights can change this user');
  }
}

/**
 * True if the editor may not change at least one user with this role. Then, permissions cannot be removed from it,
 * either, because the editor could not restore them.
 */
export async function hasSuperiorHolder(role: CompanyRole, editor: RequestUser) {
  const where = { role_id: roleKeysOf(role), 'user.company_id': role.company_id };
  const links = await UserRole.findAll({ where, columns: ['user_id'] });
  const people = links.map(({ user_id }) => user_id);
  return hasSuperiorUser(people, editor);
}

/** True if users edit their own account without full access. They could otherwise extend their own rights. */
export const isSelfWithoutFullAccess = (editor: RequestUser, userId: number) =>
  userId === editor.user_id && !hasFullAccess(editor);

export function requireNotOwnRole(editor: RequestUser, userId: number) {
  if (isSelfWithoutFullAccess(editor, userId)) throw new HttpError(403, 'You cannot change your own role');
}

/** Location and terminal grants determine a user's rights like a role does. */
export function requireNotOwnRights(editor: RequestUser, userId: number) {
  if (isSelfWithoutFullAccess(editor, userId)) throw new HttpError(403, 'You cannot change your own rights');
}

/** Without full access, users cannot change roles with full access or their own roles. */
export async function requireMayChangeRole(editor: RequestUser, role: CompanyRole) {
  if (hasFullAccess(editor)) return;
  if (isFullAccessRole(role.name)) throw new HttpError(403, 'Forbidden');
  // Reads the database, because the session does not contain roles assigned since sign-in.
  if (await UserRole.count({ role_id: roleKeysOf(role), user_id: editor.user_id })) {
    throw new HttpError(403, 'You cannot change a role that you have yourself');
  }
}

export async function requireMayGivePermissions(giver: RequestUser, permissions: { name: string }[]) {
  const mayGive = await loadPermissionCheck(giver);
  const isMissing = ({ name }: { name: string }) => {
    const { resource, action } = splitPermissionName(name);
    return !mayGive(resource, action);
  };
  if (permissions.some(isMissing)) throw new HttpError(403, ONLY_OWN_PERMISSIONS);
}

/** Runs work that may remove an administrator, and throws if the company has none left. */
export async function guardLastAdministrator<Result>(
  companyId: number,
  work: () => Promise<Result>,
): Promise<Result> {
  // Serializes these changes, so that two administrators cannot remove each other at the same time.
  await Company.findByKey(companyId, { columns: ['company_id'], lock: true });
  const before = await countAdministrators(companyId);
  const result = await work();
  if (before > 0 && (await countAdministrators(companyId)) === 0) {
    throw new HttpError(400, 'A company needs at least one administrator');
  }
  return result;
}

export const countAdministrators = (companyId: number) =>
  User.count({ company_id: companyId, 'roles.name': ADMIN_ROLE_NAMES });
