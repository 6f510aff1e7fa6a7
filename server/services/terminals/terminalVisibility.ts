import { not } from '../../lib/model/conditions.ts';
import { ResourceAccessGrant } from '../../model/access/resourceAccessGrant.ts';
import { UserRole } from '../../model/access/userRole.ts';
import { PosTerminal } from '../../model/sales/posTerminal.ts';
import { readKey } from '../../utils/input.ts';
import { hasPermission, loadPermissionCheck } from '../access/permissionService.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { CONFIG_MARKER_ACTION } from '../access/resourceAccessGrantService.ts';
import { notDeleted } from '../deletedRecords.ts';

/** Condition for grants that give access to a terminal at another location. */
const ACCESS_GRANTS = {
  resource_type: ['posTerminal', 'operationalCashTerminal'],
  action: not(CONFIG_MARKER_ACTION),
  is_allowed: true,
  gives_access: true,
};

/** Condition for the terminals that a user has access to and can select. */
export async function visibleTerminalsCondition(user: RequestUser, location?: unknown) {
  return { ...(await accessibleTerminalsCondition(user, location)), ...notDeleted(PosTerminal) };
}

/**
 * Condition for all terminals of the company, or for those at the user's locations and those with a grant. It includes
 * deleted terminals, whose records can still be read.
 */
export async function accessibleTerminalsCondition(user: RequestUser, location?: unknown) {
  const { user_id, company_id } = user;
  const location_id = readKey(location);
  const ofCompany = { 'location.company_id': company_id };
  if (await hasPermission(user, 'posTerminals', 'readAll')) return { ...ofCompany, location_id };
  const roles = await UserRole.findAll({ where: { ...ofCompany, user_id, location_id } });
  const grants = await ResourceAccessGrant.findAll({
    where: { ...ACCESS_GRANTS, company_id, user_id },
    columns: ['resource_id'],
  });
  const works = { location_id: roles.flatMap(role => role.location_id ?? []) };
  return { ...ofCompany, or: [works, { terminal_id: grants.map(grant => grant.resource_id) }] };
}

/** True if the user has access to the terminal. */
export const canUserAccessTerminal = async (
  user: RequestUser,
  terminal: unknown,
  among = visibleTerminalsCondition,
) => (await PosTerminal.count({ and: [await among(user), { terminal_id: readKey(terminal) ?? 0 }] })) > 0;

/**
 * Limits a terminal filter to terminals whose figures the user may see. An empty list means no limit: users without
 * permissions for terminals, such as accountants, see all of them.
 */
export async function limitToAccessibleTerminals(wanted: readonly number[], user: RequestUser) {
  const isAllowed = await loadPermissionCheck(user);
  if (isAllowed('posTerminals', 'readAll') || !isAllowed('posTerminals', 'read')) return [...wanted];
  const terminals = await PosTerminal.findAll({
    where: await accessibleTerminalsCondition(user),
    columns: ['terminal_id'],
  });
  const visible = terminals.map(({ terminal_id }) => terminal_id);
  const limited = wanted.length > 0 ? visible.filter(id => wanted.includes(id)) : visible;
  // No terminal has the key 0, so the filter matches nothing.
  return limited.length > 0 ? limited : [0];
}

/** Users with access to a terminal: those who work at its location, and those with a grant. */
export async function findTerminalUsers(terminal_id: number, company_id: number) {
  const terminal = await PosTerminal.findByKey(terminal_id);
  const working = await UserRole.findAll({ where: { location_id: terminal?.location_id ?? 0 } });
  const granted = await ResourceAccessGrant.findAll({
    where: { ...ACCESS_GRANTS, company_id, resource_id: terminal_id },
    columns: ['user_id', 'resource_type'],
  });
  return {
    working: new Set(working.map(({ user_id }) => user_id)),
    invited: Map.groupBy(granted, ({ user_id }) => user_id),
  };
}
