import { allows, type Grant } from '../access/resourceAccessGrantService.ts';

/** What somebody may do at a single terminal, with the permissions that lead to it. */
const POS_TERMINAL_ACTIONS = {
  'session.open': ['posRegisterSessions.create'],
  'session.close': ['posRegisterSessions.update'],
  'sale.credit.create': ['posOrders.create', 'posOrders.update', 'quotations.convert'],
  'cart.quantity.decrease': ['posOrders.create', 'posOrders.update', 'posAccounts.update'],
};

/** The same for its operational cash, with the permission that counts for a user without grants there. */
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

export const kindOf = (action: TerminalAction): GrantKind =>
  action in POS_TERMINAL_ACTIONS ? 'posTerminal' : 'operationalCashTerminal';

/** What decides what somebody may do at a terminal: her roles, and what was chosen for her there. */
export interface Holder {
  isAdministrator: boolean;
  has: (resource: string, action: string) => boolean;
  grants: readonly Grant[];
}

const holds = (has: Holder['has'], permission: string) => has(...(permission.split('.') as [string, string]));

/** What her roles and her grants name. */
export function allowedActions(kind: GrantKind, { isAdministrator, has, grants }: Holder): readonly string[] {
  if (isAdministrator) return ACTIONS[kind];
  if (kind === 'operationalCashTerminal' && grants.length === 0) return actionsOfRoles(has);
  return ACTIONS[kind].filter(action => allows(grants, action));
}

/** What roles allow with the operational cash of every terminal. */
export const actionsOfRoles = (has: Holder['has']) =>
  Object.entries(OPERATIONAL_CASH_GLOBAL_PERMISSION_BY_ACTION).flatMap(([action, permission]) =>
    holds(has, permission) ? action : [],
  );

/** What that comes to, for somebody who reaches the terminal. */
export const possibleActions = (kind: GrantKind, holder: Holder) =>
  withMovements(allowedActions(kind, holder), holder.grants.length > 0);

/** Whose money the operational cash holds. */
export const FUNDS = ['inventory', 'profit'] as const;

const FUND_ACTIONS: readonly string[] = FUNDS.map(fund => `${fund}.create`);
const MOVEMENT_ACTIONS = ['movement.entry.create', 'movement.exit.create'];

/**
 * Money moves with a fund and as an entry or an exit: whoever may book neither of these moves no fund. Grants that speak
 * of neither leave both to who may book into a fund.
 */
function withMovements(actions: readonly string[], isConfigured: boolean): readonly string[] {
  if (MOVEMENT_ACTIONS.some(action => actions.includes(action))) return actions;
  if (!FUND_ACTIONS.some(action => actions.includes(action))) return actions;
  return isConfigured
    ? [...actions, ...MOVEMENT_ACTIONS]
    : actions.filter(action => !FUND_ACTIONS.includes(action));
}

/** Somebody of the company, as a terminal sees her. */
export interface Member extends Holder {
  reaches: boolean;
}

const reachedActions = (kind: GrantKind, member: Member) =>
  member.reaches ? possibleActions(kind, member) : [];

/** What the member can do at the terminal, and which of it nothing chosen there would change. */
export function accessOf(kind: GrantKind, member: Member) {
  const roads: Record<string, string[]> = POS_TERMINAL_ACTIONS;
  const isOpen = (action: string) =>
    (roads[action] ?? ['posOperationalCycles.read']).some(permission => holds(member.has, permission));
  const allowedEverywhere = member.grants.filter(grant => grant.resource_id === 0 && grant.is_allowed);
  const named = allowedEverywhere.map(({ action }) => action);
  const settled = withMovements(named, true);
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

/** What the terminal allows to the member once these choices are made and everything else has stayed. */
export function allowedAfter(choices: readonly Choice[], kind: GrantKind, member: Member): readonly string[] {
  const before = reachedActions(kind, member);
  const chosen = new Map(choices.map(({ action, is_allowed }) => [action, is_allowed]));
  const after = ACTIONS[kind].filter(action => chosen.get(action) ?? before.includes(action));
  return withMovements(after, !MOVEMENT_ACTIONS.some(action => chosen.get(action) === false));
}
