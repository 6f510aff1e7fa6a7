/*
 * Sells over the counter and links the sale to an open register session and, if one is found, an
 * account. One transaction finds the session, creates the sale, checks its payments in a callback
 * that receives the total, and stores the links. Splitting the money into funds waits for the
 * commit. Reading payments is separate from the stricter rules of the counter, so that it can be
 * used without them.
 */
import { db } from '../../lib/database.ts';
import { HttpError } from '../../lib/errors.ts';
import { RegisterSession } from '../../model/cashTables.ts';
import { roundMoney, toCents } from '../../utils/amounts.ts';
import { readKey, readNumber, readText } from '../../utils/input.ts';
import { findOwn } from '../ownRecords.ts';
import {
  createSale,
  type PaymentStatus,
  type SaleForm,
  type SaleStatus,
  type Seller,
} from '../sales/posSaleService.ts';
import { type SalePayment, sumOf, validatePaymentMethods } from '../sales/salePayments.ts';
import { getOpenSessionForTerminal } from './registerSessionService.ts';
import { findSaleAccount, updateAccount } from './saleAccountService.ts';
import { recordOperationalSaleDistribution } from './saleDistributionService.ts';
import { receiveInSession } from './sessionPaymentService.ts';

export type CashSaleForm = SaleForm & Record<string, unknown>;

/** A sale over the counter: its money goes into the open register of the terminal. */
export function createCashSale(form: CashSaleForm, seller: Seller) {
  const { companyId, userId } = seller;
  // Without a payment status the sale counts as paid. 'pending' becomes PENDING in upper case and
  // also makes PENDING the default status, but a status in the request wins.
  const payment_status = (readText(form.payment_status) || 'PAID').toUpperCase() as PaymentStatus;
  const status = (form.status || (payment_status === 'PENDING' ? 'PENDING' : 'COMPLETED')) as SaleStatus;
  return db.transaction(async () => {
    const session = await findSession(form, companyId);
    // Only a paid sale that names a terminal needs an open session. Other sales may go on without
    // one and store a null register_session_id.
    if (payment_status === 'PAID' && form.terminal_id && !session) {
      throw new HttpError(400, 'Debe abrir caja para la terminal antes de cobrar una venta');
    }
    const account = await findSaleAccount(form, userId, companyId);
    // Filled by the callback below, which is where the total becomes known. If it stays empty, no
    // distribution is booked.
    const received: SalePayment[] = [];
    const stored = await createSale(
      { ...form, payment_status, status, cashier_id: form.cashier_id || userId },
      seller,
      async total => {
        received.push(...readCashPayments(form, total));
        await validatePaymentMethods(companyId, received);
        return session ? receiveInSession(session.session_id, received) : received;
      },
    );
    const links = {
      account_id: account?.account_id ?? null,
      register_session_id: session?.session_id ?? null,
    };
    await db.run(
      `UPDATE pos_sales SET account_id = :account_id, register_session_id = :register_session_id
       WHERE sale_id = :sale_id`,
      { ...links, sale_id: stored.sale_id },
    );
    if (account && form.close_account === true) {
      await updateAccount(account.account_id, { status: 'CLOSED' }, userId, companyId);
    }
    const { sale_id: saleId, terminal_id: terminalId } = stored;
    if (terminalId && received.length > 0) {
      await db.afterCommit(() =>
        recordOperationalSaleDistribution({ companyId, terminalId, saleId, userId }),
      );
    }
    return { sale: { ...stored, ...links }, ...links, payments: received };
  });
}

/** The open session of the terminal, else an open one of the company that the request names for it. */
async function findSession({ terminal_id, register_session_id }: CashSaleForm, companyId: number) {
  // A terminal in the request decides alone: register_session_id is then ignored, even if the
  // terminal has no open session.
  if (terminal_id) return getOpenSessionForTerminal(terminal_id, companyId, { lock: true });
  const session = await findOwn(RegisterSession, register_session_id, companyId, { lock: true });
  return session?.status === 'OPEN' ? session : undefined;
}

/** More than the database keeps of a payment. */
const TOO_MUCH = 10 ** 12;

interface PaymentsForm {
  payments?: unknown;
  payment_method_id?: unknown;
}

/** The payments of a request that say something; without any, the main method pays the whole total. */
export function readPayments({ payments, payment_method_id }: PaymentsForm, total: number): SalePayment[] {
  const forms: Record<string, unknown>[] = Array.isArray(payments) ? payments.filter(Boolean) : [];
  const given = forms.flatMap(form => {
    const method = readKey(form.payment_method_id);
    const amount = readNumber(form.amount) ?? 0;
    // Entries without a usable method or a positive amount are dropped, not refused. A positive
    // amount that rounds to 0 is kept, and readCashPayments refuses it.
    if (!method || amount <= 0) return [];
    if (amount >= TOO_MUCH) throw new HttpError(400, 'Payment amount is too large');
    const notes = readText(form.notes) || readText(form.note) || null;
    return [{ payment_method_id: method, amount: roundMoney(amount), notes }];
  });
  const main = readKey(payment_method_id);
  // With no usable entry, main method 3 and a total of 25 give one payment of 25 by method 3. A
  // single usable entry makes the main method irrelevant.
  return given.length === 0 && main && total > 0
    ? [{ payment_method_id: main, amount: total, notes: null }]
    : given;
}

/** More than the total is stored as it was sent; less by over a cent is refused. */
function readCashPayments(form: CashSaleForm, total: number): SalePayment[] {
  const payments = readPayments(form, total);
  if (payments.length === 0 && !readKey(form.payment_method_id)) {
    throw new HttpError(400, 'At least one payment is required');
  }
  // The list can only be empty here if a main method came with a total of 0 or less.
  if (total <= 0 || payments.some(payment => payment.amount === 0)) {
    throw new HttpError(400, 'Payment amount must be greater than 0');
  }
  // For a total of 10.00, payments of 9.99 pass because 999 is not below 999, while 9.98 is
  // refused.
  if (toCents(sumOf(payments)) < toCents(total) - 1)
    throw new HttpError(400, 'Payments total must match sale total');
  return payments;
}
