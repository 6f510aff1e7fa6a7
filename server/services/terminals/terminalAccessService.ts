import { HttpError } from '../../lib/errors.ts';
import { User } from '../../model/access/user.ts';
import { readKey } from '../../utils/input.ts';
import { hasFullAccess, readPermissions } from '../access/permissionService.ts';
import type { RequestUser } from '../access/requestUser.ts';
import {
  allows,
  findUserGrants,
  type Grant,
  getGrantMap,
  hasScopedAction,
  replaceGrants,
} from '../access/resourceAccessGrantService.ts';
import { requireNotOwnRights } from '../access/roleRules.ts';
import { notDeleted } from '../deletedRecords.ts';
import { canUserAccessTerminal } from './terminalVisibility.ts';

/** What a user may do at a single terminal, besides what the user's roles allow everywhere. */
const POS_TERMINAL_ACTIONS = [
  'session.open',
  'session.close',
  'sale.credit.create',
  'cart.quantity.decrease',
] as const;

export type PosTerminalAction = (typeof POS_TERMINAL_ACTIONS)[number];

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

export const ACTIONS: Record<GrantKind, readonly string[]> = {
  posTerminal: POS_TERMINAL_ACTIONS,
  operationalCashTerminal: Object.keys(OPERATIONAL_CASH_GLOBAL_PERMISSION_BY_ACTION),
};

export const scopeOf = (resource_type: GrantKind, company_id: number, terminal: unknown) => ({
  company_id,
  resource_type,
  resource_id: readKey(terminal),
});

/** Refuses a terminal that the user does not reach. Without one there is nothing to refuse. */
export async function ensureTerminalAccess(
  user: RequestUser,
  terminal: unknown,
  mayUse = canUserAccessTerminal,
) {
  if (!terminal || Number(terminal) === 0) return;
  if (await mayUse(user, terminal)) return;
  throw new HttpError(403, 'No tienes permiso para operar este punto de venta');
}

/** Refuses a user who does not reach the terminal, or whose grants there leave the action out. */
export async function ensurePosTerminalAction(
  user: RequestUser,
  terminal: unknown,
  action: PosTerminalAction,
) {
  await ensureTerminalAccess(user, terminal);
  const scope = { resource_type: 'posTerminal', resource_id: terminal };
  if (await hasScopedAction(user, scope, action)) return;
  throw new HttpError(403, 'No tienes permiso para realizar esta acción en esta terminal');
}

/** The actions of a kind that the user may do at the terminal, in their usual order. */
export async function getAccessActions(user: RequestUser, kind: GrantKind, terminal: unknown) {
  const grants = await findUserGrants(user, scopeOf(kind, user.company_id, terminal));
  if (!grants) return [];
  const isAdministrator = hasFullAccess(user);
  return allowedActions(kind, { isAdministrator, has: await readPermissions(user), grants });
}

/** What decides what somebody may do at a terminal: her roles, and what was chosen for her there. */
export interface Holder {
  isAdministrator: boolean;
  has: (resource: string, action: string) => boolean;
  grants: readonly Grant[];
}

export function allowedActions(kind: GrantKind, { isAdministrator, has, grants }: Holder): readonly string[] {
  if (isAdministrator) return ACTIONS[kind];
  if (kind === 'operationalCashTerminal' && grants.length === 0) return actionsOfRoles(has);
  return ACTIONS[kind].filter(action => allows(grants, action));
}

/** What roles allow with the operational cash of every terminal. */
export const actionsOfRoles = (has: Holder['has']) =>
  Object.entries(OPERATIONAL_CASH_GLOBAL_PERMISSION_BY_ACTION).flatMap(([action, permission]) =>
    has(...permission) ? action : [],
  );

export const userCanUseOperationalCashAction = async (user: RequestUser, terminal: unknown, action: string) =>
  (await getAccessActions(user, 'operationalCashTerminal', terminal)).includes(action);

/** Whose money the operational cash holds. */
export const FUNDS = ['inventory', 'profit'];

export const MOVEMENT_ACTIONS = ['movement.entry.create', 'movement.exit.create'];

export const FUND_ACTIONS = FUNDS.map(fund => `${fund}.create`);

/** Which of entries and exits these actions leave open. Grants that speak of neither leave both to who may book into a fund. */
export function openMovements(actions: readonly string[], isConfigured: boolean): string[] {
  const named = MOVEMENT_ACTIONS.filter(action => actions.includes(action));
  const booksFunds = FUND_ACTIONS.some(action => actions.includes(action));
  return isConfigured && named.length === 0 && booksFunds ? MOVEMENT_ACTIONS : named;
}

/** What each user of the company may do at the terminal. */
export async function listTerminalGrants(kind: GrantKind, terminal: number, { company_id }: RequestUser) {
  const grants = await getGrantMap(scopeOf(kind, company_id, terminal));
  const own = await findColleagues(grants, company_id);
  return grants.filter(({ user_id }) => own.has(user_id));
}

/** Replaces the grants of a terminal. Users of other companies are passed over. */
export async function replaceTerminalGrants(
  kind: GrantKind,
  { terminal, grants }: { terminal: number; grants: unknown },
  editor: RequestUser,
) {
  const { user_id, company_id } = editor;
  const entries: { user_id?: unknown }[] = Array.isArray(grants) ? grants.filter(Boolean) : [];
  const own = await findColleagues(entries, company_id);
  const kept = entries.filter(({ user_id }) => own.has(readKey(user_id) ?? 0));
  const scope = scopeOf(kind, company_id, terminal);
  return keepOwnGrants(scope, editor, () => replaceGrants(scope, kept, user_id));
}

/** Takes changes of grants back where they are also those of whoever makes them. */
export async function keepOwnGrants<Result>(
  scope: ReturnType<typeof scopeOf>,
  editor: RequestUser,
  change: () => Promise<Result>,
) {
  const readOwn = async () => {
    const grants = await findUserGrants(editor, scope);
    return String(
      grants?.map(({ resource_id, action, is_allowed }) => [resource_id, action, is_allowed]).sort(),
    );
  };
  const before = await readOwn();
  const result = await change();
  if ((await readOwn()) !== before) requireNotOwnRights(editor, editor.user_id);
  return result;
}

async function findColleagues(entries: readonly { user_id?: unknown }[], company_id: number) {
  const keys = entries.flatMap(({ user_id }) => readKey(user_id) ?? []);
  const where = { company_id, user_id: keys, ...notDeleted(User) };
  const users = await User.findAll({ where, columns: ['user_id'] });
  return new Set(users.map(user => user.user_id));
}
