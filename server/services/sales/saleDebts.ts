import { difference } from '../../../shared/money.ts';

// Whether somebody still owes money for a sale, for services and for the statements that look through many sales. The
// two columns that say it are set by what `settledIf` gives.

interface Sale {
  total_amount: number;
  payment_status: string;
  status: string;
}

/** Whether a sale waits for its money. */
export const isOnCredit = ({ payment_status, status }: Omit<Sale, 'total_amount'>) =>
  payment_status === 'PENDING' && status !== 'CANCELLED';

/** What is still owed for a sale that has received so much; below zero where that was more than it came to. */
export const debtOf = (sale: Sale, received: number, currency: string) =>
  isOnCredit(sale) ? difference(sale.total_amount, received, currency) : 0;

export const SETTLED = { payment_status: 'PAID', status: 'COMPLETED' } as const;

/** Nobody owes anything for what costs nothing or is paid, whatever was asked for. */
export const settledIf = (sale: Sale, received: number, currency: string) =>
  isOnCredit(sale) && debtOf(sale, received, currency) <= 0 ? SETTLED : {};

/** The same of rows of `pos_sales` that a statement calls `sales`. */
export const ON_CREDIT = "sales.payment_status = 'PENDING' AND sales.status <> 'CANCELLED'";

export const RECEIVED = `COALESCE((SELECT SUM(payments.amount) FROM pos_sale_payments AS payments
  WHERE payments.sale_id = sales.sale_id), 0)`;

/** What `asWritten` makes of an amount, with `digitsOf` the currency. Sums may have noise behind their cents. */
const written = (amount: string) => `ROUND(ROUND(${amount}, 2), :digits)`;

export const DEBT = `CASE WHEN ${ON_CREDIT}
  THEN ROUND(${written('sales.total_amount')} - ${written(RECEIVED)}, 2) ELSE 0 END`;
