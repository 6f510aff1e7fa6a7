/*
 * Manages a company's roles and the links between roles and users. The exported functions take raw
 * request values, find the role or user within the company, and apply the rules from
 * `roleRules.ts` before they change anything that a rule protects. The permissions a role shows
 * are not always the stored ones: `permissionsOf` derives the effective set, and `updateRole` uses
 * that set to see what a change takes away. Some refusals come only after rows have been written,
 * so the changing functions need a transaction that an error rolls back.
 */
import { HttpError } from '../../lib/errors.ts';
import { Permission } from '../../model/access/permission.ts';
import { Role } from '../../model/access/role.ts';
import { RolePermission } from '../../model/access/rolePermission.ts';
import { User } from '../../model/access/user.ts';
import { UserRole } from '../../model/access/userRole.ts';
import { readKey, trimmedText } from '../../utils/input.ts';
import {
  getRoleDefaultPermissionNames,
  normalizeName,
  splitPermissionName,
} from '../../utils/permissionCatalog.ts';
import { findCompanyRecord, requireFound } from '../companyRecords.ts';
import { findListPage } from '../listPage.ts';
import { rethrowAsHttpError } from '../rethrowAsHttpError.ts';
import { type CompanyRole, replaceSharedRoleAssignments, roleKeysOf } from './companyRoles.ts';
import { getPermissionRows, isFullAccessRole } from './permissionService.ts';
import type { RequestUser } from './requestUser.ts';
import {
  guardLastAdministrator,
  hasSuperiorHolder,
  requireMayAssignRole,
  requireMayChangeRole,
  requireMayChangeUser,
  requireMayGivePermissions,
  requireMayUseRoleName,
  requireNotOwnRole,
} from './roleRules.ts';
import { hasAdminRole } from './tokenService.ts';

const WITH_PERMISSIONS = { permissions: true } as const;

interface RoleRow {
  name: string;
  stands_for: number | null;
  permissions: { permission_id: number; name: string; description: string | null }[];
}

/** A page of the company's roles with their effective permissions. */
export async function listRoles(query: Record<string, unknown>, company_id: number) {
  // Takes the paging, search and sorting fields out, so that only the remaining query fields act
  // as column filters. `findListPage` still gets the whole query.
  const { page, limit, search, sortBy, sortOrder, ...filters } = query;
  const { data, pagination } = await findListPage(Role, query, {
    filters,
    searched: ['name', 'description'],
    where: { company_id },
    include: WITH_PERMISSIONS,
  });
  return { data: await withAllEffectivePermissions(data), pagination };
}

export async function getRole(id: unknown, companyId: number) {
  return withEffectivePermissions(await requireRole(id, companyId), await getPermissionRows());
}

/**
 * Raw request fields. Undefined means that the field was not sent, which `updateRole` treats
 * differently from an empty value.
 */
interface RoleForm {
  name?: unknown;
  description?: unknown;
  permission_ids?: unknown;
  permissions?: unknown;
}

/** Creates a role. Without chosen permissions, it gets the defaults for its name. */
export async function createRole(form: RoleForm, company_id: number, creator: RequestUser) {
  const name = normalizeName(trimmedText(form.name));
  if (!name) throw new HttpError(400, 'Role name is required');
  await requireMayUseRoleName(creator, name);
  const chosen = extractPermissionPayload(form);
  await requireFreeName(name, company_id, 'Role with this name already exists');
  const description = trimmedText(form.description) || null;
  const { role_id } = await Role.create({ name, description, company_id }).catch(rethrowAsHttpError);
  // An empty list counts as no choice here, while in `updateRole` it removes the stored
  // permissions.
  const wanted = chosen?.length ? chosen : getRoleDefaultPermissionNames(name);
  // Without the `before` argument, the creator must have every permission in the list, including
  // defaults that nobody chose. A refusal comes after the role was inserted.
  await replaceRolePermissions(role_id, company_id, wanted, creator);
  return getRole(role_id, company_id);
}

/** Changes the fields in the form. A list of permissions replaces the current ones, even if it is empty. */
export async function updateRole(id: unknown, form: RoleForm, companyId: number, editor: RequestUser) {
  const newName = form.name === undefined ? undefined : normalizeName(trimmedText(form.name));
  // An empty description becomes null and clears the stored one; undefined means that the form
  // does not mention it.
  const description = form.description === undefined ? undefined : trimmedText(form.description) || null;
  const chosen = extractPermissionPayload(form);
  if (newName === undefined && description === undefined && !chosen) {
    throw new HttpError(400, 'No valid fields to update');
  }
  const role = await requireChangeableRole(id, companyId, editor);
  // Includes defaults by name, which renaming would remove.
  const before = permissionsOf(role, await getPermissionRows());
  // Must run before any write. Holders are judged by the rights that their roles give now; once
  // administration rights are removed from this role, its holders might no longer count as
  // superior.
  const isOfSuperior = await hasSuperiorHolder(role, editor);
  const isRenamed = newName && newName !== role.name;
  if (isRenamed) {
    await requireMayRename(role, newName, editor);
    await replaceSharedRoleAssignments([role]);
  }
  // A chosen list wins. A mere rename passes on the names of the effective permissions, so
  // defaults of the old name become stored rows. Example: a role without stored rows that shows
  // three defaults keeps these three under its new name. Otherwise the value is false and the
  // permissions stay untouched.
  const wanted = chosen ?? (isRenamed && before.map(({ name }) => name));
  await role.save({ name: newName, description }).catch(rethrowAsHttpError);
  if (wanted) await replaceRolePermissions(role.role_id, companyId, wanted, editor, before);
  const changed = await getRole(role.role_id, companyId);
  // Compares effective permissions, so it needs the final state and follows the writes. Adding
  // rights to the role of a superior passes; only a lost one is refused.
  if (isOfSuperior && permissionsExcept(before, changed.permissions).length > 0) {
    throw new HttpError(403, 'Only somebody with the same rights can take rights from these people');
  }
  return changed;
}

/**
 * Roles named "admin" or "superadmin" keep their names whoever asks, because `countAdministrators`
 * finds administrators by these names. For other roles, the new name must meet the same conditions
 * as in `createRole`.
 */
async function requireMayRename({ name, company_id }: CompanyRole, newName: string, editor: RequestUser) {
  if (hasAdminRole([name])) throw new HttpError(400, `The role "${name}" cannot be renamed`);
  await requireMayUseRoleName(editor, newName);
  await requireFreeName(newName, company_id, 'Role name already exists');
}

/** Deletes a role that no user has. */
export async function deleteRole(id: unknown, companyId: number, editor: RequestUser) {
  const role = await requireChangeableRole(id, companyId, editor);
  // Has to come before the count, which looks only for the role's own id and would miss users
  // still linked through the shared role.
  await replaceSharedRoleAssignments([role]);
  if (await UserRole.count({ role_id: role.role_id })) {
    throw new HttpError(400, 'Cannot delete role that is assigned to users');
  }
  await role.destroy();
}

/** The company's users with this role. */
export async function getUsersWithRole(id: unknown, companyId: number) {
  // The keys can include a shared role that users of other companies hold too, hence the
  // additional condition on the user's company below.
  const role_id = roleKeysOf(await requireRole(id, companyId));
  const links = await UserRole.findAll({
    where: { role_id, 'user.company_id': companyId },
    include: { user: { without: ['password_hash', 'deleted_at'] } },
    order: { user_role_id: 'asc' },
  });
  return links.map(({ user, ...link }) => ({ ...user, UserRole: link }));
}

/**
 * Adds a role to those that the user already has, whereas `updateUser` replaces them. The editor
 * must be allowed both to give this role and to change this user, and cannot be the user without
 * having full access.
 */
export async function assignRoleToUser(
  userId: unknown,
  roleId: unknown,
  companyId: number,
  editor: RequestUser,
) {
  const { user_id } = await requireColleague(userId, companyId);
  // `deleteRole` takes the same lock before it counts holders, so the role cannot be deleted
  // between this line and the insert.
  const role = await requireRole(roleId, companyId, { lock: true });
  await requireMayAssignRole(editor, role.name);
  await requireMayChangeUser(editor, user_id);
  requireNotOwnRole(editor, user_id);
  // Checks all keys of the role, so a user who holds it through the shared role is also refused a
  // second link.
  if (await UserRole.count({ user_id, role_id: roleKeysOf(role) })) {
    throw new HttpError(400, 'User already has this role');
  }
  await UserRole.create({ user_id, role_id: role.role_id });
}

/**
 * The removal runs inside the guard, which counts administrators before and after it. Taking the
 * role from the last one therefore fails with an error after the link is deleted.
 */
export function removeRoleFromUser(userId: unknown, roleId: unknown, companyId: number, editor: RequestUser) {
  return guardLastAdministrator(companyId, async () => {
    const { user_id } = await requireColleague(userId, companyId);
    const role_id = roleKeysOf(await requireRole(roleId, companyId));
    await requireMayChangeUser(editor, user_id);
    requireNotOwnRole(editor, user_id);
    if (!(await UserRole.destroy({ user_id, role_id })))
      throw new HttpError(400, 'User does not have this role');
  });
}

/** The roles of a user. Shared roles of earlier versions are replaced by the company's own role with the same name. */
export async function getUserRoles(userId: unknown, company_id: number) {
  const { user_id } = await requireColleague(userId, company_id);
  const links = await UserRole.findAll({
    where: { user_id },
    include: { role: { include: WITH_PERMISSIONS } },
    order: { user_role_id: 'asc' },
  });
  const held = links.flatMap(({ role }) => role ?? []);
  const where = { company_id, name: held.map(({ name }) => name) };
  const own = await Role.findAll({ where, include: WITH_PERMISSIONS });
  const ownByName = new Map(own.map(role => [role.name, role]));
  // Keeps the order of the links, and keeps a held role that has no counterpart in the company.
  // Only the result changes; the stored links stay as they are.
  return withAllEffectivePermissions(held.map(role => ownByName.get(role.name) ?? role));
}

/**
 * Finds a role of the company, also by the id of the shared role that it replaces, since open pages may still show that
 * id. Lock it if the result depends on its users or permissions.
 */
async function requireRole(id: unknown, company_id: number, { lock = false } = {}) {
  // An unreadable id becomes 0, which is expected to match no role, so it ends in the same "Role
  // not found" as a role of another company.
  const key = readKey(id) ?? 0;
  const where = { company_id, or: [{ role_id: key }, { stands_for: key }] };
  return requireFound(await Role.findOne({ where, include: WITH_PERMISSIONS, lock }), 'Role not found');
}

async function requireChangeableRole(id: unknown, company_id: number, editor: RequestUser) {
  const role = await requireRole(id, company_id, { lock: true });
  await requireMayChangeRole(editor, role);
  return role;
}

async function requireColleague(userId: unknown, companyId: number) {
  return requireFound(await findCompanyRecord(User, userId, companyId), 'User not found');
}

/**
 * Expects a normalized name, as both callers pass it.
 */
async function requireFreeName(name: string, company_id: number | null, refusal: string) {
  if (await Role.count({ company_id, name })) throw new HttpError(400, refusal);
}

/** Ids or names of the chosen permissions; undefined if the form does not contain any. */
function extractPermissionPayload({ permission_ids, permissions }: RoleForm): unknown[] | undefined {
  if (permission_ids === undefined && permissions === undefined) return undefined;
  // If both fields are sent, `permission_ids` wins unless it is null. A single value becomes a
  // list: 5 gives [5], and [5, 6] stays [5, 6]. Null in both gives an empty list, which still
  // counts as a choice.
  return [permission_ids ?? permissions ?? []].flat();
}

/**
 * Replaces the permissions of a role. A role with full access always gets all. Editors can only add permissions that
 * they have themselves, but those that the role had before may stay.
 */
async function replaceRolePermissions(
  roleId: number,
  companyId: number,
  keysAndNames: readonly unknown[],
  editor: RequestUser,
  before: RoleRow['permissions'] = [],
) {
  // Reads the role again, so after a rename the new name decides about full access.
  const { name, permissions } = await requireRole(roleId, companyId);
  const keys = keysAndNames.flatMap(value => readKey(value) ?? []);
  const names = keysAndNames.filter(value => typeof value === 'string').map(text => text.trim());
  // Ids and names that match no permission are dropped without an error.
  const wanted = isFullAccessRole(name)
    ? await getPermissionRows()
    : await Permission.findAll({ where: { or: [{ permission_id: keys }, { name: names }] } });
  // With stored ids 1, 2, 3 and wanted ids 2, 3, 4, this removes 1 and adds 4; rows 2 and 3 are
  // not touched.
  const removed = permissionsExcept(permissions, wanted).map(({ permission_id }) => permission_id);
  const added = permissionsExcept(wanted, permissions);
  // Compares with the effective permissions from before, not just the stored rows. Defaults that a
  // rename turns into rows are thus exempt, even if the editor lacks them.
  await requireMayGivePermissions(editor, permissionsExcept(added, before));
  if (removed.length > 0) await RolePermission.destroy({ role_id: roleId, permission_id: removed });
  await RolePermission.createMany(added.map(({ permission_id }) => ({ role_id: roleId, permission_id })));
}

/**
 * Compares by id, because the lists come from different queries and do not share objects.
 */
function permissionsExcept(permissions: RoleRow['permissions'], others: RoleRow['permissions']) {
  const keys = new Set(others.map(({ permission_id }) => permission_id));
  return permissions.filter(({ permission_id }) => !keys.has(permission_id));
}

/** Compares letters before punctuation: "posRegisters.read" comes before "posRegisterSessions.read". */
const nameCollator = new Intl.Collator('en');

async function withAllEffectivePermissions<Row extends RoleRow>(roles: readonly Row[]) {
  // Loaded once for the whole list instead of once for each role.
  const rows = await getPermissionRows();
  return roles.map(role => withEffectivePermissions(role, rows));
}

/** Adds the effective permissions, which can differ from the stored ones. */
function withEffectivePermissions<Row extends RoleRow>(role: Row, rows: RoleRow['permissions']) {
  const permissions = permissionsOf(role, rows)
    .map(({ permission_id, name, description }) => ({
      permission_id,
      name,
      ...splitPermissionName(name),
      description,
    }))
    .toSorted((a, b) => nameCollator.compare(a.name, b.name));
  const is_full_access = isFullAccessRole(role.name);
  const { stands_for: _shared, ...shown } = role;
  return { ...shown, permissions, permissions_count: permissions.length, is_full_access };
}

/**
 * Full access ignores the stored rows and gives everything. Otherwise stored rows count, and the
 * defaults for the name apply only if there are none; a single stored row is enough to switch them
 * off.
 */
function permissionsOf({ name, permissions }: RoleRow, rows: RoleRow['permissions']) {
  if (isFullAccessRole(name)) return rows;
  if (permissions.length > 0) return permissions;
  const defaults = getRoleDefaultPermissionNames(name);
  return rows.filter(row => defaults.includes(row.name));
}
