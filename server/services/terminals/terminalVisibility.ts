import { not } from '../../lib/model/conditions.ts';
import { ResourceAccessGrant } from '../../model/access/resourceAccessGrant.ts';
import { UserRole } from '../../model/access/userRole.ts';
import { PosTerminal } from '../../model/sales/posTerminal.ts';
import { readKey } from '../../utils/input.ts';
import { hasPermission, readPermissions } from '../access/permissionService.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { CONFIG_MARKER_ACTION } from '../access/resourceAccessGrantService.ts';
import { notDeleted } from '../deletedRecords.ts';

/** The grants that open a terminal to a user who works elsewhere. */
const LETTING_IN = {
  resource_type: ['posTerminal', 'operationalCashTerminal'],
  action: not(CONFIG_MARKER_ACTION),
  is_allowed: true,
  gives_access: true,
};

/** The terminals that a user sees, and can choose from. */
export async function visibleTerminals(user: RequestUser, location?: unknown) {
  return { ...(await reachedTerminals(user, location)), ...notDeleted(PosTerminal) };
}

/**
 * All of the company, or those at the locations where the user works and those where anything was granted to the user.
 * Some may have been deleted since: what was done there can still be read.
 */
export async function reachedTerminals(user: RequestUser, location?: unknown) {
  const { user_id, company_id } = user;
  const location_id = readKey(location);
  const ofCompany = { 'location.company_id': company_id };
  if (await hasPermission(user, 'posTerminals', 'readAll')) return { ...ofCompany, location_id };
  const roles = await UserRole.findAll({ where: { ...ofCompany, user_id, location_id } });
  const grants = await ResourceAccessGrant.findAll({
    where: { ...LETTING_IN, company_id, user_id },
    columns: ['resource_id'],
  });
  const works = { location_id: roles.flatMap(role => role.location_id ?? []) };
  return { ...ofCompany, or: [works, { terminal_id: grants.map(grant => grant.resource_id) }] };
}

/** Whether a terminal is among those. */
export const canUserAccessTerminal = async (user: RequestUser, terminal: unknown, among = visibleTerminals) =>
  (await PosTerminal.count({ and: [await among(user), { terminal_id: readKey(terminal) ?? 0 }] })) > 0;

/**
 * Of the terminals that somebody asks about, those whose figures she may see. An empty list limits nothing: whoever has
 * nothing to do with terminals keeps the books, and sees them all.
 */
export async function limitTerminals(wanted: readonly number[], user: RequestUser) {
  const isAllowed = await readPermissions(user);
  if (isAllowed('posTerminals', 'readAll') || !isAllowed('posTerminals', 'read')) return [...wanted];
  const terminals = await PosTerminal.findAll({
    where: await reachedTerminals(user),
    columns: ['terminal_id'],
  });
  const visible = terminals.map(({ terminal_id }) => terminal_id);
  const limited = wanted.length > 0 ? visible.filter(id => wanted.includes(id)) : visible;
  // No terminal has the key 0.
  return limited.length > 0 ? limited : [0];
}

/** The other way round: who works at the location of a terminal, and to whom else it was opened. */
export async function usersAt(terminal_id: number, company_id: number) {
  const terminal = await PosTerminal.findByKey(terminal_id);
  const working = await UserRole.findAll({ where: { location_id: terminal?.location_id ?? 0 } });
  const granted = await ResourceAccessGrant.findAll({
    where: { ...LETTING_IN, company_id, resource_id: terminal_id },
    columns: ['user_id', 'resource_type'],
  });
  return {
    working: new Set(working.map(({ user_id }) => user_id)),
    invited: Map.groupBy(granted, ({ user_id }) => user_id),
  };
}
