import { db } from '../../lib/database.ts';
import { HttpError } from '../../lib/errors.ts';
import { ResourceAccessGrant } from '../../model/access/resourceAccessGrant.ts';
import { readKey, readText } from '../../utils/input.ts';
import { isFullAccessRole } from './permissionService.ts';

/** Marks a user as configured, also one who may do nothing. */
export const CONFIG_MARKER_ACTION = '__configured';

/** One record of a kind, or every record of it when `resource_id` is 0. */
export interface GrantScope {
  company_id?: number | null | undefined;
  resource_type: string;
  resource_id?: unknown;
}

export interface GrantedUser {
  user_id: number;
  company_id?: number | null;
  roles: readonly string[];
}

const WITH_USER = {
  user: {
    columns: ['user_id', 'username', 'full_name', 'email'],
    include: { roles: { columns: ['role_id', 'name', 'description'] } },
  },
} as const;

/** The rows of exactly this scope, those of the marker too. */
export async function listGrants(scope: GrantScope) {
  const where = normalizeScope(scope);
  if (!where) return [];
  return ResourceAccessGrant.findAll({ where, include: WITH_USER, order: { user_id: 'asc', action: 'asc' } });
}

/** What each configured user may do in this scope. */
export async function getGrantMap(scope: GrantScope) {
  const byUser = Map.groupBy(await listGrants(scope), grant => grant.user_id);
  return [...byUser].map(([user_id, grants]) => ({
    user_id,
    user: grants[0]?.user ?? null,
    actions: grants
      .filter(grant => grant.is_allowed && grant.action !== CONFIG_MARKER_ACTION)
      .map(grant => grant.action),
  }));
}

/** Replaces what everybody, or only these users, may do in this scope. Who is left out is unrestricted there again. */
export async function replaceGrants(
  scope: GrantScope,
  grants: unknown,
  createdBy: number | null = null,
  userIds?: readonly number[],
) {
  const where = normalizeScope(scope);
  if (!where) throw new HttpError(400, 'company_id y resource_type son obligatorios');
  const rows = readGrants(grants).map(grant => ({ ...where, ...grant, created_by: createdBy }));
  await db.transaction(async () => {
    await ResourceAccessGrant.destroy({ ...where, ...(userIds && { user_id: userIds }) });
    await ResourceAccessGrant.createMany(rows);
  });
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

/** Those of the actions that the user may do there. Who was never configured may do everything. */
export async function filterScopedActions(
  user: GrantedUser,
  scope: GrantScope,
  actions: readonly string[],
): Promise<string[]> {
  if (user.roles.some(isFullAccessRole)) return [...actions];
  const grants = await findUserGrants(user, scope);
  if (!grants) return [];
  return actions.filter(action => {
    const wanted = action.trim();
    return wanted !== '' && allows(grants, wanted);
  });
}

/** Whether the grants of one user leave room for the action; without any of them everything is allowed. */
export const allows = (grants: readonly { action: string; is_allowed: boolean }[], action: string) =>
  grants.length === 0 || grants.some(grant => grant.action === action && grant.is_allowed);

export async function hasScopedAction(user: GrantedUser, scope: GrantScope, action: string) {
  return (await filterScopedActions(user, scope, [action])).length > 0;
}

/** Whether anything was ever configured for the user there. */
export async function hasScopedConfiguration(user: GrantedUser, scope: GrantScope): Promise<boolean> {
  const grants = await findUserGrants(user, scope);
  return grants !== undefined && grants.length > 0;
}

/** The user's rows for the record and for all of its kind; nothing when it is not clear whose or which. */
async function findUserGrants({ user_id, company_id }: GrantedUser, scope: GrantScope) {
  const where = normalizeScope({ ...scope, company_id: scope.company_id ?? company_id });
  if (!where || !user_id) return undefined;
  return ResourceAccessGrant.findAll({
    where: { ...where, resource_id: [0, where.resource_id], user_id },
    columns: ['action', 'is_allowed'],
  });
}

function normalizeScope({ company_id, resource_type, resource_id }: GrantScope) {
  const type = resource_type.trim();
  if (!company_id || !type) return undefined;
  return { company_id, resource_type: type, resource_id: readKey(resource_id) ?? 0 };
}
