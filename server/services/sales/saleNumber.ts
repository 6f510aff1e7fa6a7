import { takeDayNumber } from '../documentNumberService.ts';

/** The sales of a business day are counted together, whatever their company. */
export const generateInvoiceNumber = () =>
  takeDayNumber('POS', { table: 'pos_sales', column: 'invoice_number' });
