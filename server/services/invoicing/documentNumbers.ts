import { db } from '../../lib/database.ts';
import { HttpError } from '../../lib/errors.ts';
import { DianDocument } from '../../model/invoicing/dianDocument.ts';
import { DianSettings } from '../../model/invoicing/dianSettings.ts';
import { invoicingChannel } from './invoicingChannel.ts';
import type { CompanyRecord } from './remoteCompany.ts';

interface Series {
  company_id: number;
  prefix: string;
  is_practice: boolean;
}

/** The numbers from which the company's next document gets its own. Practice has numbers for itself. */
export const seriesOf = ({ company_id, numbering_prefix }: CompanyRecord): Series => ({
  company_id,
  is_practice: invoicingChannel().isPractice,
  prefix: numbering_prefix ?? '',
});

/** The last number of the series that a document holds, or that was used before this system gave numbers. */
export async function lastNumberOf({ company_id, prefix, is_practice }: Series): Promise<number | null> {
  const settings = await DianSettings.findOne({ where: { company_id } });
  const [row] = await db.select<{ last: number | null }>(
    `SELECT MAX(held_number) AS last FROM dian_documents
     WHERE company_id = ? AND is_practice = ? AND prefix = ?`,
    [company_id, is_practice ? 1 : 0, prefix],
  );
  const numbers = [settings?.last_number, row?.last].filter(number => typeof number === 'number');
  return numbers.length > 0 ? Math.max(...numbers) : null;
}

/**
 * Finds a number for a document; a refused one gets its own again where nobody has taken it. Call it in the
 * transaction that stores the document, with the company locked.
 */
export async function findNumber(company: CompanyRecord, series: Series, earlier?: number) {
  if (earlier && !(await DianDocument.count({ ...series, held_number: earlier }))) return earlier;
  const { numbering_from: first, numbering_to: last } = company;
  if (!first || !last) throw new HttpError(400, 'Falta el rango de numeración de la resolución.');
  const next = Math.max(first, ((await lastNumberOf(series)) ?? 0) + 1);
  if (next <= last) return next;
  throw new HttpError(400, 'La resolución no tiene más números. Revisa el rango y el último número usado.');
}
