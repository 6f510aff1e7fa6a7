import type { UseFormReturn } from 'react-hook-form';
import { amountsBesideLines, totalsOf } from '../../../shared/amounts.ts';
import { valuesIn } from '../../shell/records/recordValues.ts';
import type { Language } from '../../shell/texts/language.ts';
import {
  readAmount,
  readQuantity,
  readSigned,
  writeAmount,
  writeQuantity,
} from '../../shell/values/amounts.ts';
import { writeClock } from '../../shell/values/times.ts';
import type { Quotation } from './quotation.ts';

export const newFormLine = {
  product_id: '',
  description: '',
  quantity: '1',
  unit_price: '',
  discount: '',
  tax: '',
};

type QuotationLine = Quotation['items'][number];

/** A line as it is typed. */
export type QuotationFormLine = typeof newFormLine & {
  /** Its place among those with its product: a quotation that is changed gets new lines, with keys of their own. */
  key?: string;
  /** The stored line, for what the form does not show. Another product has nothing of it. */
  stored?: QuotationLine | undefined;
};

export const newQuotationForm = {
  client_id: '',
  valid_until: '',
  status: 'draft' as Quotation['status'],
  notes: '',
  terms: '',
  items: [newFormLine] as QuotationFormLine[],
  /** Given and charged on the whole offer. The form does not show them, and the total counts them. */
  discount: 0,
  tax: 0,
};

/** What is offered, and for how much. */
export const QUOTATION_GROUPS = [['items', 'discount', 'tax']];

export type QuotationForm = typeof newQuotationForm;
export type QuotationFormOf = UseFormReturn<QuotationForm>;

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
  ...valuesIn(quotation, newQuotationForm),
  client_id: String(quotation.client_id ?? ''),
  valid_until: toDateFieldValue(quotation.valid_until),
  items: quotation.items.length > 0 ? quotation.items.map(toFormLine) : [newFormLine],
  ...amountsBesideLines(quotation, quotation.items),
});

const toDateFieldValue = (validUntil: string | null) => validUntil?.slice(0, 10) ?? '';

/** A discount or a tax. A negative one turns it round; none is typed for 0. */
export const readSignedAmount = (text: string) => (text.trim() === '' ? 0 : readSigned(text, readAmount));

/** A line that nobody has begun to fill in. */
export const isBlank = ({ product_id, description, unit_price, discount, tax }: QuotationFormLine) =>
  [product_id, description, unit_price, discount, tax].every(text => text.trim() === '');

/** What cannot be read is no number, and neither is a sum that it belongs to. */
const amountsOf = (line: QuotationFormLine) => ({
  quantity: readQuantity(line.quantity) ?? Number.NaN,
  unit_price: readSignedAmount(line.unit_price) ?? Number.NaN,
  discount: readSignedAmount(line.discount) ?? Number.NaN,
  tax: readSignedAmount(line.tax) ?? Number.NaN,
});

export const formTotals = ({ items, ...beside }: Pick<QuotationForm, 'items' | 'discount' | 'tax'>) =>
  totalsOf(items.filter(line => !isBlank(line)).map(amountsOf), beside);

export const formLineTotal = (line: QuotationFormLine) =>
  formTotals({ items: [line], discount: 0, tax: 0 }).total_amount;

/** What the server stores of the lines. */
export const linesOf = ({ items }: QuotationForm) => ({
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

/** The last day of an offer, which no time zone shifts; nothing without one. */
export function formatValidity(validUntil: string | null, language: Language): string | undefined {
  const day = toDateFieldValue(validUntil);
  return day ? writeClock(day, 'date', language) : undefined;
}
