import {
  ACTIONS,
  allowedActions,
  FUND_ACTIONS,
  type GrantKind,
  type Holder,
  MOVEMENT_ACTIONS,
  openMovements,
} from './terminalAccessService.ts';

/** What leads to an action: whose roles hold none of these cannot do it, whatever the terminal allows. */
const ROADS: Record<string, Parameters<Holder['has']>[]> = {
  'session.open': [['posRegisterSessions', 'create']],
  'session.close': [['posRegisterSessions', 'update']],
  'sale.credit.create': [
    ['posOrders', 'create'],
    ['posOrders', 'update'],
    ['quotations', 'convert'],
  ],
  'cart.quantity.decrease': [
    ['posOrders', 'create'],
    ['posOrders', 'update'],
    ['posAccounts', 'update'],
  ],
};
const ROADS_TO_CASH: (typeof ROADS)[string] = [['posOperationalCycles', 'read']];

/** Somebody of the company, as a terminal sees her. */
export interface Member extends Holder {
  reaches: boolean;
}

interface Choice {
  action: string;
  is_allowed: boolean;
}

/** What the member can do at the terminal, and which of it nothing chosen there would change. */
export function accessOf(kind: GrantKind, member: Member) {
  const isOpen = (action: string) => (ROADS[action] ?? ROADS_TO_CASH).some(road => member.has(...road));
  const allowedEverywhere = member.grants.flatMap(({ resource_id, action, is_allowed }) =>
    resource_id === 0 && is_allowed ? action : [],
  );
  const settled = withMovements(allowedEverywhere, true);
  return {
    actions: allowedTo(kind, member).filter(isOpen),
    fixed: ACTIONS[kind].filter(
      action => member.isAdministrator || !isOpen(action) || settled.includes(action),
    ),
  };
}

/** What the terminal allows to the member once these choices are made and everything else has stayed. */
export function allowedAfter(choices: readonly Choice[], kind: GrantKind, member: Member): readonly string[] {
  const before = allowedTo(kind, member);
  const chosen = new Map(choices.map(({ action, is_allowed }) => [action, is_allowed]));
  const after = ACTIONS[kind].filter(action => chosen.get(action) ?? before.includes(action));
  return withMovements(after, !MOVEMENT_ACTIONS.some(action => chosen.get(action) === false));
}

const allowedTo = (kind: GrantKind, member: Member) =>
  member.reaches ? withMovements(allowedActions(kind, member), member.grants.length > 0) : [];

/** Money moves with a fund and as an entry or an exit: whoever may book neither of these moves no fund. */
function withMovements(actions: readonly string[], isConfigured: boolean): readonly string[] {
  const movements = openMovements(actions, isConfigured);
  if (movements.length === 0) return actions.filter(action => !FUND_ACTIONS.includes(action));
  return FUND_ACTIONS.some(fund => actions.includes(fund))
    ? [...new Set([...actions, ...movements])]
    : actions;
}
