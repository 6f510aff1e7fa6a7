/*
 * Takes payments for sales on credit, either for one sale or spread over the debts of a client.
 * Both ways lock the sales before reading what is owed, check the amount against that debt, and
 * then lock the open register and hand the parts to payDebts together with the sales that are now
 * fully paid. The locks hold only as long as the surrounding transaction, so the settling
 * functions have to run inside one. A separate check closes sales that are already covered by
 * their payments.
 */
import { roundMoney } from '../../../shared/amounts.ts';
import { difference, formatMoney } from '../../../shared/money.ts';
import { db } from '../../lib/database.ts';
import { HttpError } from '../../lib/errors.ts';
import type { RecordOf } from '../../lib/model/types.ts';
import { SalePayment } from '../../model/cash/salePayment.ts';
import { PosSale } from '../../model/sales/posSale.ts';
import { type JsonRecord, readKey, readNumber } from '../../utils/input.ts';
import { findCurrency } from '../access/companyService.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { type SalePayment as Payment, sumOf } from '../cash/salePayments.ts';
import { findCompanyRecord, requireClient } from '../companyRecords.ts';
import { readPayments } from './cashSaleService.ts';
import { listOpenCredits } from './creditAccounts.ts';
import { type DebtPayment, lockDebts, payDebts, requireOpenRegister } from './debtPayments.ts';
import { debtOf, isOnCredit, SETTLED } from './saleDebts.ts';
import { getSaleById } from './saleReading.ts';

type Sale = RecordOf<typeof PosSale>;

/**
 * Derives the debt from the stored payments each time instead of from a saved balance. Callers
 * lock the sale first, so that the sum stays valid until they write.
 */
async function balanceOf(sale: Sale) {
  const { sale_id, company_id } = sale;
  const currency = await findCurrency(company_id);
  const paid_before = roundMoney(sumOf(await SalePayment.findAll({ where: { sale_id } })));
  return { currency, paid_before, outstanding: debtOf(sale, paid_before, currency) };
}

/**
 * Refuses a payment for a sale on credit without outstanding debt, and marks the sale as paid. Call it outside the
 * transaction of the request, whose rollback would undo the mark.
 */
export async function refuseSaleWithoutDebt(saleId: unknown, companyId: number): Promise<void> {
  const isCovered = await db.transaction(async () => {
    const sale = await findCompanyRecord(PosSale, saleId, companyId, { lock: true });
    // A missing sale or one that is not on credit passes here without an error; settlePendingSale
    // refuses both itself.
    if (!sale || !isOnCredit(sale) || (await balanceOf(sale)).outstanding > 0) return false;
    await sale.save(SETTLED);
    return true;
  });
  // Thrown after the transaction has ended, because an error inside the callback would roll back
  // the mark that was just saved.
  if (isCovered) throw new HttpError(400, 'Esta cuenta ya no tiene saldo pendiente');
}

/** Takes a payment for a sale on credit, into the open register of a terminal that the seller has access to. */
export async function settlePendingSale(saleId: unknown, form: JsonRecord, seller: RequestUser) {
  const { company_id } = seller;
  // The lock comes before the balance is read. Otherwise two requests could both see the same debt
  // and pay it twice.
  const sale = await lockCreditSale(saleId, company_id);
  const { sale_id } = sale;
  const { currency, paid_before, outstanding } = await balanceOf(sale);
  // The terminal of the request goes before that of the sale; if neither is set,
  // requireOpenRegister refuses the payment.
  const session = await requireOpenRegister(form.terminal_id || sale.terminal_id, seller);
  const payments = requirePayments(form, outstanding);
  const paid_now = roundMoney(sumOf(payments));
  requirePayable(paid_now, outstanding, currency);
  const paid_total = roundMoney(paid_before + paid_now);
  // Computed from the new total instead of by subtraction, so the same debt rule applies before
  // and after. For a debt of 100 with 60 paid before and 40 now, the total is 100, nothing is left
  // and the sale counts as settled.
  const outstanding_amount = Math.max(0, debtOf(sale, paid_total, currency));
  const settled = outstanding_amount === 0;
  const parts = payments.map(payment => ({ ...payment, sale_id }));
  // An empty list books the money but leaves the sale marked as unpaid.
  await payDebts(parts, settled ? [sale_id] : [], session, seller);
  if (!settled) await sale.save({ status: 'PENDING' });
  // The sale is read again after the booking, so the response shows its new state.
  return {
    sale: await getSaleById(sale_id, company_id),
    register_session_id: session.session_id,
    payments,
    paid_before,
    paid_now,
    paid_total,
    outstanding_amount,
    settled,
  };
}

/**
 * Takes a payment for all debts of a client, or for one sale alone, and settles the oldest sale first. `owed_before` is
 * the debt that the cashier saw when entering the payment.
 */
export async function settleClient(
  clientId: unknown,
  { sale_id: only, terminal_id, amount, owed_before, known_client, ...how }: JsonRecord,
  seller: RequestUser,
) {
  const paid_now = roundMoney(readNumber(amount) ?? 0);
  const currency = await findCurrency(seller.company_id);
  // An unreadable key becomes 0, which lockDebts takes as the sales without a client.
  const client = readKey(clientId) ?? 0;
  // Sales without a client belong to different customers.
  if (!client) requireSaleId(only);
  // Deleted clients of earlier versions may still owe money.
  else if (known_client)
    await requireClient(client, seller.company_id, { known: known_client, acceptsDeleted: true });
  await lockDebts(seller.company_id, client);
  const owed = await listOpenCredits(seller.company_id, client);
  // If the named sale is no longer among the open credits, the list is empty and the debt 0, so
  // one of the next two checks refuses the payment.
  const credits = owed.filter(({ sale_id }) => !only || sale_id === readKey(only));
  const outstanding = roundMoney(credits.reduce((sum, { balance }) => sum + balance, 0));
  // Runs before the check of the amount, so a cashier with an outdated debt gets the conflict with
  // current figures and not just a message that the amount is too high.
  requireUnchangedDebt(owed_before, outstanding, currency);
  requirePayable(paid_now, outstanding, currency);
  const [payment] = requirePayments({ payments: [{ ...how, amount: paid_now }] }, paid_now);
  const parts: DebtPayment[] = [];
  const settled: number[] = [];
  let left = paid_now;
  // Fills one debt after the other. A payment of 50 on balances of 30 and 40 gives parts of 30 and
  // 20; only the first sale is settled, and the second still owes 20.
  for (const { sale_id, balance } of credits) {
    const part = Math.min(left, balance);
    if (difference(part, 0, currency) === 0) break;
    parts.push({ ...payment, sale_id, amount: part, whole_amount: paid_now });
    if (difference(balance, part, currency) === 0) settled.push(sale_id);
    left = roundMoney(left - part);
  }
  // There is at least one credit here, because requirePayable lets no amount above zero pass when
  // nothing is owed.
  const session = await requireOpenRegister(terminal_id || credits[0]?.terminal_id, seller);
  await payDebts(parts, settled, session, seller);
  return { paid_now, outstanding_amount: difference(outstanding, paid_now, currency) };
}

function requireSaleId(saleId: unknown) {
  if (!readKey(saleId)) throw new HttpError(400, 'ID de venta requerido');
}

async function lockCreditSale(saleId: unknown, companyId: number) {
  requireSaleId(saleId);
  const sale = await findCompanyRecord(PosSale, saleId, companyId, { lock: true });
  if (!sale) throw new HttpError(400, 'Cuenta fiada no encontrada');
  if (!isOnCredit(sale)) throw new HttpError(400, 'Esta cuenta ya fue liquidada o no está pendiente');
  return sale;
}

/**
 * Refuses a payment if the debt has changed since the cashier saw it, because the payment may already be recorded. The
 * response contains the current debt.
 */
function requireUnchangedDebt(owedBefore: unknown, outstanding: number, currency: string) {
  // Without a readable earlier debt there is nothing to compare, and the check passes.
  const before = readNumber(owedBefore) ?? outstanding;
  const paid = difference(before, outstanding, currency);
  if (paid === 0) return;
  const [was, is] = [before, outstanding].map(amount => formatMoney(amount, currency));
  // A debt of 80 that is now 50 reports 30 as paid since. If the debt has grown, the difference is
  // negative and this part is left out.
  const since = paid > 0 ? `, desde entonces se pagaron ${formatMoney(paid, currency)}` : '';
  const message = `Se debían ${was}${since}, y ahora se deben ${is}. Revisa si este abono ya está registrado.`;
  throw new HttpError(409, message, { now: { owed_before: outstanding } });
}

function requirePayments(form: JsonRecord, outstanding: number): [Payment, ...Payment[]] {
  const [first, ...others] = readPayments(form, outstanding);
  if (first) return [first, ...others];
  throw new HttpError(400, 'Debe seleccionar un método de pago y un valor para abonar');
}

function requirePayable(paid: number, outstanding: number, currency: string) {
  if (difference(paid, 0, currency) <= 0) throw new HttpError(400, 'El abono debe ser mayor a cero');
  // Compared in the currency of the company, like the other amounts here. Paying exactly the
  // outstanding debt is allowed.
  if (difference(paid, outstanding, currency) > 0) {
    throw new HttpError(400, 'El abono no puede ser mayor al saldo pendiente');
  }
}
