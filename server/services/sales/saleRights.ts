import { HttpError } from '../../lib/errors.ts';
import { PosTerminal } from '../../model/sales/posTerminal.ts';
import { isFullAccessRole } from '../access/permissionService.ts';
import { type PosTerminalAction, requireTerminalAction } from '../cash/terminalAccessService.ts';
import { notDeleted } from '../deletedRecords.ts';
import type { Seller } from './posSaleService.ts';

export const isOnCredit = (sale: { payment_status: string; status: string }) =>
  sale.payment_status === 'PENDING' && sale.status !== 'CANCELLED';

export function requireAdministrator({ roles }: Pick<Seller, 'roles'>, refusal: string): void {
  if (!roles.some(isFullAccessRole)) throw new HttpError(403, refusal);
}

/** What others are told. */
export const CANCEL = 'Only administrators can cancel POS sales';
export const requireMayCancel = (seller: Pick<Seller, 'roles'>) => requireAdministrator(seller, CANCEL);

/** Where somebody sells. */
export interface Place {
  location_id: number;
  terminal_id: number | null;
}

export const isSamePlace = (one: Place, other: Place) =>
  one.terminal_id === other.terminal_id && one.location_id === other.location_id;

/** Refuses a seller who lacks a right at a terminal that a place stands for. */
export async function requireRightAt(
  place: Place,
  action: PosTerminalAction,
  { companyId, userId, roles }: Seller,
): Promise<void> {
  const user = { user_id: userId, company_id: companyId, roles };
  for (const terminal of await terminalsFor(place, companyId)) {
    await requireTerminalAction(user, terminal, action);
  }
}

/**
 * The terminal of a place. Where it names none, or one that has gone, every terminal of the location stands for it, or of
 * the company where the location has none: leaving the terminal out must not open a door.
 */
export async function terminalsFor(
  { terminal_id, location_id }: Place,
  companyId: number,
): Promise<number[]> {
  for (const where of [{ terminal_id: terminal_id ?? 0 }, { location_id }, {}]) {
    const terminals = await PosTerminal.findAll({
      where: { ...where, 'location.company_id': companyId, ...notDeleted(PosTerminal) },
      columns: ['terminal_id'],
    });
    if (terminals.length > 0) return terminals.map(terminal => terminal.terminal_id);
  }
  return [ALL_TERMINALS];
}

/** What is granted for the whole company also counts where there is no terminal yet. */
const ALL_TERMINALS = 0;
