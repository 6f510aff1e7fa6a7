import { HttpError } from '../../lib/errors.ts';
import { PosTerminal } from '../../model/sales/posTerminal.ts';
import { hasFullAccess } from '../access/permissionService.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { notDeleted } from '../deletedRecords.ts';
import { findOwn } from '../ownRecords.ts';
import {
  ensurePosTerminalAction,
  ensureTerminalAccess,
  type PosTerminalAction,
} from './terminalAccessService.ts';

export function requireAdministrator(seller: Pick<RequestUser, 'roles'>, refusal: string): void {
  if (!hasFullAccess(seller)) throw new HttpError(403, refusal);
}

/** What others are told. */
export const CANCEL = 'Only administrators can cancel POS sales';
export const requireMayCancel = (seller: Pick<RequestUser, 'roles'>) => requireAdministrator(seller, CANCEL);

/** Where somebody sells. */
export interface Place {
  location_id: number;
  terminal_id: number | null;
}

export const isSamePlace = (one: Place, other: Place) =>
  one.terminal_id === other.terminal_id && one.location_id === other.location_id;

/** Refuses a seller who does not reach a terminal that a place stands for, or lacks a right there. */
export async function requireRightAt(
  place: Place,
  action: PosTerminalAction | undefined,
  seller: RequestUser,
): Promise<void> {
  if (hasFullAccess(seller)) return;
  for (const terminal of await terminalsFor(place, seller)) {
    await (action
      ? ensurePosTerminalAction(seller, terminal, action)
      : ensureTerminalAccess(seller, terminal));
  }
}

/** Whoever is no administrator sells where she works, and no goods of another place. */
export async function requireMaySellAt(place: Place, seller: RequestUser): Promise<void> {
  if (hasFullAccess(seller)) return;
  await requireTerminalAt(place, seller);
  await requireRightAt(place, undefined, seller);
}

export const LEND = 'sale.credit.create';

/** Refuses a terminal that stands elsewhere: it says nothing of the goods of this place. */
export async function requireTerminalAt({ terminal_id, location_id }: Place, { company_id }: RequestUser) {
  const terminal = await findOwn(PosTerminal, terminal_id, company_id);
  // One that is missing is refused with the sale.
  if (terminal && terminal.location_id !== location_id)
    throw new HttpError(400, 'Esta terminal es de otra ubicación');
}

/**
 * The terminal of a place. Where it names none, or one that has gone, every terminal of the location stands for it, or of
 * the company where the location has none: leaving the terminal out must not open a door.
 */
export async function terminalsFor({ terminal_id, location_id }: Place, { company_id }: RequestUser) {
  for (const where of [{ terminal_id: terminal_id ?? 0 }, { location_id }, {}]) {
    const terminals = await PosTerminal.findAll({
      where: { ...where, 'location.company_id': company_id, ...notDeleted(PosTerminal) },
      columns: ['terminal_id'],
    });
    if (terminals.length > 0) return terminals.map(terminal => terminal.terminal_id);
  }
  return [ALL_TERMINALS];
}

/** What is granted for the whole company also counts where there is no terminal yet. */
const ALL_TERMINALS = 0;
