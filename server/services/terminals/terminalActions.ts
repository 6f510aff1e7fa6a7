import { type Grant, isAllowedByGrants } from '../access/resourceAccessGrantService.ts';

/** Actions at a single terminal, each with the permissions that give access to its screens. One of them is enough. */
const POS_TERMINAL_ACTIONS = {
  'session.open': ['posRegisterSessions.create'],
  'session.close': ['posRegisterSessions.update'],
  'sale.credit.create': ['posOrders.create', 'posOrders.update', 'quotations.convert'],
  'cart.quantity.decrease': ['posOrders.create', 'posOrders.update', 'posAccounts.update'],
};

/** Operational cash actions at a terminal, each with the permission that decides for users without grants there. */
const OPERATIONAL_CASH_GLOBAL_PERMISSION_BY_ACTION = {
  'cycle.read': 'posOperationalCycles.read',
  'cycle.create': 'posOperationalCycles.create',
  'cycle.update': 'posOperationalCycles.update',
  'base.read': 'posCashBase.read',
  'inventory.read': 'posCashInventoryFund.read',
  'inventory.create': 'posCashInventoryFund.create',
  'profit.read': 'posCashProfitFund.read',
  'profit.create': 'posCashProfitFund.create',
  'movement.entry.create': 'posCashFundMovementEntries.create',
  'movement.exit.create': 'posCashFundMovementExits.create',
};

export type TerminalAction =
  keyof typeof POS_TERMINAL_ACTIONS | keyof typeof OPERATIONAL_CASH_GLOBAL_PERMISSION_BY_ACTION;

export type GrantKind = 'posTerminal' | 'operationalCashTerminal';

export const ACTIONS: Record<GrantKind, readonly string[]> = {
  posTerminal: Object.keys(POS_TERMINAL_ACTIONS),
  operationalCashTerminal: Object.keys(OPERATIONAL_CASH_GLOBAL_PERMISSION_BY_ACTION),
};

export const grantKindOf = (action: TerminalAction): GrantKind =>
  action in POS_TERMINAL_ACTIONS ? 'posTerminal' : 'operationalCashTerminal';

/** Everything that determines a user's actions at a terminal: roles, permissions and grants. */
export interface UserRights {
  isAdministrator: boolean;
  has: (resource: string, action: string) => boolean;
  grants: readonly Grant[];
}

const hasPermission = (has: UserRights['has'], permission: string) =>
  has(...(permission.split('.') as [string, string]));

/** Actions that roles and grants allow. */
export function allowedActions(
  kind: GrantKind,
  { isAdministrator, has, grants }: UserRights,
): readonly string[] {
  if (isAdministrator) return ACTIONS[kind];
  if (kind === 'operationalCashTerminal' && grants.length === 0) return cashActionsOfRoles(has);
  return ACTIONS[kind].filter(action => isAllowedByGrants(grants, action));
}

/** Operational cash actions that roles allow at every terminal. */
export const cashActionsOfRoles = (has: UserRights['has']) =>
  Object.entries(OPERATIONAL_CASH_GLOBAL_PERMISSION_BY_ACTION).flatMap(([action, permission]) =>
    hasPermission(has, permission) ? action : [],
  );

/** Actions that a user with access to the terminal can actually carry out. */
export const possibleActions = (kind: GrantKind, holder: UserRights) =>
  withDirections(allowedActions(kind, holder), holder.grants.length > 0);

/** Funds of the operational cash. */
export const FUNDS = ['inventory', 'profit'] as const;

const FUND_ACTIONS: readonly string[] = FUNDS.map(fund => `${fund}.create`);
const MOVEMENT_ACTIONS = ['movement.entry.create', 'movement.exit.create'];

/**
 * A fund movement requires the right for the fund and for its direction, entry or exit. Without a direction, the rights
 * for funds are removed. If grants name a fund but no direction, they allow both directions.
 */
function withDirections(actions: readonly string[], isConfigured: boolean): readonly string[] {
  if (MOVEMENT_ACTIONS.some(action => actions.includes(action))) return actions;
  if (!FUND_ACTIONS.some(action => actions.includes(action))) return actions;
  return isConfigured
    ? [...actions, ...MOVEMENT_ACTIONS]
    : actions.filter(action => !FUND_ACTIONS.includes(action));
}

/** A user of the company with the rights at one terminal. */
export interface Member extends UserRights {
  reaches: boolean;
}

const reachedActions = (kind: GrantKind, member: Member) =>
  member.reaches ? possibleActions(kind, member) : [];

/**
 * Actions that the member can carry out at the terminal, and those that grants at this terminal cannot change
 * (`fixed`).
 */
export function accessOf(kind: GrantKind, member: Member) {
  const permissionsByAction: Record<string, string[]> = POS_TERMINAL_ACTIONS;
  const isOpen = (action: string) =>
    (permissionsByAction[action] ?? ['posOperationalCycles.read']).some(permission =>
      hasPermission(member.has, permission),
    );
  const allowedEverywhere = member.grants.filter(grant => grant.resource_id === 0 && grant.is_allowed);
  const named = allowedEverywhere.map(({ action }) => action);
  const settled = withDirections(named, true);
  return {
    actions: reachedActions(kind, member).filter(isOpen),
    fixed: ACTIONS[kind].filter(
      action => member.isAdministrator || !isOpen(action) || settled.includes(action),
    ),
  };
}

interface Choice {
  action: string;
  is_allowed: boolean;
}

/** Actions that the terminal allows to the member after these choices. All other actions stay unchanged. */
export function actionsAfterChoices(
  choices: readonly Choice[],
  kind: GrantKind,
  member: Member,
): readonly string[] {
  const before = reachedActions(kind, member);
  const chosen = new Map(choices.map(({ action, is_allowed }) => [action, is_allowed]));
  const after = ACTIONS[kind].filter(action => chosen.get(action) ?? before.includes(action));
  return withDirections(after, !MOVEMENT_ACTIONS.some(action => chosen.get(action) === false));
}
