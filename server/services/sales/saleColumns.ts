import { amountsBesideLines, roundMoney } from '../../../shared/amounts.ts';
import { difference } from '../../../shared/money.ts';
import { HttpError } from '../../lib/errors.ts';
import { normalizeBusinessDateTime } from '../../utils/businessTime.ts';
import { readText } from '../../utils/input.ts';
import { isOnCredit } from '../terminals/saleRights.ts';
import {
  calculateSaleTotals,
  type PaymentStatus,
  requireSalePlace,
  type SaleForm,
} from './posSaleService.ts';
import type { StoredSale } from './saleChanges.ts';
import { readAmount, type SaleLine } from './saleLines.ts';

/** The columns of the sale as the changes leave them. Whatever they do not name stays as it is. */
export async function changedColumns(
  sale: StoredSale,
  changes: SaleForm,
  currency: string,
  newLines?: SaleLine[],
) {
  const { sale_date, notes } = changes;
  const status = changes.status ?? statusFor(changes.payment_status) ?? sale.status;
  const payment_status = changes.payment_status ?? sale.payment_status;
  const isLentNow = isOnCredit({ status, payment_status }) && !isOnCredit(sale);
  // A client who owes cannot be deleted, so one who was deleted cannot come to owe.
  const known = isLentNow ? { ...sale, client_id: null } : sale;
  return {
    ...(await requireSalePlace({ ...sale, ...changes }, sale.company_id, known)),
    ...(newLines
      ? calculateSaleTotals(newLines, { ...amountsBesideLines(sale, sale.saleItems), ...changes })
      : readTotals(sale, changes, currency)),
    sale_date: sale_date === undefined ? sale.sale_date : normalizeBusinessDateTime(readText(sale_date)),
    status,
    payment_status,
    notes: notes === undefined ? sale.notes : readText(notes) || null,
  };
}

/** A sale is over once it is paid, unless the request says otherwise. */
const statusFor = (payment?: PaymentStatus) => payment && (payment === 'PAID' ? 'COMPLETED' : 'PENDING');

/** Without new lines the total follows the discount and the tax alone, and the request must have it right. */
function readTotals(sale: StoredSale, changes: SaleForm, currency: string) {
  const read = (name: 'discount' | 'tax' | 'total_amount') =>
    changes[name] === undefined ? sale[name] : roundMoney(readAmount(changes[name]));
  const [discount, tax] = [read('discount'), read('tax')];
  const total_amount = roundMoney(sale.total_amount + sale.discount - discount + tax - sale.tax);
  if (difference(read('total_amount'), total_amount, currency) !== 0) {
    throw new HttpError(400, 'Sale total must match its lines, discount and tax');
  }
  return { subtotal: sale.subtotal, discount, tax, total_amount };
}
