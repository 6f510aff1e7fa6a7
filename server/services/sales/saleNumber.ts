import { db } from '../../lib/database.ts';
import { getBusinessDateParts } from '../../utils/businessTime.ts';
import { paddedNumber, takeNumber } from '../documentNumberService.ts';

/** "POS-20260310-0007": the sales of a business day are counted together, whatever their company. */
export async function generateInvoiceNumber(): Promise<string> {
  const { year, month, day } = getBusinessDateParts();
  const series = `POS-${year}${month}${day}`;
  return `${series}-${paddedNumber(await takeNumber(series, () => lastStored(series)))}`;
}

/** Sales of the day that are older than the counting. */
async function lastStored(series: string): Promise<number> {
  const [row] = await db.select<{ last: number | null }>(
    `SELECT MAX(SUBSTR(invoice_number, :start) + 0) AS last FROM pos_sales
     WHERE invoice_number >= :from AND invoice_number < :to`,
    { start: series.length + 2, from: `${series}-`, to: `${series}.` },
  );
  return row?.last ?? 0;
}
