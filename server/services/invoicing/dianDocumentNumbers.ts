import { db } from '../../lib/database.ts';
import { HttpError } from '../../lib/errors.ts';
import { not } from '../../lib/model/conditions.ts';
import { DianDocument } from '../../model/invoicing/dianDocument.ts';
import { DianSettings } from '../../model/invoicing/dianSettings.ts';
import { invoicingChannel, type ListedDocument } from './invoicingChannel.ts';
import type { CompanyRecord } from './remoteCompany.ts';

/** Number series for the company's next document. Practice mode has its own series. */
export const seriesOf = ({ company_id, numbering_prefix }: CompanyRecord) => ({
  company_id,
  is_practice: invoicingChannel().isPractice,
  prefix: numbering_prefix ?? '',
});

/** Last numbers used outside this system, by prefix. */
export async function findExternalLastNumbers({ company_id, numbering_prefix }: CompanyRecord) {
  const own = await DianSettings.findOne({ where: { company_id } });
  return own?.last_numbers ?? { [numbering_prefix ?? '']: own?.last_number ?? null };
}

/** Highest number of the company's series, among its documents and the numbers used outside this system. */
export async function findLastUsedNumber(company: CompanyRecord): Promise<number | null> {
  const series = seriesOf(company);
  const { [series.prefix]: before } = await findExternalLastNumbers(company);
  const last = await DianDocument.findOne({
    where: series,
    columns: ['held_number'],
    order: { held_number: 'desc' },
  });
  const numbers = [before, last?.held_number].filter(number => typeof number === 'number');
  return numbers.length > 0 ? Math.max(...numbers) : null;
}

/**
 * Returns the rule for numbers of new documents: within the range of the resolution, and above those used outside this
 * system.
 */
async function findNumberRule(company: CompanyRecord) {
  const { numbering_from: first, numbering_to: last, numbering_prefix } = company;
  const { [numbering_prefix ?? '']: before } = await findExternalLastNumbers(company);
  return (number: number) => number >= (first ?? 0) && number <= (last ?? number) && number > (before ?? 0);
}

/**
 * Returns a function that tells whether a document can be sent with its number. Otherwise it gets a new one, because it
 * has lost its own, or the company's present resolution does not contain it.
 */
export async function findNumberCheck(company: CompanyRecord) {
  const { prefix } = seriesOf(company);
  const isAllowed = await findNumberRule(company);
  // A number in the payload was assigned by the client, which knows the invoice by it.
  return ({ held_number, payload, ...document }: ListedDocument) =>
    held_number !== null && document.prefix === prefix && Boolean(payload.number || isAllowed(held_number));
}

/**
 * Finds a number for a document: its previous one, or else one released by another document, or else the next. Call it
 * in the transaction that stores the document, with the company locked.
 */
export async function findNextNumber(company: CompanyRecord, earlier?: Numbered) {
  const { numbering_from: first, numbering_to: last } = company;
  if (!first || !last) throw new HttpError(400, 'Falta el rango de numeración de la resolución.');
  const series = seriesOf(company);
  const isAllowed = await findNumberRule(company);
  const own = earlier?.prefix === series.prefix ? [numberOf(earlier)] : [];
  const returned = await findReleasedNumbers(company);
  const next = Math.max(first, ((await findLastUsedNumber(company)) ?? 0) + 1);
  const gaps = returned.filter(number => number < next);
  const number = (await findFirstFree(series, [...own, ...gaps].filter(isAllowed))) ?? next;
  if (number <= last) return number;
  throw new HttpError(400, 'La resolución no tiene más números. Revisa el rango y el último número usado.');
}

type Numbered = Pick<ListedDocument, 'prefix' | 'full_number'>;

const numberOf = ({ prefix, full_number }: Numbered) => Number(full_number?.slice(prefix.length));

/** Released numbers of the series, lowest first. */
async function findReleasedNumbers(company: CompanyRecord): Promise<number[]> {
  await releaseUnneededNumbers(company);
  const documents = await DianDocument.findAll({
    where: { ...seriesOf(company), held_number: null, full_number: not(null) },
    columns: ['prefix', 'full_number'],
  });
  return documents.map(numberOf).sort((left, right) => left - right);
}

/** SQL condition for invoices whose sale was cancelled or deleted. They can no longer be sent. */
export const isOfCancelledSaleSql = `(document_type = 'INVOICE' AND sale_id IS NOT NULL AND NOT EXISTS (
  SELECT 1 FROM pos_sales AS sale WHERE sale.sale_id = dian_documents.sale_id AND sale.status <> 'CANCELLED'))`;

/**
 * Releases the numbers of unsent documents: invoices of cancelled or deleted sales, notes that are not needed any more, and
 * tests after the company has switched to production.
 */
const releaseUnneededNumbers = ({ company_id, dian_environment }: CompanyRecord) =>
  db.run(
    `UPDATE dian_documents SET held_number = NULL
     WHERE company_id = ? AND sent_at IS NULL
       AND ((environment = 'HABILITATION' AND ? = 'PRODUCTION') OR due = 'NOTHING' OR ${isOfCancelledSaleSql})`,
    [company_id, dian_environment],
  );

async function findFirstFree(
  series: ReturnType<typeof seriesOf>,
  numbers: number[],
): Promise<number | undefined> {
  const holders = await DianDocument.findAll({
    where: { ...series, held_number: numbers },
    columns: ['held_number'],
  });
  const held = new Set(holders.map(({ held_number }) => held_number));
  return numbers.find(number => !held.has(number));
}
