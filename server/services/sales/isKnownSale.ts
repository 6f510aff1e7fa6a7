import type { RecordOf } from '../../lib/model/types.ts';
import type { PosSale } from '../../model/sales/posSale.ts';
import { formatBusinessDateTimeForApi } from '../../utils/businessTime.ts';

type Sale = Pick<RecordOf<typeof PosSale>, 'invoice_number' | 'sale_date'>;

/**
 * True if a sale is the one that a terminal has open. After a backup was restored, keys and invoice numbers are assigned
 * again, so the terminal also sends the date of its sale.
 */
export const isKnownSale = (sale: Sale | undefined, { invoice_number, sale_date }: Partial<Sale>) =>
  sale?.invoice_number === invoice_number && formatBusinessDateTimeForApi(sale?.sale_date) === sale_date;
