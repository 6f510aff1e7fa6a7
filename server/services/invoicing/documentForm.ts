import { amountsBesideLines, roundMoney, roundTo, splitAmount, toCents } from '../../../shared/amounts.ts';
import { HttpError } from '../../lib/errors.ts';
import { filled, type JsonRecord, pick, readNumber, recordOf } from '../../utils/input.ts';
import { type InvoiceInput, paymentFormOf, type ServedSale } from './invoiceMapping.ts';

/** Whom an invoice names that is for nobody in particular. */
const ANYBODY = {
  name: 'Consumidor final',
  identification_number: '222222222222',
  document_type: '13',
};

/** A document whose taxes and discounts are amounts, as the shop writes them, becomes one with tax rates. */
export function invoiceOf(form: JsonRecord): InvoiceInput {
  const client = recordOf(form.client);
  if (!client.name || !client.identification_number)
    refuse('Falta el nombre o la identificación del cliente.');
  const items = withWholeAmounts(form, readItems(form.items));
  const total = items.reduce((sum, item) => sum + item.net + item.tax, 0);
  const expected = readNumber(form.total_amount);
  // What the rounding of its lines can cost a document.
  if (expected !== undefined && Math.abs(toCents(total) - toCents(expected)) > 1) {
    refuse('El total del documento no coincide con sus productos.');
  }
  return { customer: customerOf(client), invoice_lines: items.map(lineOf) };
}

/** The same for a sale. The form can name the client, for the shop knows no tax numbers. */
export function invoiceOfSale(sale: ServedSale, form: JsonRecord): InvoiceInput {
  const { email, phone } = sale.client ?? {};
  const invoice = invoiceOf({
    ...sale,
    client: { ...ANYBODY, email, phone, ...filled(recordOf(form.client)) },
    items: sale.saleItems.map(({ product, ...line }) => ({
      ...line,
      sku: product?.sku,
      name: product?.name,
    })),
  });
  return { ...invoice, payment_form: paymentFormOf(sale) };
}

function readItems(items: unknown) {
  if (!Array.isArray(items) || items.length === 0) refuse('El documento necesita al menos un producto.');
  return (items as unknown[]).map(given => {
    const item = recordOf(given);
    const amountOf = (name: string) => readNumber(item[name] || 0) ?? refuse('Un valor no es un número.');
    const quantity = amountOf('quantity');
    if (quantity <= 0) refuse('La cantidad de cada producto debe ser mayor que cero.');
    const [unit_price, discount, tax] = [amountOf('unit_price'), amountOf('discount'), amountOf('tax')];
    const { product_id, sku, name } = item;
    return { product_id, sku, name, quantity, unit_price, discount, tax };
  });
}

/** What was given or charged on the whole document goes to its lines, for an invoice has it nowhere else. */
function withWholeAmounts(form: JsonRecord, items: ReturnType<typeof readItems>) {
  const whole = (name: 'discount' | 'tax') =>
    readNumber(form[name]) ?? items.reduce((sum, item) => sum + item[name], 0);
  const beside = amountsBesideLines({ discount: whole('discount'), tax: whole('tax') }, items);
  if (beside.discount < 0 || beside.tax < 0) {
    refuse('Los impuestos o descuentos de los productos suman más que los del documento.');
  }
  const discounted = spread(items, 'discount', beside.discount);
  const taxed = spread(discounted, 'tax', beside.tax);
  return taxed.map(item => ({ ...item, net: netOf(item) }));
}

type Amounts = Record<'quantity' | 'unit_price' | 'discount' | 'tax', number>;

const netOf = ({ quantity, unit_price, discount }: Amounts) => roundMoney(quantity * unit_price - discount);

function spread<Item extends Amounts>(items: Item[], name: 'discount' | 'tax', amount: number): Item[] {
  if (amount === 0) return items;
  const shares = splitAmount(amount, items.map(netOf));
  return items.map((item, index) => ({ ...item, [name]: roundMoney(item[name] + (shares[index] ?? 0)) }));
}

type Item = ReturnType<typeof withWholeAmounts>[number];

const lineOf = ({ product_id, sku, name, quantity, unit_price, discount, tax, net }: Item) =>
  filled({
    /** Of a sale: by it the product is known again under another name. */
    product_id,
    code_identification: sku,
    title: name,
    invoiced_quantity: quantity,
    unit_price,
    allowance_charges: [{ amount: discount }],
    tax_totals: [{ percent: taxRate(tax, net) }],
  });

/** The rate behind an amount of tax. Rates are whole, but for amounts that no whole rate gives to the peso. */
function taxRate(tax: number, net: number): number {
  if (tax === 0) return 0;
  if (net <= 0) return refuse('Un producto sin valor no puede tener impuesto.');
  const rate = (tax / net) * 100;
  const whole = roundTo(rate, 0);
  return Math.abs((net * whole) / 100 - tax) < 1 ? whole : roundTo(rate, 2);
}

const customerOf = (client: JsonRecord) =>
  filled({
    ...pick(client, ['name', 'identification_number', 'email', 'phone', 'address']),
    type_document_identification_id:
      client.document_type ??
      (client.identification_number === ANYBODY.identification_number ? ANYBODY.document_type : undefined),
    type_organization_id: client.organization_type,
    type_regime_id: client.tax_regime,
    city_id: client.municipality_code,
  });

function refuse(message: string): never {
  throw new HttpError(400, message);
}
