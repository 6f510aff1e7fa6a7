import { db } from '../lib/database.ts';
import { DocumentNumber } from '../model/documentNumber.ts';
import { businessDay } from '../utils/businessTime.ts';

/** Where the numbers of a kind of document are stored. Each company counts for itself, unless none is named. */
interface Documents {
  table: string;
  column: string;
  companyId?: number;
}

/**
 * The number of the next document of this business day, as in "POS-20260310-0007". Call it in the transaction that
 * stores the document, as late as possible: whoever wants the next number waits for its end, and a document that fails
 * gives its number back.
 */
export async function takeDayNumber(prefix: string, documents: Documents): Promise<string> {
  const start = `${prefix}-${businessDay().replaceAll('-', '')}`;
  const series = documents.companyId ? `${start}/${documents.companyId}` : start;
  const number = await takeNumber(series, () => lastStored(start, documents));
  return `${start}-${String(number).padStart(4, '0')}`;
}

/** A new series goes on after `lastBefore`. */
async function takeNumber(series: string, lastBefore: () => Promise<number>): Promise<number> {
  if (!(await countOn(series))) {
    await DocumentNumber.createMany([{ series, last_number: await lastBefore() }], { skipExisting: true });
    await countOn(series);
  }
  const row = await DocumentNumber.findOne({ where: { series } });
  return row?.last_number ?? 0;
}

async function countOn(series: string): Promise<boolean> {
  const sql = 'UPDATE document_numbers SET last_number = last_number + 1 WHERE series = ?';
  const { changes } = await db.run(sql, [series]);
  return changes > 0;
}

/** Documents of the day that are older than the counting. */
async function lastStored(start: string, { table, column, companyId }: Documents): Promise<number> {
  const [row] = await db.select<{ last: number | null }>(
    `SELECT MAX(SUBSTR(${column}, :digits) + 0) AS last FROM ${table}
     WHERE ${column} >= :from AND ${column} < :to ${companyId ? 'AND company_id = :companyId' : ''}`,
    { digits: start.length + 2, from: `${start}-`, to: `${start}.`, companyId },
  );
  return row?.last ?? 0;
}
