import { db } from '../../lib/database.ts';
import { HttpError } from '../../lib/errors.ts';
import { not } from '../../lib/model/conditions.ts';
import { DianDocument } from '../../model/invoicing/dianDocument.ts';
import { DianSettings } from '../../model/invoicing/dianSettings.ts';
import { invoicingChannel, type ListedDocument } from './invoicingChannel.ts';
import type { CompanyRecord } from './remoteCompany.ts';

/** The numbers from which the company's next document gets its own. Practice has numbers for itself. */
export const seriesOf = ({ company_id, numbering_prefix }: CompanyRecord) => ({
  company_id,
  is_practice: invoicingChannel().isPractice,
  prefix: numbering_prefix ?? '',
});

/** The last numbers that were used before this system gave numbers, each under its prefix. */
export async function findLastNumbers({ company_id, numbering_prefix }: CompanyRecord) {
  const own = await DianSettings.findOne({ where: { company_id } });
  return own?.last_numbers ?? { [numbering_prefix ?? '']: own?.last_number ?? null };
}

/** The last number of the company's series that a document holds, or that was used before. */
export async function lastNumberOf(company: CompanyRecord): Promise<number | null> {
  const series = seriesOf(company);
  const { [series.prefix]: before } = await findLastNumbers(company);
  const last = await DianDocument.findOne({
    where: series,
    columns: ['held_number'],
    order: { held_number: 'desc' },
  });
  const numbers = [before, last?.held_number].filter(number => typeof number === 'number');
  return numbers.length > 0 ? Math.max(...numbers) : null;
}

/**
 * Finds a number for a document: the one that it had, or else one that another document gave back, or the next. Call
 * it in the transaction that stores the document, with the company locked.
 */
export async function findNumber(company: CompanyRecord, earlier?: Numbered) {
  const { numbering_from: first, numbering_to: last } = company;
  if (!first || !last) throw new HttpError(400, 'Falta el rango de numeración de la resolución.');
  const series = seriesOf(company);
  const { [series.prefix]: before } = await findLastNumbers(company);
  const isAllowed = (number: number) => number >= first && number <= last && number > (before ?? 0);
  const own = earlier?.prefix === series.prefix ? [numberOf(earlier)] : [];
  const returned = await findReturned(company);
  const next = Math.max(first, ((await lastNumberOf(company)) ?? 0) + 1);
  const gaps = returned.filter(number => number < next);
  const number = (await findFree(series, [...own, ...gaps].filter(isAllowed))) ?? next;
  if (number <= last) return number;
  throw new HttpError(400, 'La resolución no tiene más números. Revisa el rango y el último número usado.');
}

type Numbered = Pick<ListedDocument, 'prefix' | 'full_number'>;

const numberOf = ({ prefix, full_number }: Numbered) => Number(full_number?.slice(prefix.length));

/** The numbers of the series that a document had to give back, the lowest first. */
async function findReturned(company: CompanyRecord): Promise<number[]> {
  await releaseUnneeded(company);
  const documents = await DianDocument.findAll({
    where: { ...seriesOf(company), held_number: null, full_number: not(null) },
    columns: ['prefix', 'full_number'],
  });
  return documents.map(numberOf).sort((left, right) => left - right);
}

/**
 * What never went out needs no number once its sale was cancelled or deleted, nor does a test once the company invoices
 * in earnest.
 */
const releaseUnneeded = ({ company_id, dian_environment }: CompanyRecord) =>
  db.run(
    `UPDATE dian_documents SET held_number = NULL
     WHERE company_id = ? AND sent_at IS NULL AND (
       (environment = 'HABILITATION' AND ? = 'PRODUCTION')
       OR (document_type = 'INVOICE' AND sale_id IS NOT NULL AND NOT EXISTS (SELECT 1 FROM pos_sales AS sale
         WHERE sale.sale_id = dian_documents.sale_id AND sale.status <> 'CANCELLED')))`,
    [company_id, dian_environment],
  );

async function findFree(series: ReturnType<typeof seriesOf>, numbers: number[]): Promise<number | undefined> {
  const holders = await DianDocument.findAll({
    where: { ...series, held_number: numbers },
    columns: ['held_number'],
  });
  const held = new Set(holders.map(({ held_number }) => held_number));
  return numbers.find(number => !held.has(number));
}
