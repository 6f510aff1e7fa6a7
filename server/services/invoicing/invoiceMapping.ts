import { totalsOf } from '../../../shared/amounts.ts';
import { HttpError } from '../../lib/errors.ts';
import { businessInstant } from '../../utils/businessTime.ts';
import { asJsonRecord, type JsonRecord, pick, readNumber } from '../../utils/input.ts';
import type { getSaleById } from '../sales/saleReading.ts';
import { normalizeIdentification } from './invoiceCustomer.ts';
import type { DocumentRecord } from './invoicingChannel.ts';
import { departmentOf, extractMunicipalityCode, textOf } from './taxValues.ts';

export type ServedSale = Awaited<ReturnType<typeof getSaleById>>;

/** Invoice as a request describes it. Any member may be missing. */
export type InvoiceInput = Record<string, unknown>;

/** Request body of an invoice, without its number. The billing service calculates the totals. */
export function mapInvoice(input: InvoiceInput) {
  const customer = asJsonRecord(input.customer);
  const { email } = customer;
  const paymentForm = asJsonRecord(input.payment_form);
  const lines = Array.isArray(input.invoice_lines) ? input.invoice_lines : [];
  return {
    issue_date: issueDateOf(input),
    auto_sign: true,
    auto_send: true,
    send_email: Boolean(email),
    email: email ? { to: email } : undefined,
    payment_form_code: textOf(paymentForm.payment_form_id),
    payment_means_code: textOf(paymentForm.payment_method_id) ?? '10',
    client: mapCustomer(customer),
    items: lines.map(line => mapLine(asJsonRecord(line))),
  };
}

/** Customer name and total of a document, calculated like the billing service does. */
export function summaryOf({ payload }: Pick<DocumentRecord, 'payload'>) {
  const { client, items } = mapInvoice(payload);
  const taxed = items.map(item => ({
    ...item,
    tax: ((item.quantity * item.unit_price - item.discount) * item.tax_rate) / 100,
  }));
  const { total_amount } = totalsOf(taxed, { discount: 0, tax: 0 });
  return { customer_name: textOf(client.name) ?? '', total_amount };
}

/** Issue time of a sent invoice. */
export const issueTimeOf = ({ payload, sent_at, created_at }: DocumentRecord) =>
  issueDateOf(payload, businessInstant(sent_at ?? created_at));

/** Dates without a time zone are in the business time zone, not in the server's own. */
function issueDateOf({ date, time }: InvoiceInput, sentAt = new Date().toISOString()): string {
  if (!date) return sentAt;
  const moment = `${date} ${time || '00:00:00'}`;
  if (!Number.isNaN(Date.parse(moment))) return businessInstant(moment);
  throw new HttpError(400, 'La fecha de la factura no es válida.');
}

/** Codes of the tax authority for means of payment. */
const PAYMENT_MEANS_CODES = { CASH: '10', CARD: '48', UPI: '47', GPAY: '47', OTHER: '1' } as const;
const DEBIT_CARD_CODE = '49';

/** Payment terms (immediate or credit) and means of payment. The means is unknown while the sale is unpaid. */
export function paymentFormOf({ payment_status, paymentMethod }: ServedSale) {
  if (payment_status === 'PENDING')
    return { payment_form_id: '2', payment_method_id: PAYMENT_MEANS_CODES.OTHER };
  return { payment_form_id: '1', payment_method_id: paymentMeansOf(paymentMethod) };
}

/** The shop has one payment type for cards, so a debit card is recognized by the method's name. */
function paymentMeansOf(method: ServedSale['paymentMethod']): string {
  if (method?.type === 'CARD' && /d[eé]bit/i.test(method.name)) return DEBIT_CARD_CODE;
  return PAYMENT_MEANS_CODES[method?.type ?? 'OTHER'];
}

function mapCustomer(customer: JsonRecord) {
  const municipality = extractMunicipalityCode(customer.city_id);
  const documentType = textOf(customer.type_document_identification_id) ?? '31';
  return {
    ...pick(customer, ['name', 'email', 'phone', 'address']),
    identification_number: normalizeIdentification(customer.identification_number, documentType).number,
    business_name: customer.name,
    document_type: documentType,
    organization_type: textOf(customer.type_organization_id) ?? '2',
    tax_regime: textOf(customer.type_regimes_id) ?? textOf(customer.type_regime_id) ?? 'R-99-PN',
    municipality_code: municipality,
    department_code: departmentOf(municipality),
  };
}

function mapLine(line: JsonRecord) {
  const [charge] = [line.allowance_charges].flat();
  const [total] = [line.tax_totals].flat();
  const tax = asJsonRecord(total);
  return {
    sku: textOf(line.code_identification) ?? textOf(line.id) ?? '',
    name: line.title || line.description || 'Item',
    quantity: readQuantity(line.invoiced_quantity ?? line.quantity ?? 1),
    unit_price: readNumber(line.unit_price) ?? 0,
    discount: readNumber(asJsonRecord(charge).amount) ?? 0,
    tax_rate: readNumber(tax.percent) ?? 0,
    tax_code: textOf(tax.tax_category_id) ?? '01',
    tax_name: tax.name || 'IVA',
  };
}

function readQuantity(value: unknown): number {
  const quantity = readNumber(value) ?? 0;
  if (quantity > 0) return quantity;
  throw new HttpError(400, 'La cantidad de cada producto debe ser mayor que cero.');
}
