/*
 * Turns a quotation form into column values and totals, without storing anything. `readColumns`
 * covers the descriptive columns, while the totals come either from new lines through
 * `calculateTotals` or, if the lines stay, from the stored amounts through `changedTotals`. Both
 * ways end in the same check against negative results.
 */
import { roundMoney, totalsOf } from '../../../shared/amounts.ts';
import { HttpError } from '../../lib/errors.ts';
import type { FormColumns } from '../../lib/model/types.ts';
import { QUOTATION_STATUSES, type Quotation } from '../../model/sales/quotation.ts';
import { normalizeBusinessDateTime } from '../../utils/businessTime.ts';
import { type JsonRecord, readKey, readText } from '../../utils/input.ts';
import { requireClient } from '../companyRecords.ts';
import { type QuotationLine, readEmptyAsZero, requireNonNegativeAmounts } from './quotationItems.ts';

/** Columns that the form contains. The others are undefined and stay unchanged. */
export async function readColumns(form: JsonRecord, companyId: number) {
  const { client_id } = form;
  // Null or an empty text skips this check and removes the client below.
  if (client_id) await requireClient(client_id, companyId);
  // The reader runs only for fields in the form, so an empty `notes` becomes null and clears the
  // column, while a missing one gives undefined.
  const named = <Value>(name: string, read: (text: string | undefined) => Value) =>
    form[name] === undefined ? undefined : read(readText(form[name]));
  return {
    client_id: client_id === undefined ? undefined : (readKey(client_id) ?? null),
    issue_date: named('issue_date', normalizeBusinessDateTime),
    valid_until: named('valid_until', text => (text ? normalizeBusinessDateTime(text) : null)),
    status: named('status', readStatus),
    notes: named('notes', text => text || null),
    terms: named('terms', text => text || null),
  } satisfies FormColumns<
    typeof Quotation,
    keyof Amounts | 'total_amount' | 'quotation_number' | 'converted_sale_id' | 'created_by'
  >;
}

/** Reads a status. Unknown values mean a draft. */
export function readStatus(value: unknown) {
  const word = readText(value)?.trim().toLowerCase();
  return QUOTATION_STATUSES.find(status => status === word) ?? 'draft';
}

export function calculateTotals(lines: readonly QuotationLine[], { discount, tax }: JsonRecord) {
  // Missing or unreadable amounts count as 0, even in an update: new lines sent without a discount
  // do not keep the stored one.
  const beside = { discount: readEmptyAsZero(discount) ?? 0, tax: readEmptyAsZero(tax) ?? 0 };
  return requireNonNegativeTotals(totalsOf(lines, beside));
}

type Totals = Record<'discount' | 'tax' | 'total_amount', number>;

/**
 * Returns its argument with its own type, so that further members such as a subtotal survive. A
 * total of exactly 0 is accepted.
 */
function requireNonNegativeTotals<Checked extends Totals>(totals: Checked): Checked {
  requireNonNegativeAmounts([totals]);
  if (totals.total_amount < 0) throw new HttpError(400, 'El total de la cotización no puede ser menor que 0');
  return totals;
}

type Amounts = Record<'subtotal' | 'discount' | 'tax', number>;

/**
 * Totals after a change of discount or tax without new lines. An amount in the form replaces the stored one, which
 * includes that of the lines.
 */
export function changedTotals(stored: Amounts, form: JsonRecord) {
  // Without either amount there is nothing to recalculate, and the empty object leaves the stored
  // totals as they are.
  if (form.discount === undefined && form.tax === undefined) return {};
  // A missing field keeps the stored amount, but an empty one sets it to 0.
  const amount = (name: 'discount' | 'tax') =>
    form[name] === undefined ? stored[name] : (readEmptyAsZero(form[name]) ?? 0);
  const discount = amount('discount');
  const tax = amount('tax');
  // With a stored subtotal of 100, discount of 10 and tax of 18, a form with only a discount of 25
  // gives 100 - 25 + 18 = 93. A discount of 120 would give -2 and be refused.
  return requireNonNegativeTotals({
    discount,
    tax,
    total_amount: roundMoney(stored.subtotal - discount + tax),
  });
}
