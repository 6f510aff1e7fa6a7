import { db } from '../../lib/database.ts';
import { HttpError } from '../../lib/errors.ts';
import { PosSale } from '../../model/sales/posSale.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { recordOperationalSaleDistribution } from '../cash/saleDistributionService.ts';
import { type SalePayment, storePayments } from '../cash/salePayments.ts';
import { receiveInSession } from '../cash/sessionPaymentService.ts';
import { getOpenSessionForTerminal } from '../terminals/openRegisters.ts';
import { ensureTerminalAccess } from '../terminals/rightAt.ts';
import { SETTLED } from './saleDebts.ts';

/** What one sale on credit gets of a payment. */
export interface DebtPayment extends SalePayment {
  sale_id: number;
}

/** The register in which the seller can put what is paid on account. */
export async function requireOpenRegister(terminalId: unknown, seller: RequestUser) {
  if (!terminalId) throw new HttpError(400, 'La cuenta no tiene una terminal asociada');
  await ensureTerminalAccess({ kind: 'terminal', terminal_id: terminalId }, seller);
  const session = await getOpenSessionForTerminal(terminalId, seller.company_id, { lock: true });
  if (session) return session;
  throw new HttpError(400, 'Debe abrir caja para la terminal antes de liquidar la cuenta');
}

/** Keeps others from paying what a client owes until the transaction ends; 0 stands for those who gave no name. */
export async function lockDebts(company_id: number, clientId: number): Promise<void> {
  await PosSale.findAll({
    where: { company_id, client_id: clientId || null, payment_status: 'PENDING' },
    columns: ['sale_id'],
    order: { sale_id: 'asc' },
    lock: true,
  });
}

/** The most keys in one statement. */
const MOST_KEYS = 10_000;

/**
 * Puts payments for debts into an open register, and marks those that are settled. The sales stay those of the session
 * that made them. A client may have thousands, and others wait for the database: so no statement is for one debt alone.
 */
export async function payDebts(
  payments: readonly DebtPayment[],
  settled: readonly number[],
  { session_id, terminal_id }: Awaited<ReturnType<typeof requireOpenRegister>>,
  seller: RequestUser,
): Promise<void> {
  await storePayments(await receiveInSession(session_id, payments));
  const payment_method_id = payments[0]?.payment_method_id;
  const keys = [...new Set(payments.map(({ sale_id }) => sale_id))];
  for (let from = 0; from < keys.length; from += MOST_KEYS) {
    const unnamed = { sale_id: keys.slice(from, from + MOST_KEYS), payment_method_id: null };
    await PosSale.update({ payment_method_id }, unnamed);
    const paid = { sale_id: settled.slice(from, from + MOST_KEYS) };
    await PosSale.update(SETTLED, paid);
  }
  await db.afterCommit(() => recordOperationalSaleDistribution(keys, terminal_id, seller));
}
