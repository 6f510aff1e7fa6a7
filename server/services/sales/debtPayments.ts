import { db } from '../../lib/database.ts';
import { HttpError } from '../../lib/errors.ts';
import { PosSale } from '../../model/sales/posSale.ts';
import { batchesOf } from '../../utils/batchesOf.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { recordOperationalSaleDistribution } from '../cash/saleDistributionService.ts';
import { insertPaymentsOfSales, type SalePayment } from '../cash/salePayments.ts';
import { receiveInSession } from '../cash/sessionPaymentService.ts';
import { getOpenSessionForTerminal } from '../terminals/openRegisters.ts';
import { ensureTerminalAccess } from '../terminals/placeRights.ts';
import { SETTLED } from './saleDebts.ts';

/** Part of a payment that goes to one sale on credit. */
export interface DebtPayment extends SalePayment {
  sale_id: number;
}

/** Locks the open register session of a terminal for a debt payment. The seller needs access to the terminal. */
export async function requireOpenRegister(terminalId: unknown, seller: RequestUser) {
  if (!terminalId) throw new HttpError(400, 'La cuenta no tiene una terminal asociada');
  await ensureTerminalAccess({ kind: 'terminal', terminal_id: terminalId }, seller);
  const session = await getOpenSessionForTerminal(terminalId, seller.company_id, { lock: true });
  if (session) return session;
  throw new HttpError(400, 'Debe abrir caja para la terminal antes de liquidar la cuenta');
}

/**
 * Locks the unpaid sales of a client, so that no other request pays them before the transaction ends. Client 0 stands
 * for sales without a client.
 */
export async function lockDebts(company_id: number, clientId: number): Promise<void> {
  await PosSale.findAll({
    where: { company_id, client_id: clientId || null, payment_status: 'PENDING' },
    columns: ['sale_id'],
    order: { sale_id: 'asc' },
    lock: true,
  });
}

/**
 * Books debt payments into an open register, and marks the settled sales as paid. The sales keep the session that made
 * them. A client may have thousands of debts while other requests wait for the database, so each statement covers many
 * of them.
 */
export async function payDebts(
  payments: readonly DebtPayment[],
  settled: readonly number[],
  { session_id, terminal_id }: Awaited<ReturnType<typeof requireOpenRegister>>,
  seller: RequestUser,
): Promise<void> {
  await insertPaymentsOfSales(await receiveInSession(session_id, payments));
  const payment_method_id = payments[0]?.payment_method_id;
  const keys = [...new Set(payments.map(({ sale_id }) => sale_id))];
  for (const sale_id of batchesOf(keys)) {
    await PosSale.update({ payment_method_id }, { sale_id, payment_method_id: null });
  }
  for (const sale_id of batchesOf(settled)) await PosSale.update(SETTLED, { sale_id });
  await db.afterCommit(() => recordOperationalSaleDistribution(keys, terminal_id, seller));
}
