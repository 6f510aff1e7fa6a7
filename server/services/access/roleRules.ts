import { HttpError } from '../../lib/errors.ts';
import { Company } from '../../model/access/company.ts';
import { User } from '../../model/access/user.ts';
import { UserRole } from '../../model/access/userRole.ts';
import { normalizeName, type Resource, splitPermissionName } from '../../utils/permissionCatalog.ts';
import { isServerOwner } from '../ownershipService.ts';
import { keysOf, type OwnRole } from './ownRoles.ts';
import {
  getPermissionsForRoles,
  hasFullAccess,
  isFullAccessRole,
  readPermissions,
} from './permissionService.ts';
import type { RequestUser } from './requestUser.ts';
import { ADMIN_ROLE_NAMES } from './tokenService.ts';

const ONLY_OWN_PERMISSIONS = 'You can only give permissions that you have yourself';

/** Only somebody with full access gives it, and two names belong to the owner of the server. */
export async function requireMayGiveRole(giver: RequestUser, roleName: string): Promise<void> {
  const name = normalizeName(roleName);
  if (!isFullAccessRole(name)) return;
  const isAllowed = name === 'admin' ? hasFullAccess(giver) : await isServerOwner(giver);
  if (!isAllowed) throw new HttpError(403, 'Forbidden');
}

/** What gives power over other people and over the company. */
const ADMINISTRATION: readonly Resource[] = [
  'users',
  'roles',
  'settings.organizationSettings',
  'settings.additionalSettings',
];

/** Whether the roles administer what the user does not. Everything else is daily work, which anybody may hand out. */
async function outrank(roles: string[], user: RequestUser) {
  if (hasFullAccess(user)) return false;
  if (hasFullAccess({ roles })) return true;
  const permissions = await getPermissionsForRoles({ ...user, roles });
  const mayDo = await readPermissions(user);
  return ADMINISTRATION.some(resource => permissions[resource]?.some(action => !mayDo(resource, action)));
}

/** Whoever adds a colleague chooses the password too, and could work with the role. */
export async function requireMayAppoint(giver: RequestUser, roleName: string) {
  await requireMayGiveRole(giver, roleName);
  if (await outrank([roleName], giver)) throw new HttpError(403, ONLY_OWN_PERMISSIONS);
}

/** Whether there is somebody among the users whom the editor may not change. */
async function includesSuperior(user_id: number | number[], editor: RequestUser) {
  const links = await UserRole.findAll({ where: { user_id }, include: { role: { columns: ['name'] } } });
  const names = [...new Set(links.map(({ role }) => normalizeName(role?.name)))];
  return names.includes('superadmin') ? !(await isServerOwner(editor)) : outrank(names, editor);
}

/** Whoever changes the e-mail of a user can take over the account, and with it everything that it may do. */
export async function requireMayChangeUser(editor: RequestUser, userId: number) {
  if (await includesSuperior(userId, editor)) {
    throw new HttpError(403, 'Only somebody with the same rights can change this user');
  }
}

/** Whether the editor may not change somebody who has the role. What he took out of it, he could not give back. */
export async function hasSuperior(role: OwnRole, editor: RequestUser) {
  const where = { role_id: keysOf(role), 'user.company_id': role.company_id };
  const links = await UserRole.findAll({ where, columns: ['user_id'] });
  const people = links.map(({ user_id }) => user_id);
  return includesSuperior(people, editor);
}

/** What somebody may do is changed by others: nobody works the way up to more rights alone. */
export const dependsOnOthers = (editor: RequestUser, userId: number) =>
  userId === editor.user_id && !hasFullAccess(editor);

export function requireNotOwnRole(editor: RequestUser, userId: number) {
  if (dependsOnOthers(editor, userId)) throw new HttpError(403, 'You cannot change your own role');
}

/** Where somebody works, and what was chosen for her at a terminal, decide what she may do like her role. */
export function requireNotOwnRights(editor: RequestUser, userId: number) {
  if (dependsOnOthers(editor, userId)) throw new HttpError(403, 'You cannot change your own rights');
}

/** Without full access nobody changes a role that gives it, or one of the own. */
export async function requireMayChangeRole(editor: RequestUser, role: OwnRole) {
  if (hasFullAccess(editor)) return;
  if (isFullAccessRole(role.name)) throw new HttpError(403, 'Forbidden');
  // Asks the database: a role that was given since the sign-in is also the editor's own.
  if (await UserRole.count({ role_id: keysOf(role), user_id: editor.user_id })) {
    throw new HttpError(403, 'You cannot change a role that you have yourself');
  }
}

export async function requireMayGivePermissions(giver: RequestUser, permissions: { name: string }[]) {
  const mayGive = await readPermissions(giver);
  const isMissing = ({ name }: { name: string }) => {
    const { resource, action } = splitPermissionName(name);
    return !mayGive(resource, action);
  };
  if (permissions.some(isMissing)) throw new HttpError(403, ONLY_OWN_PERMISSIONS);
}

/** Does work that may cost the company an administrator, and refuses it if that was the last one. */
export async function keepAdministrator<Result>(
  companyId: number,
  work: () => Promise<Result>,
): Promise<Result> {
  // Two who remove each other at the same moment wait here for one another.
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
