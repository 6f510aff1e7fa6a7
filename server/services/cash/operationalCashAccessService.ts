import { HttpError } from '../../lib/errors.ts';
import type { RecordOf } from '../../lib/model/types.ts';
import { ResourceAccessGrant } from '../../model/access/resourceAccessGrant.ts';
import type { CashFund } from '../../model/cash/cashFund.ts';
import { OperationalCycle as CycleModel } from '../../model/cash/operationalCycle.ts';
import { PosTerminal } from '../../model/sales/posTerminal.ts';
import { type JsonRecord, readKey } from '../../utils/input.ts';
import { hasFullAccess, hasPermission, loadPermissionCheck } from '../access/permissionService.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { getAccessActions, requireRightAt, requireTerminalReadAccess } from '../terminals/placeRights.ts';
import { allowedActions, cashActionsOfRoles, FUNDS } from '../terminals/terminalActions.ts';
import { findTerminalNames } from '../terminals/terminalNames.ts';
import { visibleTerminalsCondition } from '../terminals/terminalVisibility.ts';
import type { MovementType } from './movementCategoryService.ts';
import { findOperationalCycleById, type ServedCycle } from './operationalCycleReading.ts';

/** A cycle with the name of its terminal as users read it, and without its opening base if the user may not see it. */
export async function sanitizeOperationalCycleForUser(user: RequestUser, cycle: ServedCycle | undefined) {
  if (!cycle) return null;
  const { company_id, terminal_id } = cycle;
  const actions = await getAccessActions(user, 'operationalCashTerminal', terminal_id);
  const terminal_name = (await findTerminalNames(company_id, [terminal_id])).get(terminal_id) ?? null;
  return { ...cycle, terminal_name, ...(!actions.includes('base.read') && { opening_base_amount: null }) };
}

/** Terminals with an open cycle that the user may see. */
export async function listTerminalsWithCycle(user: RequestUser) {
  const { company_id, user_id } = user;
  const cycles = await CycleModel.findAll({
    where: { company_id, status: 'OPEN' },
    columns: ['terminal_id'],
  });
  const terminals = await PosTerminal.findAll({
    where: {
      and: [await visibleTerminalsCondition(user), { terminal_id: cycles.map(cycle => cycle.terminal_id) }],
    },
    columns: ['terminal_id'],
  });
  const chosen = await ResourceAccessGrant.findAll({
    where: { company_id, user_id, resource_type: 'operationalCashTerminal' },
    columns: ['resource_id', 'action', 'is_allowed'],
  });
  const holder = { isAdministrator: hasFullAccess(user), has: await loadPermissionCheck(user) };
  return terminals.filter(({ terminal_id }) => {
    const grants = chosen.filter(({ resource_id }) => [0, terminal_id].includes(resource_id));
    return allowedActions('operationalCashTerminal', { ...holder, grants }).includes('cycle.read');
  });
}

export async function ensureCycleAccess(user: RequestUser, cycleId: unknown) {
  const cycle = await findOperationalCycleById(user.company_id, cycleId);
  if (!cycle) throw new HttpError(404, 'El ciclo administrativo no pertenece a la compañía');
  await requireTerminalReadAccess(cycle.terminal_id, user);
  return cycle;
}

/** The terminal in the request, given directly or by a cycle. Only users with access to all terminals may omit it. */
export async function ensureScopedCashQuery(
  user: RequestUser,
  { operational_cycle_id, terminal_id }: JsonRecord,
) {
  if (operational_cycle_id) return (await ensureCycleAccess(user, operational_cycle_id)).terminal_id;
  await requireTerminalReadAccess(terminal_id, user);
  const terminal = readKey(terminal_id);
  if (terminal || (await hasPermission(user, 'posTerminals', 'readAll'))) return terminal;
  throw new HttpError(403, 'Selecciona un punto de venta permitido para consultar caja operativa');
}

/**
 * Codes of the funds that the user may see. At a terminal, the right to create movements in a fund includes seeing it.
 */
export async function getVisibleFundCodes(
  user: RequestUser,
  terminal: number | undefined,
): Promise<string[]> {
  if (!terminal) {
    const actions = cashActionsOfRoles(await loadPermissionCheck(user));
    return FUNDS.filter(fund => actions.includes(`${fund}.read`));
  }
  const actions = await getAccessActions(user, 'operationalCashTerminal', terminal);
  return FUNDS.filter(fund => actions.includes(`${fund}.read`) || actions.includes(`${fund}.create`));
}

/** Requires the rights to create such a movement and to use the fund, at one of the terminals that it affects. */
export async function assertCanCreateMovement(
  user: RequestUser,
  terminal: number | null,
  type: MovementType,
  fund: RecordOf<typeof CashFund>,
) {
  const place = { kind: 'terminal', terminal_id: terminal } as const;
  await requireRightAt(place, type === 'IN' ? 'movement.entry.create' : 'movement.exit.create', user);
  const own = FUNDS.find(code => code === fund.code.trim().toLowerCase());
  const refusal = `No tienes permiso para registrar movimientos en ${fund.name}`;
  if (own) await requireRightAt(place, `${own}.create`, user, refusal);
}
