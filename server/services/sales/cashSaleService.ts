import { roundMoney } from '../../../shared/amounts.ts';
import { difference, roundToCurrency } from '../../../shared/money.ts';
import { HttpError } from '../../lib/errors.ts';
import { firstText, type JsonRecord, readKey, readNumber } from '../../utils/input.ts';
import { findCurrency } from '../access/companyService.ts';
import { hasFullAccess } from '../access/permissionService.ts';
import type { RequestUser } from '../access/requestUser.ts';
import {
  readValidatedPayments,
  type SalePayment,
  sumOf,
  validatePaymentMethods,
} from '../cash/salePayments.ts';
import { updateInvoicesOfSale } from '../invoicing/invoiceMismatch.ts';
import { withHttpErrors } from '../rethrowAsHttpError.ts';
import { findSaleRegister } from '../terminals/saleRegister.ts';
import { assignInvoiceNumber, draftSale, type SaleForm, storeSale } from './posSaleService.ts';
import { closePaidAccount, findOrCreateSaleAccount } from './saleAccountService.ts';
import { getSaleById } from './saleReading.ts';

/** Creates a sale whose payments must equal the total, and returns it as the API serves it. */
export async function createSale(form: SaleForm, seller: RequestUser) {
  const { sale } = await createCashSale(form, seller, readValidatedPayments);
  return getSaleById(sale.sale_id, seller.company_id);
}

/** Creates a sale, paid or on credit, and books its payments into the open register of the terminal. */
export const createCashSale = withHttpErrors(
  async (form: SaleForm, seller: RequestUser, collect: typeof collectCashPayments = collectCashPayments) => {
    // Only administrators can enter the sale of a colleague.
    const cashier_id = (hasFullAccess(seller) && form.cashier_id) || seller.user_id;
    const draft = await draftSale({ ...form, cashier_id }, seller);
    const session = await findSaleRegister(draft, form.register_session_id, seller);
    const account = await findOrCreateSaleAccount(form, seller);
    const links = {
      account_id: account?.account_id ?? null,
      register_session_id: session?.session_id ?? null,
    };
    const isPaid = draft.payment_status !== 'PENDING';
    const payments = isPaid ? await collect(form, draft.total_amount, seller.company_id) : [];
    const sale = await storeSale({ ...draft, ...links }, payments, seller);
    if (account && form.close_account === true) await closePaidAccount(account, seller);
    // The invoice of a cancelled sale asks for one of the sale that replaces it.
    if (draft.original_sale_id) await updateInvoicesOfSale(sale);
    await assignInvoiceNumber(sale);
    return { sale: { ...sale, ...links }, ...links, payments };
  },
);

/** The database cannot store a payment of this amount or more. */
const PAYMENT_AMOUNT_LIMIT = 10 ** 12;

/**
 * Reads the payments of a request and ignores those without method or amount. If none is left, the main method pays the
 * amount due.
 */
export function readPayments({ payments, payment_method_id }: JsonRecord, due: number): SalePayment[] {
  const forms: Record<string, unknown>[] = Array.isArray(payments) ? payments.filter(Boolean) : [];
  const given = forms.flatMap(form => {
    const method = readKey(form.payment_method_id);
    const amount = readNumber(form.amount) ?? 0;
    if (!method || amount <= 0) return [];
    const notes = firstText(form.notes, form.note);
    return [{ payment_method_id: method, amount: roundMoney(amount), notes }];
  });
  const main = readKey(payment_method_id);
  const received =
    given.length === 0 && main && due > 0 ? [{ payment_method_id: main, amount: due, notes: null }] : given;
  if (received.every(({ amount }) => amount < PAYMENT_AMOUNT_LIMIT)) return received;
  throw new HttpError(400, 'Payment amount is too large');
}

/** Accepts payments above the total as they were sent, and refuses those below it. */
async function collectCashPayments(form: JsonRecord, total: number, companyId: number) {
  const currency = await findCurrency(companyId);
  const payments = readPayments(form, roundToCurrency(total, currency));
  if (payments.length === 0 && !readKey(form.payment_method_id)) {
    throw new HttpError(400, 'At least one payment is required');
  }
  if (total <= 0 || payments.length === 0 || payments.some(payment => payment.amount === 0)) {
    throw new HttpError(400, 'Payment amount must be greater than 0');
  }
  if (difference(total, sumOf(payments), currency) > 0)
    throw new HttpError(400, 'Payments total must match sale total');
  await validatePaymentMethods(companyId, payments);
  return payments;
}
