import { HttpError } from '../../lib/errors.ts';
import { RegisterSession } from '../../model/cash/registerSession.ts';
import { PosTerminal } from '../../model/sales/posTerminal.ts';
import { hasFullAccess } from '../access/permissionService.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { findCompanyRecord } from '../companyRecords.ts';
import { getOpenSessionForTerminal } from './openRegisters.ts';
import { ensureTerminalAccess, placeOfSale, registerTerminalsCondition } from './placeRights.ts';
import type { Place } from './saleRights.ts';

/**
 * Open register session for the payments of a new sale: that of its terminal, which takes no payments while its register
 * is closed. A sale without a terminal may name an open session at any terminal that the seller has access to.
 */
export async function findSaleRegister(
  sale: Place & { payment_status: string },
  named: unknown,
  seller: RequestUser,
) {
  const { terminal_id } = sale;
  const session = terminal_id
    ? await getOpenSessionForTerminal(terminal_id, seller.company_id, { lock: true })
    : await findNamedSession(named, seller);
  if (session || sale.payment_status === 'PENDING') return session;
  if (terminal_id) throw new HttpError(400, REGISTER_CLOSED);
  await requireNoRegister(sale, seller);
}

async function findNamedSession(key: unknown, seller: RequestUser) {
  const session = await findCompanyRecord(RegisterSession, key, seller.company_id, { lock: true });
  if (session?.status !== 'OPEN') return undefined;
  await ensureTerminalAccess({ kind: 'terminal', terminal_id: session.terminal_id }, seller);
  return session;
}

/** Refuses payments outside a register if the place has registers. Administrators may take them. */
export async function requireNoRegister(place: Place, seller: RequestUser): Promise<void> {
  if (hasFullAccess(seller)) return;
  const terminals = await registerTerminalsCondition(placeOfSale(place), seller.company_id);
  const inUse = { 'paymentMethod.is_active': true, 'paymentMethod.deleted_at': null };
  const where = { ...terminals, 'registers.and': [inUse] };
  if (await PosTerminal.findOne({ where, columns: ['terminal_id'] }))
    throw new HttpError(400, REGISTER_CLOSED);
}

export const REGISTER_CLOSED = 'Debe abrir caja para la terminal antes de cobrar una venta';
