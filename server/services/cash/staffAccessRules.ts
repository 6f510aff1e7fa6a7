import { allows, CONFIG_MARKER_ACTION } from '../access/resourceAccessGrantService.ts';
import {
  type GrantKind,
  OPERATIONAL_CASH_GLOBAL_PERMISSION_BY_ACTION,
  POS_TERMINAL_ACTIONS,
  type PosTerminalAction,
} from './terminalAccessService.ts';

type Permission = [resource: string, action: string];

/** Something that can be allowed to one person at one terminal. */
interface Offer {
  action: string;
  /** What leads there: whose roles hold none of these cannot do it, whatever is allowed at the terminal. */
  roads: Permission[];
  /** Allows it while nothing was chosen for the person there; an offer without it is allowed until then. */
  usual?: Permission;
}

const ROADS: Record<PosTerminalAction, Permission[]> = {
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

const OFFERS: Record<GrantKind, Offer[]> = {
  posTerminal: POS_TERMINAL_ACTIONS.map(action => ({ action, roads: ROADS[action] })),
  operationalCashTerminal: Object.entries(OPERATIONAL_CASH_GLOBAL_PERMISSION_BY_ACTION).map(
    ([action, usual]) => ({ action, roads: [['posOperationalCycles', 'read']], usual }),
  ),
};

const actionsOf = (kind: GrantKind) => OFFERS[kind].map(({ action }) => action);

interface Choice {
  action: string;
  is_allowed: boolean;
}

interface Grant extends Choice {
  resource_type: string;
  /** The terminal, or 0 for all of them. */
  resource_id: number;
}

/** Somebody of the company, with all that decides what she can do at one terminal. */
interface Member {
  terminal: number;
  isAdministrator: boolean;
  has: (...permission: Permission) => boolean;
  worksHere: boolean;
  /** What was chosen for her here and everywhere, of both kinds. */
  grants: readonly Grant[];
}

/** What the member can do at the terminal, and which of it nothing chosen there would change. */
export function accessOf(kind: GrantKind, member: Member) {
  const all = actionsOf(kind);
  const [least, most] = [[], all].map(chosen => possibleTo(kind, choosing(chosen, kind, member)));
  const fixed = all.filter(action => least?.includes(action) === most?.includes(action));
  return { actions: possibleTo(kind, member), fixed };
}

/** The member if exactly these actions were chosen for her at the terminal. */
function choosing(actions: string[], resource_type: GrantKind, member: Member): Member {
  const others = member.grants.filter(
    grant => grant.resource_type !== resource_type || grant.resource_id === 0,
  );
  const chosen = [CONFIG_MARKER_ACTION, ...actions].map(action => ({ action, is_allowed: true }));
  const grants = chosen.map(choice => ({ ...choice, resource_type, resource_id: member.terminal }));
  return { ...member, grants: [...others, ...grants] };
}

function possibleTo(kind: GrantKind, member: Member): string[] {
  const allowed = allowedTo(kind, member);
  const open = OFFERS[kind].filter(({ roads }) => roads.some(road => member.has(...road)));
  return open.map(({ action }) => action).filter(action => allowed.includes(action));
}

/** What the terminal allows to the member, whether her roles lead there or not. */
function allowedTo(kind: GrantKind, { isAdministrator, has, worksHere, grants }: Member): string[] {
  const reaches = worksHere || has('posTerminals', 'readAll') || grants.some(letsIn);
  const chosen = grants.filter(grant => grant.resource_type === kind);
  const isAllowed = ({ action, usual }: Offer) =>
    chosen.length > 0 ? allows(chosen, action) : !usual || has(...usual);
  const allowed = OFFERS[kind].filter(offer => isAdministrator || (reaches && isAllowed(offer)));
  const actions = allowed.map(({ action }) => action);
  return chosen.length > 0 ? withTypes(actions) : withoutIdle(actions);
}

/** Whoever is allowed anything at a terminal reaches it. */
const letsIn = ({ resource_id, action, is_allowed }: Grant) =>
  is_allowed && resource_id !== 0 && action !== CONFIG_MARKER_ACTION;

const FUNDS = ['inventory.create', 'profit.create'];
const TYPES = ['movement.entry.create', 'movement.exit.create'];
const speaksOfTypes = (actions: readonly string[]) => TYPES.some(type => actions.includes(type));

/** Grants that speak of neither entries nor exits leave both to whoever may book into a fund. */
export const withTypes = (actions: string[]) =>
  FUNDS.some(fund => actions.includes(fund)) && !speaksOfTypes(actions) ? [...actions, ...TYPES] : actions;

/** Who may book neither entries nor exits books into no fund. */
const withoutIdle = (actions: string[]) =>
  speaksOfTypes(actions) ? actions : actions.filter(action => !FUNDS.includes(action));

/** What the terminal allows to the member once these choices are made and everything else has stayed. */
export function allowedAfter(choices: readonly Choice[], kind: GrantKind, member: Member): string[] {
  const before = allowedTo(kind, member);
  const chosen = new Map(choices.map(({ action, is_allowed }) => [action, is_allowed]));
  const after = actionsOf(kind).filter(action => chosen.get(action) ?? before.includes(action));
  return TYPES.some(type => chosen.get(type) === false) ? withoutIdle(after) : after;
}
