import { difference } from '../../../shared/money.ts';

// Debt of a sale, as functions for single sales and as SQL for statements over many sales. `settledStatusIfPaid`
// returns the two columns that mark a sale as paid.

interface Sale {
  total_amount: number;
  payment_status: string;
  status: string;
}

/** True if a sale is not fully paid yet. */
export const isOnCredit = ({ payment_status, status }: Omit<Sale, 'total_amount'>) =>
  payment_status === 'PENDING' && status !== 'CANCELLED';

/** Outstanding amount after the received payments; negative if these exceed the total. */
export const debtOf = (sale: Sale, received: number, currency: string) =>
  isOnCredit(sale) ? difference(sale.total_amount, received, currency) : 0;

export const SETTLED = { payment_status: 'PAID', status: 'COMPLETED' } as const;

/** Status of a sale, unless the request sets another one: a paid sale is completed. */
export const defaultStatusOf = (payment_status: string) =>
  payment_status === 'PENDING' ? 'PENDING' : 'COMPLETED';

/**
 * Status columns for a sale without outstanding amount, because it is paid or free. Otherwise empty, so that the
 * requested status stays.
 */
export const settledStatusIfPaid = (sale: Sale, received: number, currency: string) =>
  isOnCredit(sale) && debtOf(sale, received, currency) <= 0 ? SETTLED : {};

/** SQL equivalents for rows of `pos_sales` with the alias `sales`. */
export const onCreditSql = "sales.payment_status = 'PENDING' AND sales.status <> 'CANCELLED'";

export const receivedAmountSql = `COALESCE((SELECT SUM(payments.amount) FROM pos_sale_payments AS payments
  WHERE payments.sale_id = sales.sale_id), 0)`;

/**
 * SQL equivalent of `roundToCurrency`, where `:digits` is `digitsOf` the currency. The inner rounding removes floating-point
 * noise from sums.
 */
const asWrittenSql = (amount: string) => `ROUND(ROUND(${amount}, 2), :digits)`;

export const debtSql = `CASE WHEN ${onCreditSql}
  THEN ROUND(${asWrittenSql('sales.total_amount')} - ${asWrittenSql(receivedAmountSql)}, 2) ELSE 0 END`;
