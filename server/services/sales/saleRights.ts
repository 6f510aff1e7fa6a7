import { HttpError } from '../../lib/errors.ts';
import type { Where } from '../../lib/model/types.ts';
import { PosTerminal } from '../../model/sales/posTerminal.ts';
import { isFullAccessRole } from '../access/permissionService.ts';
import { type PosTerminalAction, requireTerminalAction } from '../cash/terminalAccessService.ts';
import { notDeleted } from '../deletedRecords.ts';
import type { Seller } from './posSaleService.ts';

export const isOnCredit = (sale: { payment_status: string; status: string }) =>
  sale.payment_status === 'PENDING' && sale.status !== 'CANCELLED';

export function requireMayCancel({ roles }: Pick<Seller, 'roles'>): void {
  if (roles.some(isFullAccessRole)) return;
  throw new HttpError(403, 'Only administrators can cancel POS sales');
}

/** Where somebody sells. */
export interface Place {
  location_id: number;
  terminal_id: number | null;
}

export const isSamePlace = (one: Place, other: Place) =>
  one.terminal_id === other.terminal_id && one.location_id === other.location_id;

/**
 * Refuses a seller who lacks a right at the terminal of a place. Where it names none, or one that has gone, the right
 * is needed at every terminal of the location: leaving the terminal out must not open a door.
 */
export async function requireRightAt(
  place: Place,
  action: PosTerminalAction,
  { companyId, userId, roles }: Seller,
): Promise<void> {
  const user = { user_id: userId, company_id: companyId, roles };
  for (const terminal of await findTerminals(place)) await requireTerminalAction(user, terminal, action);
}

async function findTerminals({ terminal_id, location_id }: Place): Promise<number[]> {
  const own = await findKeys({ terminal_id: terminal_id ?? 0 });
  const keys = own.length > 0 ? own : await findKeys({ location_id });
  return keys.length > 0 ? keys : [ALL_TERMINALS];
}

/** What is granted for the whole company also counts where there is no terminal yet. */
const ALL_TERMINALS = 0;

async function findKeys(where: Where<{ terminal_id: number; location_id: number }>): Promise<number[]> {
  const terminals = await PosTerminal.findAll({
    where: { ...where, ...notDeleted(PosTerminal) },
    columns: ['terminal_id'],
  });
  return terminals.map(terminal => terminal.terminal_id);
}
