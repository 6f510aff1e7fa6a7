import type { Request } from 'express';
import { HttpError } from '../../lib/errors.ts';
import type { RequestUser } from '../../middleware/authenticate.ts';
import { readKey } from '../../utils/input.ts';
import { hasPermission, readPermissions } from '../access/permissionService.ts';
import { hasScopedConfiguration } from '../access/resourceAccessGrantService.ts';
import { canUserReadTerminal } from '../sales/terminalVisibility.ts';
import type { NewMovement } from './fundMovementService.ts';
import { findOperationalCycleById, type OperationalCycle } from './operationalCycleReading.ts';
import {
  actionsOfRoles,
  ensureTerminalAccess,
  getAccessActions,
  scopeOf,
  userCanUseOperationalCashAction,
} from './terminalAccessService.ts';

/** The cycle, without its opening base for those who may not see that. */
export async function sanitizeOperationalCycleForUser(request: Request, cycle: OperationalCycle | undefined) {
  if (!cycle) return null;
  const { company_id, terminal_id } = cycle;
  const canSeeBase = await userCanUseOperationalCashAction(request, company_id, terminal_id, 'base.read');
  return canSeeBase ? cycle : { ...cycle, opening_base_amount: null };
}

export async function ensureCycleAccess(request: Request, cycleId: unknown, companyId: number) {
  const cycle = await findOperationalCycleById(companyId, cycleId);
  if (!cycle) throw new HttpError(404, 'El ciclo administrativo no pertenece a la compañía');
  await ensureTerminalAccess(request, cycle.terminal_id, companyId, canUserReadTerminal);
  return cycle;
}

interface CashScope {
  operational_cycle_id?: unknown;
  terminal_id?: unknown;
}

/** The terminal that a question about cash names, itself or by a cycle. Only who reaches them all may name none. */
export async function ensureScopedCashQuery(
  request: Request,
  { operational_cycle_id, terminal_id }: CashScope,
  companyId: number,
): Promise<number | null> {
  if (operational_cycle_id) {
    return (await ensureCycleAccess(request, operational_cycle_id, companyId)).terminal_id;
  }
  await ensureTerminalAccess(request, terminal_id, companyId, canUserReadTerminal);
  const terminal = readKey(terminal_id) ?? null;
  if (terminal || (await hasPermission(request.user, 'posTerminals', 'readAll'))) return terminal;
  throw new HttpError(403, 'Selecciona un punto de venta permitido para consultar caja operativa');
}

const FUNDS = ['inventory', 'profit'];

/** The funds that the user's roles show. */
export async function getVisibleFundCodes(user: RequestUser): Promise<string[]> {
  const actions = actionsOfRoles(await readPermissions(user));
  return FUNDS.filter(fund => actions.includes(`${fund}.read`));
}

/** The funds that the user sees at a terminal; who may book into one also sees it. */
export async function getVisibleFundCodesForScope(
  request: Request,
  terminal: number,
  companyId: number,
): Promise<string[]> {
  const actions = await getAccessActions(request, 'operationalCashTerminal', terminal, companyId);
  return FUNDS.filter(fund => actions.includes(`${fund}.read`) || actions.includes(`${fund}.create`));
}

export const MOVEMENT_ACTIONS = ['movement.entry.create', 'movement.exit.create'];

export const FUND_ACTIONS = FUNDS.map(fund => `${fund}.create`);

/** Which of entries and exits these actions leave open. Grants that speak of neither leave both to who may book into a fund. */
export function openMovements(actions: readonly string[], isConfigured: boolean): string[] {
  const named = MOVEMENT_ACTIONS.filter(action => actions.includes(action));
  const booksFunds = FUND_ACTIONS.some(action => actions.includes(action));
  return isConfigured && named.length === 0 && booksFunds ? MOVEMENT_ACTIONS : named;
}

/** Whether the user may book this entry or exit into this fund, at the terminal that it ends up on. */
export async function assertCanCreateMovement(
  request: Request,
  { movementType, fund, terminalId }: NewMovement,
  companyId: number,
) {
  await ensureTerminalAccess(request, terminalId, companyId);
  const scope = scopeOf('operationalCashTerminal', companyId, terminalId);
  const isConfigured = await hasScopedConfiguration(request.user, scope);
  const actions = await getAccessActions(request, 'operationalCashTerminal', terminalId, companyId);
  const [needed, name] =
    movementType === 'IN' ? ['movement.entry.create', 'entradas'] : ['movement.exit.create', 'salidas'];
  if (!openMovements(actions, isConfigured).includes(needed)) {
    throw new HttpError(403, `No tienes permiso para registrar ${name} de caja operativa`);
  }
  const code = fund.code.trim().toLowerCase();
  if (FUNDS.includes(code) && !actions.includes(`${code}.create`)) {
    throw new HttpError(403, `No tienes permiso para registrar movimientos en ${fund.name}`);
  }
}
