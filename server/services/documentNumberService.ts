import { db } from '../lib/database.ts';
import { DocumentNumber } from '../model/documentNumber.ts';

/**
 * The next number of a series. Call it in the transaction that stores the document: whoever wants the next number
 * waits for it, and a document that fails gives its number back. A new series goes on after `lastBefore`.
 */
export async function takeNumber(series: string, lastBefore: () => Promise<number>): Promise<number> {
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

/** At least four digits, as in "POS-20260310-0007". */
export const paddedNumber = (number: number) => String(number).padStart(4, '0');
