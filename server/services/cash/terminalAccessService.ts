/*
 * Decides what a user may do at one terminal and at its operational cash, and reads and replaces
 * the grants behind those decisions. For a POS terminal the grants alone count. For operational
 * cash they count once hasScopedConfiguration reports some for the user; until then the
 * permissions of the user's roles decide. The ensure functions throw a 403, while the operational
 * cash checks return a boolean. Grant lookups and replacements share the scope built by scopeOf.
 */
import type { Request } from 'express';
import { HttpError } from '../../lib/errors.ts';
import type { RequestUser } from '../../middleware/authenticate.ts';
import { User } from '../../model/access/user.ts';
import { readKey } from '../../utils/input.ts';
import { hasPermission } from '../access/permissionService.ts';
import {
  getGrantMap,
  hasScopedAction,
  hasScopedConfiguration,
  replaceGrants,
} from '../access/resourceAccessGrantService.ts';
import { canUserAccessTerminal } from '../sales/terminalVisibility.ts';

/** What a user may do at a single terminal, besides what the user's roles allow everywhere. */
const POS_TERMINAL_ACTIONS = [
  'session.open',
  'session.close',
  'sale.credit.create',
  'cart.quantity.decrease',
] as const;

/** The same for its operational cash; each with the permission that counts for a user without grants there. */
const OPERATIONAL_CASH_GLOBAL_PERMISSION_BY_ACTION: Record<string, [resource: string, action: string]> = {
  'cycle.read': ['posOperationalCycles', 'read'],
  'cycle.create': ['posOperationalCycles', 'create'],
  'cycle.update': ['posOperationalCycles', 'update'],
  'base.read': ['posCashBase', 'read'],
  'inventory.read': ['posCashInventoryFund', 'read'],
  'inventory.create': ['posCashInventoryFund', 'create'],
  'profit.read': ['posCashProfitFund', 'read'],
  'profit.create': ['posCashProfitFund', 'create'],
  'movement.entry.create': ['posCashFundMovementEntries', 'create'],
  'movement.exit.create': ['posCashFundMovementExits', 'create'],
};

export type GrantKind = 'posTerminal' | 'operationalCashTerminal';

/**
 * Checks and replacements must build their scope here, so that a terminal given as unknown input
 * goes through the same readKey conversion in both.
 */
export const scopeOf = (resource_type: GrantKind, company_id: number, terminal: unknown) => ({
  company_id,
  resource_type,
  resource_id: readKey(terminal),
});

/** Refuses a terminal that the user does not reach. Without one there is nothing to refuse. */
export async function ensureTerminalAccess({ user }: Request, terminal: unknown, companyId: number) {
  // The text '0' is truthy, so the numeric comparison is needed to treat it like a missing
  // terminal.
  if (!terminal || Number(terminal) === 0) return;
  if (await canUserAccessTerminal(user, terminal, companyId)) return;
  throw new HttpError(403, 'No tienes permiso para operar este punto de venta');
}

export async function ensurePosTerminalAction(
  request: Request,
  terminal: unknown,
  action: (typeof POS_TERMINAL_ACTIONS)[number],
  companyId: number,
) {
  // A missing terminal passes this first check, so the grant check below then decides alone.
  await ensureTerminalAccess(request, terminal, companyId);
  if (await hasScopedAction(request.user, scopeOf('posTerminal', companyId, terminal), action)) return;
  throw new HttpError(403, 'No tienes permiso para realizar esta acción en esta terminal');
}

/** The actions of a kind that the user may do at the terminal, in their usual order. */
export async function getAccessActions(
  { user }: Request,
  kind: GrantKind,
  terminal: unknown,
  companyId: number,
) {
  const scope = scopeOf(kind, companyId, terminal);
  const isPosTerminal = kind === 'posTerminal';
  const actions = isPosTerminal
    ? POS_TERMINAL_ACTIONS
    : Object.keys(OPERATIONAL_CASH_GLOBAL_PERMISSION_BY_ACTION);
  // For a POS terminal the configuration is not looked up: hasRolePermission knows only
  // operational cash actions and would answer false for 'session.open'.
  const byGrants = isPosTerminal || (await hasScopedConfiguration(user, scope));
  const allowed: string[] = [];
  for (const action of actions) {
    const isAllowed = byGrants
      ? await hasScopedAction(user, scope, action)
      : await hasRolePermission(user, action);
    if (isAllowed) allowed.push(action);
  }
  return allowed;
}

export async function hasRolePermission({ roles }: RequestUser, action: string): Promise<boolean> {
  // An action that the table lacks leaves both names undefined, and the result is false without a
  // call to hasPermission.
  const [resource, permission] = OPERATIONAL_CASH_GLOBAL_PERMISSION_BY_ACTION[action] ?? [];
  return Boolean(resource && permission && (await hasPermission(roles, resource, permission)));
}

export async function userCanUseOperationalCashAction(
  { user }: Request,
  companyId: number,
  terminal: unknown,
  action: string,
): Promise<boolean> {
  const scope = scopeOf('operationalCashTerminal', companyId, terminal);
  // Grants replace the role permissions here and do not add to them: a user whose roles allow
  // 'cycle.read' is refused it if the grants at this terminal cover only 'base.read'.
  if (await hasScopedConfiguration(user, scope)) return hasScopedAction(user, scope, action);
  return hasRolePermission(user, action);
}

/** What each user of the company may do at the terminal. */
export async function listTerminalGrants(kind: GrantKind, terminal: number, companyId: number) {
  const grants = await getGrantMap(scopeOf(kind, companyId, terminal));
  const own = await findColleagues(grants, companyId);
  return grants.filter(({ user_id }) => own.has(user_id));
}

/** Replaces the grants of a terminal. Users of other companies are passed over. */
export async function replaceTerminalGrants(
  kind: GrantKind,
  { terminal, grants }: { terminal: number; grants: unknown },
  user: RequestUser,
  companyId: number,
) {
  // Anything but an array counts as an empty list, and empty entries are dropped because reading
  // user_id from null would throw.
  const entries: { user_id?: unknown }[] = Array.isArray(grants) ? grants.filter(Boolean) : [];
  const own = await findColleagues(entries, companyId);
  // An entry without a readable key is looked up as 0, since findColleagues left it out of its
  // query.
  const kept = entries.filter(({ user_id }) => own.has(readKey(user_id) ?? 0));
  return replaceGrants(scopeOf(kind, companyId, terminal), kept, user.user_id);
}

async function findColleagues(
  entries: readonly { user_id?: unknown }[],
  company_id: number,
): Promise<Set<number>> {
  // The empty array makes flatMap drop an unreadable key: 5, none and 7 become [5, 7].
  const keys = entries.flatMap(({ user_id }) => readKey(user_id) ?? []);
  const users = await User.findAll({ where: { company_id, user_id: keys }, columns: ['user_id'] });
  return new Set(users.map(user => user.user_id));
}
