import { HttpError } from '../../lib/errors.ts';
import { ResourceAccessGrant } from '../../model/access/resourceAccessGrant.ts';
import { User } from '../../model/access/user.ts';
import { readKey, readText } from '../../utils/input.ts';
import { notDeleted } from '../deletedRecords.ts';
import type { RequestUser } from './requestUser.ts';

/** Marks a user as configured, also one who may do nothing. */
export const CONFIG_MARKER_ACTION = '__configured';

/** One record of a kind, or every record of it when `resource_id` is 0. */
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

/** What each configured user may do in exactly this scope. Those of other companies, and deleted ones, have no part in it. */
export async function getGrantMap(scope: GrantScope) {
  const where = normalizeScope(scope);
  if (!where) return [];
  const rows = await ResourceAccessGrant.findAll({
    where: { ...where, 'user.and': [colleaguesIn(where)] },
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

const colleaguesIn = ({ company_id }: { company_id: number }) => ({ company_id, ...notDeleted(User) });

/** Replaces what everybody, or only these users, may do in this scope. Who is left out is unrestricted there again. */
export async function replaceGrants(
  scope: GrantScope,
  grants: unknown,
  createdBy: number | null = null,
  userIds?: readonly number[],
) {
  const where = normalizeScope(scope);
  if (!where) throw new HttpError(400, 'company_id y resource_type son obligatorios');
  const given = readGrants(grants);
  const known = { ...colleaguesIn(where), user_id: given.map(({ user_id }) => user_id) };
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
  /** The record, or 0 for every record of its kind. */
  resource_id: number;
  action: string;
  is_allowed: boolean;
}

/** Whether the grants of one user leave room for the action; without any of them everything is allowed. */
export const allows = (grants: readonly Grant[], action: string) =>
  grants.length === 0 || grants.some(grant => grant.action === action && grant.is_allowed);

/** The user's rows for the record and for all of its kind; nothing when it is not clear whose or which. */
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
