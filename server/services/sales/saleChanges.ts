import { difference } from '../../../shared/money.ts';
import { db } from '../../lib/database.ts';
import { HttpError } from '../../lib/errors.ts';
import { PosSale } from '../../model/sales/posSale.ts';
import { PosSaleItem } from '../../model/sales/posSaleItem.ts';
import { readDecimal } from '../../utils/input.ts';
import { findCurrency, getCompany } from '../access/companyService.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { reconcileOperationalSaleDistributionForSale } from '../cash/saleDistributionService.ts';
import { deletePayments, sumOf } from '../cash/salePayments.ts';
import { withdrawFromSession } from '../cash/sessionPaymentService.ts';
import { requireOnlyInvoice } from '../invoicing/documents.ts';
import { refuse } from '../refuse.ts';
import { requireMayCancel, requireRightAt } from '../terminals/saleRights.ts';
import { settledIfFree } from './creditAccounts.ts';
import { changePayments, lockReceived } from './paymentChanges.ts';
import { insertLines, type SaleForm } from './posSaleService.ts';
import type { ReceivedPayment } from './receivedPayments.ts';
import { changedColumns } from './saleColumns.ts';
import { compareSales, describeChange, requireChangeable, requireRightToChange } from './saleDifferences.ts';
import { buildSaleItemsData, type SaleLine } from './saleLines.ts';
import { getSaleById } from './saleReading.ts';
import { moveStock, returnStock } from './saleShelves.ts';
import { restoreProducts } from './saleStock.ts';

/** Goods may come back, so nobody deletes their products meanwhile. */
const PRODUCT = { columns: ['item_type', 'deleted_at'], lock: 'shared' } as const;

const lockSale = (sale_id: number, { company_id }: RequestUser) =>
  PosSale.findOne({
    where: { sale_id, company_id },
    include: { saleItems: { order: { item_id: 'asc' }, include: { product: PRODUCT } } },
    lock: true,
  });

export type StoredSale = NonNullable<Awaited<ReturnType<typeof lockSale>>>;

/** Changes a sale while nobody else does. Afterwards the cash funds follow. */
function changeSale<Result>(
  saleId: number,
  seller: RequestUser,
  change: (sale: StoredSale) => Promise<Result>,
): Promise<Result> {
  const work = async () => {
    const sale = await lockSale(saleId, seller);
    if (!sale) throw new HttpError(404, 'POS sale not found');
    await db.afterCommit(() => reconcileOperationalSaleDistributionForSale(saleId, seller));
    const result = await change(sale);
    await restoreProducts(sale.saleItems);
    return result;
  };
  return db.transaction(work).catch(refuse);
}

/** Voids a sale. Its lines and payments stay for the record. */
export function cancelSale(saleId: number, seller: RequestUser) {
  return changeSale(saleId, seller, async sale => {
    if (sale.status === 'CANCELLED') throw new HttpError(400, 'POS sale is already cancelled');
    await returnStock(sale, seller.user_id);
    await sale.save({ status: 'CANCELLED' });
    return getSaleById(saleId, seller.company_id);
  });
}

export function deleteSale(saleId: number, seller: RequestUser): Promise<void> {
  return changeSale(saleId, seller, async sale => {
    // Its invoice needs a credit note, which is made from the sale.
    await requireOnlyInvoice(await getCompany(seller.company_id), saleId);
    const received = await lockReceived(sale);
    // A cancelled sale has given back everything.
    if (sale.status !== 'CANCELLED') {
      if (sale.payment_status === 'PAID') throw new HttpError(400, 'Cannot delete a completed and paid sale');
      await requireRightAt(sale, 'cart.quantity.decrease', seller);
      if (received.length > 0) requireMayCancel(seller);
    }
    if (received.some(money => money.is_counted)) {
      throw new HttpError(400, 'Cannot delete a sale whose money a closed register has counted');
    }
    await withdrawFromSession(received);
    await returnStock(sale, null);
    await deletePayments(saleId);
    await PosSaleItem.destroy({ sale_id: saleId });
    await sale.destroy();
  });
}

/** Changes what the request names. Stock and payments follow. Gives the sale as it is, and what the log says of it. */
export function updateSale(saleId: number, changes: SaleForm, editor: RequestUser) {
  const { company_id, user_id } = editor;
  return changeSale(saleId, editor, async sale => {
    const received = await lockReceived(sale);
    const currency = await findCurrency(company_id);
    requireKnown(received, changes.paid_before, currency);
    requireChangeable(sale, received, changes);
    const before = await getSaleById(saleId, company_id);
    const soldLines = sale.status === 'CANCELLED' ? [] : sale.saleItems;
    const newLines = Array.isArray(changes.saleItems)
      ? await buildSaleItemsData(company_id, changes.saleItems, soldLines)
      : undefined;
    const next = await changedColumns(sale, changes, currency, newLines);
    await moveStock(sale, next, newLines, user_id);
    const paid = await changePayments({ sale, next, received, changes, editor, currency });
    await sale.save({ ...next, ...paid, ...(await settledIfFree({ company_id, ...next })) });
    if (newLines) await replaceLines(saleId, newLines);
    const after = await getSaleById(saleId, company_id);
    const differences = compareSales(before, after, currency);
    await requireRightToChange(before, after, differences, editor);
    return { sale: after, changed: describeChange(differences) };
  });
}

/** Two tills must not take the same rest: whoever charges says what the sale had received when she saw it. */
function requireKnown(received: readonly ReceivedPayment[], paidBefore: unknown, currency: string) {
  if (paidBefore === undefined || paidBefore === null) return;
  if (difference(readDecimal(paidBefore) ?? Number.NaN, sumOf(received), currency) === 0) return;
  throw new HttpError(
    400,
    'Otra caja recibió o devolvió dinero de esta venta. Revisa la cuenta y cobra de nuevo.',
  );
}

async function replaceLines(saleId: number, lines: SaleLine[]) {
  await PosSaleItem.destroy({ sale_id: saleId });
  await insertLines(saleId, lines);
}
