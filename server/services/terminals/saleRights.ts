import { HttpError } from '../../lib/errors.ts';
import { PosTerminal } from '../../model/sales/posTerminal.ts';
import { hasFullAccess } from '../access/permissionService.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { findCompanyRecord } from '../companyRecords.ts';
import { ensureTerminalAccess, placeOfSale } from './placeRights.ts';

export function requireAdministrator(seller: Pick<RequestUser, 'roles'>, refusal: string): void {
  if (!hasFullAccess(seller)) throw new HttpError(403, refusal);
}

/** Identifies the right to cancel sales, which only administrators have. The value is the refusal. */
export const CANCEL_SALE = 'Only administrators can cancel POS sales';
export const requireMayCancel = (seller: Pick<RequestUser, 'roles'>) =>
  requireAdministrator(seller, CANCEL_SALE);

/** Location of a sale, and its terminal if it has one. */
export interface Place {
  location_id: number;
  terminal_id: number | null;
}

export const isSamePlace = (one: Place, other: Place) =>
  one.terminal_id === other.terminal_id && one.location_id === other.location_id;

/**
 * Refuses a place that the seller has no access to, or whose terminal belongs to another location. Administrators may
 * sell at all places.
 */
export async function requireMaySellAt(place: Place, seller: RequestUser): Promise<void> {
  if (hasFullAccess(seller)) return;
  await requireTerminalAtLocation(place, seller);
  await ensureTerminalAccess(placeOfSale(place), seller);
}

export const SELL_ON_CREDIT = 'sale.credit.create';

/** Refuses a terminal of another location, because access to it gives no access to the stock of this one. */
export async function requireTerminalAtLocation(
  { terminal_id, location_id }: Place,
  { company_id }: RequestUser,
) {
  const terminal = await findCompanyRecord(PosTerminal, terminal_id, company_id);
  // `requireSalePlace` refuses a missing terminal.
  if (terminal && terminal.location_id !== location_id)
    throw new HttpError(400, 'Esta terminal es de otra ubicación');
}
