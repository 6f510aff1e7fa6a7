import type { UseFormReturn } from 'react-hook-form';
import { saleLevelAmounts, totalsOf } from '../../../shared/amounts.ts';
import { pickFormValues } from '../../shell/records/mergeChanges.ts';
import type { Language } from '../../shell/texts/language.ts';
import {
  readAmount,
  readQuantity,
  readSigned,
  writeAmount,
  writeQuantity,
} from '../../shell/values/amounts.ts';
import { formatShopTime } from '../../shell/values/times.ts';
import type { Quotation } from './quotationTypes.ts';

export const newFormLine = {
  product_id: '',
  description: '',
  quantity: '1',
  unit_price: '',
  discount: '',
  tax: '',
};

type QuotationLine = Quotation['items'][number];

/** Line of the form, with the texts that the user types. */
export type QuotationFormLine = typeof newFormLine & {
  /** Identifies the line when forms are merged: its product and position, because each update changes its id. */
  key?: string;
  /** Stored line with values that the form does not show. Undefined after another product was selected. */
  stored?: QuotationLine | undefined;
};

export const newQuotationForm = {
  client_id: '',
  valid_until: '',
  status: 'draft' as Quotation['status'],
  notes: '',
  terms: '',
  items: [newFormLine] as QuotationFormLine[],
  /** Discount and tax on the whole quotation. The form does not show them, but its total includes them. */
  discount: 0,
  tax: 0,
};

/** Fields that are stored together, because the amounts belong to the lines. */
export const QUOTATION_FIELD_GROUPS = [['items', 'discount', 'tax']];

type QuotationForm = typeof newQuotationForm;
export type QuotationFormReturn = UseFormReturn<QuotationForm>;

function toFormLine(
  stored: QuotationLine,
  index: number,
  lines: readonly QuotationLine[],
): QuotationFormLine {
  const before = lines.slice(0, index).filter(({ product_id }) => product_id === stored.product_id);
  return {
    key: `${stored.product_id}-${before.length}`,
    product_id: String(stored.product_id),
    description: stored.description || stored.product?.name || '',
    quantity: writeQuantity(stored.quantity),
    unit_price: writeAmount(stored.unit_price),
    discount: writeAmount(stored.discount),
    tax: writeAmount(stored.tax),
    stored,
  };
}

export const toQuotationForm = (quotation: Quotation): QuotationForm => ({
  ...pickFormValues(quotation, newQuotationForm),
  client_id: String(quotation.client_id ?? ''),
  valid_until: toDateFieldValue(quotation.valid_until),
  items: quotation.items.length > 0 ? quotation.items.map(toFormLine) : [newFormLine],
  ...saleLevelAmounts(quotation, quotation.items),
});

const toDateFieldValue = (validUntil: string | null) => validUntil?.slice(0, 10) ?? '';

/** Reads a discount or a tax. Earlier versions stored negative ones. An empty text means 0. */
export const readSignedAmount = (text: string) => (text.trim() === '' ? 0 : readSigned(text, readAmount));

/** True if the user has not begun to fill in the line. */
export const isBlank = ({ product_id, description, unit_price, discount, tax }: QuotationFormLine) =>
  [product_id, description, unit_price, discount, tax].every(text => text.trim() === '');

/** Amounts of a line. Invalid ones are NaN, and so are their totals. */
const amountsOf = (line: QuotationFormLine) => ({
  quantity: readQuantity(line.quantity) ?? Number.NaN,
  unit_price: readSignedAmount(line.unit_price) ?? Number.NaN,
  discount: readSignedAmount(line.discount) ?? Number.NaN,
  tax: readSignedAmount(line.tax) ?? Number.NaN,
});

export const formTotals = ({ items, ...orderLevel }: Pick<QuotationForm, 'items' | 'discount' | 'tax'>) =>
  totalsOf(items.filter(line => !isBlank(line)).map(amountsOf), orderLevel);

export const formLineTotal = (line: QuotationFormLine) =>
  formTotals({ items: [line], discount: 0, tax: 0 }).total_amount;

/** Lines in the format of the request body. */
export const itemsBodyOf = ({ items }: QuotationForm) => ({
  items: items
    .filter(line => !isBlank(line))
    .map(line => ({
      product_id: Number(line.product_id),
      presentation_id: line.stored?.presentation_id,
      cost_price: line.stored?.cost_price,
      description: line.description,
      ...amountsOf(line),
    })),
});

/** Formats the last day of a quotation without converting time zones. Undefined if it has none. */
export function formatValidity(validUntil: string | null, language: Language): string | undefined {
  const day = toDateFieldValue(validUntil);
  return day ? formatShopTime(day, 'date', language) : undefined;
}
