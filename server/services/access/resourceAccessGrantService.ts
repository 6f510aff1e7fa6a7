import { HttpError } from '../../lib/errors.ts';
import { ResourceAccessGrant } from '../../model/access/resourceAccessGrant.ts';
import { User } from '../../model/access/user.ts';
import { readKey, readText } from '../../utils/input.ts';
import { notDeleted } from '../deletedRecords.ts';
import type { RequestUser } from './requestUser.ts';

/** Marks a user as configured, even without any allowed action. */
export const CONFIG_MARKER_ACTION = '__configured';

/** One record, or all records of the type if `resource_id` is 0. */
interface GrantScope {
  company_id?: number | null | undefined;
  resource_type: string;
  resource_id?: unknown;
}

const WITH_USER = {
  user: {
    columns: ['user_id', 'username', 'full_name', 'email'],
    include: { roles: { columns: ['role_id', 'name', 'description'] } },
  },
} as const;

/**
 * Allowed actions of each configured user in exactly this scope. Deleted users and users of other companies are left
 * out.
 */
export async function getGrantMap(scope: GrantScope) {
  const where = normalizeScope(scope);
  if (!where) return [];
  const rows = await ResourceAccessGrant.findAll({
    where: { ...where, 'user.and': [activeUsersOf(where)] },
    include: WITH_USER,
    order: { user_id: 'asc', action: 'asc' },
  });
  return [...Map.groupBy(rows, grant => grant.user_id)].map(([user_id, grants]) => ({
    user_id,
    user: grants[0]?.user ?? null,
    actions: grants
      .filter(grant => grant.is_allowed && grant.action !== CONFIG_MARKER_ACTION)
      .map(grant => grant.action),
  }));
}

const activeUsersOf = ({ company_id }: { company_id: number }) => ({ company_id, ...notDeleted(User) });

/** Replaces the grants in this scope, of all users or only of `userIds`. Users without grants are not restricted. */
export async function replaceGrants(
  scope: GrantScope,
  grants: unknown,
  createdBy: number | null = null,
  userIds?: readonly number[],
) {
  const where = normalizeScope(scope);
  if (!where) throw new HttpError(400, 'company_id y resource_type son obligatorios');
  const given = readGrants(grants);
  const known = { ...activeUsersOf(where), user_id: given.map(({ user_id }) => user_id) };
  const people = await User.findAll({ where: known, columns: ['user_id'] });
  const colleagues = new Set(people.map(({ user_id }) => user_id));
  const rows = given
    .filter(({ user_id }) => colleagues.has(user_id))
    .map(grant => ({ ...where, ...grant, created_by: createdBy }));
  await ResourceAccessGrant.destroy({ ...where, ...(userIds && { user_id: userIds }) });
  await ResourceAccessGrant.createMany(rows);
  return getGrantMap(scope);
}

function readGrants(grants: unknown) {
  const entries: { user_id?: unknown; actions?: unknown }[] = Array.isArray(grants)
    ? grants.filter(Boolean)
    : [];
  return entries.flatMap(entry => {
    const user_id = readKey(entry.user_id);
    if (!user_id) return [];
    const given: unknown[] = Array.isArray(entry.actions) ? entry.actions : [];
    const actions = given.map(action => readText(action)?.trim() ?? '');
    const named = actions.filter(action => action && action !== CONFIG_MARKER_ACTION);
    return [CONFIG_MARKER_ACTION, ...named].map(action => ({ user_id, action }));
  });
}

export interface Grant {
  /** Record id, or 0 for all records of the type. */
  resource_id: number;
  action: string;
  is_allowed: boolean;
}

/** True if the grants include the action, or if there are none: then the user is not restricted. */
export const isAllowedByGrants = (grants: readonly Grant[], action: string) =>
  grants.length === 0 || grants.some(grant => grant.action === action && grant.is_allowed);

/** Grants of a user for the record and for all records of its type. Undefined if user, company or type is missing. */
export async function findUserGrants({ user_id, company_id }: RequestUser, scope: GrantScope) {
  const where = normalizeScope({ ...scope, company_id: scope.company_id ?? company_id });
  if (!where || !user_id) return undefined;
  return ResourceAccessGrant.findAll({
    where: { ...where, resource_id: [0, where.resource_id], user_id },
    columns: ['resource_id', 'action', 'is_allowed'],
  });
}

function normalizeScope({ company_id, resource_type, resource_id }: GrantScope) {
  const type = resource_type.trim();
  if (!company_id || !type) return undefined;
  return { company_id, resource_type: type, resource_id: readKey(resource_id) ?? 0 };
}
