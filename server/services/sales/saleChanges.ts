import { difference } from '../../../shared/money.ts';
import { HttpError } from '../../lib/errors.ts';
import { PosSaleItem } from '../../model/sales/posSaleItem.ts';
import type { JsonRecord } from '../../utils/input.ts';
import { isOutdated } from '../../utils/isOutdated.ts';
import { getCompany } from '../access/companyService.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { reconcileOperationalSaleDistributionForSale } from '../cash/saleDistributionService.ts';
import { deletePayments, insertPayments, sumOf, validatePaymentMethods } from '../cash/salePayments.ts';
import { assignRegisterFrom, changeExpectedAmounts } from '../cash/sessionPaymentService.ts';
import { requireNoOtherInvoice } from '../invoicing/documentChecks.ts';
import { updateInvoicesOfDeletedSale, updateMismatch } from '../invoicing/invoiceMismatch.ts';
import { withHttpErrors } from '../rethrowAsHttpError.ts';
import { placeOfSale, requireRightAt } from '../terminals/placeRights.ts';
import { requireMayCancel } from '../terminals/saleRights.ts';
import { describeSaleChange } from './describeSaleChange.ts';
import { insertSaleLines } from './posSaleService.ts';
import { readSaleUpdate, type SaleUpdate } from './readSaleUpdate.ts';
import { requireNotReplaced } from './replacedSales.ts';
import { planSaleChange, readChangeContext, type SaleChangePlan } from './saleChangePlan.ts';
import { requireChangeable, requireRightToChange } from './saleChangeRights.ts';
import { getSaleById } from './saleReading.ts';
import { applyStockMovements } from './saleStock.ts';
import { lockSale, type SavedSale } from './savedSale.ts';

/**
 * Updates a saved sale with its stock and payments. Returns the sale, and the description of the change for the
 * activity log.
 */
export const updateSale = withHttpErrors(async (saleId: number, update: SaleUpdate, editor: RequestUser) => {
  const saved = await lockSale(saleId, editor, update);
  requireUnchangedPayments(saved, update.seen);
  requireChangeable(saved, update);
  if (saved.sale.status === 'CANCELLED') await requireNotReplaced(saved.sale, update.seen.replaced_by);
  const plan = planSaleChange(await readChangeContext(saved, update), update);
  await requireRightToChange(saved, plan, editor);
  const sale = await storeChange(saved, plan, editor);
  return { sale, changed: describeSaleChange(saved, sale, plan.products) };
});

/**
 * Cancels a sale. Its lines and payments are kept. Refused if it no longer has the total and the payments that the user
 * has seen.
 */
export const cancelSale = withHttpErrors(async (saleId: number, seen: JsonRecord, seller: RequestUser) => {
  const saved = await lockSale(saleId, seller);
  const { sale, received, currency } = saved;
  if (sale.status === 'CANCELLED') throw new HttpError(400, 'POS sale is already cancelled');
  const hasChanged =
    isOutdated(seen.total_amount, sale.total_amount, currency) ||
    isOutdated(seen.paid_before, sumOf(received), currency);
  if (hasChanged) throw new HttpError(409, 'La venta cambió en otra caja. Revisa los valores.');
  return storeChange(saved, planSaleChange(await readChangeContext(saved, CANCELLED), CANCELLED), seller);
});

const CANCELLED = readSaleUpdate({}, { status: 'CANCELLED' });

export const deleteSale = withHttpErrors(async (saleId: number, seller: RequestUser) => {
  const saved = await lockSale(saleId, seller);
  const { sale, received } = saved;
  // An invoiced sale needs a credit note, which is created from the sale.
  await requireNoOtherInvoice(await getCompany(seller.company_id), saleId);
  // A cancelled sale has already returned its goods and money.
  if (sale.status !== 'CANCELLED') {
    if (sale.payment_status === 'PAID') throw new HttpError(400, 'Cannot delete a completed and paid sale');
    await requireRightAt(placeOfSale(sale), 'cart.quantity.decrease', seller);
    if (received.length > 0) requireMayCancel(seller);
  }
  if (received.some(money => money.is_counted)) {
    throw new HttpError(400, 'Cannot delete a sale whose money a closed register has counted');
  }
  const { movements, products } = planSaleChange(await readChangeContext(saved, CANCELLED), CANCELLED);
  await applyStockMovements(movements, products, { reference_id: saleId, created_by: null });
  await changeExpectedAmounts([], received);
  await deletePayments(saleId);
  await PosSaleItem.destroy({ sale_id: saleId });
  await saved.record.destroy();
  await updateInvoicesOfDeletedSale(saved.sale);
  await reconcileOperationalSaleDistributionForSale(saleId, saved.cycles, seller);
});

/**
 * Refuses a payment if the sale received or returned money since the cashier saw it: two terminals must not charge the
 * same outstanding amount.
 */
function requireUnchangedPayments({ received, currency }: SavedSale, { paid_before }: SaleUpdate['seen']) {
  if (paid_before === undefined || difference(paid_before, sumOf(received), currency) === 0) return;
  throw new HttpError(
    400,
    'Otra caja recibió o devolvió dinero de esta venta. Revisa la cuenta y cobra de nuevo.',
  );
}

/**
 * Stores a planned change, and what the invoices of the sale need after it. Returns the sale as the API serves it, with the
 * number of an invoice that no longer matches it.
 */
async function storeChange(
  { record, registers, cycles }: SavedSale,
  { columns, lines, products, movements, money }: SaleChangePlan,
  seller: RequestUser,
) {
  const { sale_id, company_id } = record;
  await applyStockMovements(movements, products, { reference_id: sale_id, created_by: seller.user_id });
  if (money) {
    const { kept, deleted, methods } = money;
    if (methods.length > 0) await validatePaymentMethods(company_id, methods);
    const created = money.created.map(assignRegisterFrom(registers));
    await changeExpectedAmounts(created, deleted);
    if (deleted.length > 0) await deletePayments(sale_id, kept);
    await insertPayments(sale_id, created);
  }
  await record.save(columns);
  if (lines) {
    await PosSaleItem.destroy({ sale_id });
    await insertSaleLines(sale_id, lines);
  }
  await reconcileOperationalSaleDistributionForSale(sale_id, cycles, seller);
  const sale = await getSaleById(sale_id, company_id);
  return { ...sale, ...(await updateMismatch(sale)) };
}
