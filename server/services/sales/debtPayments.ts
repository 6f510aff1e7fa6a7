import { roundMoney } from '../../../shared/amounts.ts';
import { db } from '../../lib/database.ts';
import { HttpError } from '../../lib/errors.ts';
import { PosSale } from '../../model/sales/posSale.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { recordOperationalSaleDistribution } from '../cash/saleDistributionService.ts';
import { type SalePayment, storePayments, sumOf } from '../cash/salePayments.ts';
import { receiveInSession } from '../cash/sessionPaymentService.ts';
import { getOpenSessionForTerminal } from '../terminals/openRegisters.ts';
import { ensureTerminalAccess } from '../terminals/terminalAccessService.ts';

/** What one sale on credit gets of a payment. */
export interface DebtPart {
  sale_id: number;
  amount: number;
  /** Whether nothing is left to pay. */
  isSettled: boolean;
}

/** The register in which the seller can put what is paid on account. */
export async function requireOpenRegister(terminalId: unknown, seller: RequestUser) {
  if (!terminalId) throw new HttpError(400, 'La cuenta no tiene una terminal asociada');
  await ensureTerminalAccess(seller, terminalId);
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
 * Puts one payment into a register and divides it over the debts. A client may have thousands of them, and others wait
 * for the database meanwhile: so no statement is for one debt alone.
 */
export async function payDebts(
  parts: readonly DebtPart[],
  payment: SalePayment,
  terminalId: unknown,
  seller: RequestUser,
): Promise<void> {
  const { session_id, terminal_id } = await requireOpenRegister(terminalId, seller);
  const [received = payment] = await receiveInSession(session_id, [
    { ...payment, amount: roundMoney(sumOf(parts)) },
  ]);
  await storePayments(parts.map(({ sale_id, amount }) => ({ ...received, sale_id, amount })));
  const { payment_method_id } = payment;
  for (let from = 0; from < parts.length; from += MOST_KEYS) {
    const some = parts.slice(from, from + MOST_KEYS);
    await PosSale.update({ payment_method_id }, { sale_id: keysOf(some), payment_method_id: null });
    const settled = keysOf(some.filter(({ isSettled }) => isSettled));
    await PosSale.update({ payment_status: 'PAID', status: 'COMPLETED' }, { sale_id: settled });
  }
  await db.afterCommit(() => recordOperationalSaleDistribution(keysOf(parts), terminal_id, seller));
}

const keysOf = (parts: readonly DebtPart[]) => parts.map(({ sale_id }) => sale_id);
