import { db } from '../lib/database.ts';
import { DocumentNumber } from '../model/documentNumber.ts';
import { businessDay } from '../utils/businessTime.ts';

/**
 * Column that contains the numbers of a kind of document. Numbers count per company, or globally without `companyId`.
 */
interface NumberColumn {
  table: string;
  column: string;
  companyId?: number;
}

/**
 * Next document number of the business day, such as "POS-20260310-0007". Call it in the transaction that stores the
 * document, as late as possible, because others wait for the number until it ends. A rollback releases the number.
 */
export async function takeDocumentNumber(prefix: string, documents: NumberColumn): Promise<string> {
  const start = `${prefix}-${businessDay().replaceAll('-', '')}`;
  const series = documents.companyId ? `${start}/${documents.companyId}` : start;
  const number = await takeNumber(series, () => findLastStoredNumber(start, documents));
  return `${start}-${String(number).padStart(4, '0')}`;
}

/** Next number of a series. A new series continues after `findLastNumber`. */
async function takeNumber(series: string, findLastNumber: () => Promise<number>): Promise<number> {
  if (!(await incrementSeries(series))) {
    await DocumentNumber.createMany([{ series, last_number: await findLastNumber() }], {
      skipExisting: true,
    });
    await incrementSeries(series);
  }
  const row = await DocumentNumber.findOne({ where: { series } });
  return row?.last_number ?? 0;
}

async function incrementSeries(series: string): Promise<boolean> {
  const sql = 'UPDATE document_numbers SET last_number = last_number + 1 WHERE series = ?';
  const { changes } = await db.run(sql, [series]);
  return changes > 0;
}

/** Highest number of the day among documents stored before the counter existed. */
async function findLastStoredNumber(
  start: string,
  { table, column, companyId }: NumberColumn,
): Promise<number> {
  const [row] = await db.select<{ last: number | null }>(
    `SELECT MAX(SUBSTR(${column}, :digits) + 0) AS last FROM ${table}
     WHERE ${column} >= :from AND ${column} < :to ${companyId ? 'AND company_id = :companyId' : ''}`,
    { digits: start.length + 2, from: `${start}-`, to: `${start}.`, companyId },
  );
  return row?.last ?? 0;
}
