import type { Request } from 'express';
import { HttpError } from '../../lib/errors.ts';
import type { RequestUser } from '../../middleware/authenticate.ts';
import { User } from '../../model/user.ts';
import { readKey } from '../../utils/input.ts';
import { hasPermission } from '../permissionService.ts';
import {
  getGrantMap,
  hasScopedAction,
  hasScopedConfiguration,
  replaceGrants,
} from '../resourceAccessGrantService.ts';
import { canUserAccessTerminal } from '../sales/terminalVisibility.ts';
import { findOperationalCycleById, type OperationalCycle } from './operationalCycleReading.ts';

/** What a user may do at a single terminal, besides what the user's roles allow everywhere. */
export const POS_TERMINAL_ACTIONS = [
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

const scopeOf = (resource_type: GrantKind, company_id: number, terminal: unknown) => ({
  company_id,
  resource_type,
  resource_id: readKey(terminal),
});

/** Refuses a terminal that the user does not reach. Without one there is nothing to refuse. */
export async function ensureTerminalAccess({ user }: Request, terminal: unknown, companyId: number) {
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

async function hasRolePermission({ roles }: RequestUser, action: string): Promise<boolean> {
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
  if (await hasScopedConfiguration(user, scope)) return hasScopedAction(user, scope, action);
  return hasRolePermission(user, action);
}

/** The cycle, without its opening base for those who may not see that. */
export async function sanitizeOperationalCycleForUser(
  request: Request,
  cycle: OperationalCycle | null | undefined,
) {
  if (!cycle) return null;
  const { company_id, terminal_id } = cycle;
  const canSeeBase = await userCanUseOperationalCashAction(request, company_id, terminal_id, 'base.read');
  return canSeeBase ? cycle : { ...cycle, opening_base_amount: null };
}

export async function ensureCycleAccess(request: Request, cycleId: unknown, companyId: number) {
  const cycle = await findOperationalCycleById(companyId, cycleId);
  if (!cycle) throw new HttpError(404, 'El ciclo administrativo no pertenece a la compañía');
  await ensureTerminalAccess(request, cycle.terminal_id, companyId);
  return cycle;
}

interface CashScope {
  operational_cycle_id?: unknown;
  terminal_id?: unknown;
}

/** A question about cash names a cycle or a terminal that the user reaches, unless the user reaches them all. */
export async function ensureScopedCashQuery(request: Request, scope: CashScope, companyId: number) {
  if (await getTerminalIdFromCashScope(request, scope, companyId)) return;
  if (await hasPermission(request.user.roles, 'posTerminals', 'readAll')) return;
  throw new HttpError(403, 'Selecciona un punto de venta permitido para consultar caja operativa');
}

export async function getTerminalIdFromCashScope(
  request: Request,
  { operational_cycle_id, terminal_id }: CashScope,
  companyId: number,
): Promise<number | null> {
  if (operational_cycle_id)
    return (await ensureCycleAccess(request, operational_cycle_id, companyId)).terminal_id;
  await ensureTerminalAccess(request, terminal_id, companyId);
  return readKey(terminal_id) ?? null;
}

const FUNDS = ['inventory', 'profit'];

/** The funds that the user's roles show. */
export async function getVisibleFundCodes(user: RequestUser): Promise<string[]> {
  const visible: string[] = [];
  for (const fund of FUNDS) if (await hasRolePermission(user, `${fund}.read`)) visible.push(fund);
  return visible;
}

/** The funds that the user sees at a terminal; who may book into one also sees it. */
export async function getVisibleFundCodesForScope(request: Request, terminal: number): Promise<string[]> {
  const { company_id } = request.user;
  const actions = await getAccessActions(request, 'operationalCashTerminal', terminal, company_id ?? 0);
  return FUNDS.filter(fund => actions.includes(`${fund}.read`) || actions.includes(`${fund}.create`));
}

interface NewMovement {
  movementType: string;
  fund: { code: string; name: string };
  terminalId: number | null;
}

/** Whether the user may book this entry or exit into this fund, at the terminal that it ends up on. */
export async function assertCanCreateMovement(
  request: Request,
  { movementType, fund, terminalId }: NewMovement,
  companyId: number,
) {
  const terminal = terminalId ?? (await getTerminalIdFromCashScope(request, request.body, companyId));
  await ensureTerminalAccess(request, terminal, companyId);
  const scope = scopeOf('operationalCashTerminal', companyId, terminal);
  const isConfigured = await hasScopedConfiguration(request.user, scope);
  const actions = await getAccessActions(request, 'operationalCashTerminal', terminal, companyId);
  const [needed, name] =
    movementType === 'IN' ? ['movement.entry.create', 'entradas'] : ['movement.exit.create', 'salidas'];
  // Grants that speak of neither entries nor exits leave both to the fund; those that allow nothing allow neither.
  const speaksOfMovements = actions.some(action => action.startsWith('movement.'));
  if ((!isConfigured || speaksOfMovements || actions.length === 0) && !actions.includes(needed)) {
    throw new HttpError(403, `No tienes permiso para registrar ${name} de caja operativa`);
  }
  const code = fund.code.trim().toLowerCase();
  if (FUNDS.includes(code) && !actions.includes(`${code}.create`)) {
    throw new HttpError(403, `No tienes permiso para registrar movimientos en ${fund.name}`);
  }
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
  const entries: { user_id?: unknown }[] = Array.isArray(grants) ? grants.filter(Boolean) : [];
  const own = await findColleagues(entries, companyId);
  const kept = entries.filter(({ user_id }) => own.has(readKey(user_id) ?? 0));
  return replaceGrants(scopeOf(kind, companyId, terminal), kept, user.user_id);
}

async function findColleagues(
  entries: readonly { user_id?: unknown }[],
  company_id: number,
): Promise<Set<number>> {
  const keys = entries.flatMap(({ user_id }) => readKey(user_id) ?? []);
  const users = await User.findAll({ where: { company_id, user_id: keys }, columns: ['user_id'] });
  return new Set(users.map(user => user.user_id));
}
