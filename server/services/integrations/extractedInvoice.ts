/*
 * Turns the loosely structured answer of the language model into an invoice with fixed fields.
 * normalizePayload accepts several names and places for the same value, passes each item through
 * normalizeItem, and sends numbers through normalizeNumber and dates through normalizeDate.
 * Numbers that cannot be read become 0 instead of raising an error, so one bad field does not lose
 * the whole invoice.
 */
import { readAmount, readPercentage, readQuantity } from '../../../shared/amounts.ts';
import { asJsonRecord, type JsonRecord, trimmedText } from '../../utils/input.ts';

/** Converts the model's answer about an invoice into the format of electronic invoices. */
export function normalizePayload(answer: JsonRecord) {
  const invoice = asJsonRecord(answer.invoice);
  const totals = asJsonRecord(answer.totals);
  // A total that is missing, empty or 0 in totals is looked up at the top level of the answer.
  const total = (name: string) => normalizeNumber(totals[name] || answer[name]);
  const items = Array.isArray(answer.items) ? answer.items : [];
  // Positions are given before the filter, so they keep the order of the answer and may have gaps:
  // if the second of three items has a negative price, ocr-1 and ocr-3 remain.
  return {
    supplier: asJsonRecord(answer.supplier ?? answer.vendor),
    customer: asJsonRecord(answer.customer),
    invoice: {
      number: trimmedText(invoice.number || answer.number),
      prefix: trimmedText(invoice.prefix || answer.prefix),
      issue_date: normalizeDate(invoice.issue_date || answer.issue_date || answer.date),
      currency: trimmedText(invoice.currency || answer.currency, 'COP'),
    },
    items: items
      .map((item, index) => normalizeItem(asJsonRecord(item), index + 1))
      .filter(({ title, unit_price }) => title && unit_price >= 0),
    totals: { subtotal: total('subtotal'), tax: total('tax'), total: total('total') },
    payment: asJsonRecord(answer.payment),
    confidence: normalizeNumber(answer.confidence ?? answer.confidence_score),
    warnings: Array.isArray(answer.warnings) ? answer.warnings : [],
  };
}

function normalizeItem(item: JsonRecord, position: number) {
  const { name, title, description, sku, code, code_identification } = item;
  // Takes the first value that is present, and a price of 0 is present: it is kept, and the
  // alternative names are not consulted.
  const read = (...values: unknown[]) => normalizeNumber(firstPresent(values));
  const taxRate = normalizeNumber(firstPresent([item.tax_rate, item.iva, item.tax_percent]), readPercentage);
  const quantity = normalizeNumber(
    firstPresent([item.quantity, item.qty, item.invoiced_quantity]),
    parseQuantity,
  );
  // A quantity that is missing, unreadable, zero or negative counts as 1.
  const invoiced_quantity = quantity > 0 ? quantity : 1;
  const unit_price = read(item.unit_price, item.price, item.price_amount);
  const total = read(item.total, item.line_total, item.line_extension_amount);
  // The line total of the invoice takes precedence, since it may include discounts or rounding.
  // Without a positive one, 3 units at 1500 give 4500.
  const amount = total > 0 ? total : invoiced_quantity * unit_price;
  return {
    id: trimmedText(item.id, `ocr-${position}`),
    title: trimmedText(name || title || description, `Producto ${position}`),
    description: trimmedText(description || name || title, `Producto ${position}`),
    code_identification: trimmedText(sku || code || code_identification, `OCR-${position}`),
    type_item_identification_id: trimmedText(item.type_item_identification_id, '1'),
    unit_measure_id: trimmedText(item.unit_measure_id, '70'),
    invoiced_quantity,
    unit_price,
    line_extension_amount: amount,
    tax_totals: taxOf(amount, taxRate),
    allowance_charges: [],
  };
}

/**
 * Skips null and undefined, but keeps 0 and empty texts, unlike the || used for names and numbers
 * of the invoice.
 */
const firstPresent = (values: unknown[]) => values.find(value => (value ?? null) !== null);

/**
 * A single comma is a decimal separator in quantities ("2,500" kg is 2.5), but a thousands separator in amounts (2500).
 */
const parseQuantity = (digits: string) =>
  /^\d+,\d+$/.test(digits) ? readQuantity(digits) : readAmount(digits);

/**
 * The amount counts as the base before tax: 100000 at 19 percent gives a tax of 19000. Without a
 * positive rate there is no tax entry at all.
 */
function taxOf(taxable_amount: number, percent: number) {
  if (percent <= 0) return [];
  const tax_amount = (taxable_amount * percent) / 100;
  return [{ id: 1, tax_id: 1, tax_category_id: '01', name: 'IVA', percent, tax_amount, taxable_amount }];
}

/** Parses a number, or an amount as written on invoices: "$ 2.500,00", "1,234.56", "0.500 kg". */
export function normalizeNumber(value: unknown, read = readAmount): number {
  // NaN and infinite numbers become 0, so they cannot spread into the calculated amounts.
  if (typeof value === 'number') return Number.isFinite(value) ? value : 0;
  // Also removes the period after abbreviations such as "COP.".
  const text = trimmedText(value || '').replace(/\p{L}+\.?/gu, '');
  // Drops currency signs, spaces and a trailing separator, so "$ 2.500,00" reaches the reader as
  // "2.500,00".
  const digits = text.replace(/[^\d.,]/g, '').replace(/[.,]+$/, '');
  // Falls back to the quantity format, because programs print amounts with more decimals: "2521.0084".
  const amount = read(digits) ?? readQuantity(digits) ?? 0;
  // A minus sign counts if it stands before the first digit, as in "$ -1.200". The sign is taken
  // from text, as digits has lost it.
  return /^\D*-/.test(text) ? -amount : amount;
}

/** Converts dates with the day first, as in Colombia, or the year first. Dates in words stay unchanged. */
function normalizeDate(value: unknown): string {
  const text = trimmedText(value);
  // Day first: "5/3/2024" becomes "2024-03-05".
  const [, day, month, year] = /^(\d{1,2})[/-](\d{1,2})[/-](\d{4})$/.exec(text) ?? [];
  if (year) return isoDate(year, month, day);
  // The pattern is open at the end, so a time after the date is cut off: "2024-3-5T10:00" becomes
  // "2024-03-05".
  const [, first, second, third] = /^(\d{4})-(\d{1,2})-(\d{1,2})/.exec(text) ?? [];
  return first ? isoDate(first, second, third) : text;
}

const isoDate = (year: string, month = '', day = '') =>
  [year, month.padStart(2, '0'), day.padStart(2, '0')].join('-');
