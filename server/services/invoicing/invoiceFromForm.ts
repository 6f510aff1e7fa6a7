import { roundMoney, roundTo, saleLevelAmounts, splitAmount, toCents } from '../../../shared/amounts.ts';
import { HttpError } from '../../lib/errors.ts';
import { asJsonRecord, type JsonRecord, omitEmpty, readNumber } from '../../utils/input.ts';
import { customerOf, FINAL_CONSUMER } from './invoiceCustomer.ts';
import { type InvoiceInput, paymentFormOf, type ServedSale } from './invoiceMapping.ts';

/** Invoice from a form. Converts the amounts of tax and discount into tax rates and line discounts. */
export function invoiceFromForm(form: JsonRecord): InvoiceInput {
  const client = asJsonRecord(form.client);
  if (!client.name || !client.identification_number)
    refuse('Falta el nombre o la identificación del cliente.');
  const items = distributeDocumentAmounts(form, readItems(form.items));
  const total = items.reduce((sum, item) => sum + item.net + item.tax, 0);
  const expected = readNumber(form.total_amount);
  // One cent of difference can result from rounding the lines.
  if (expected !== undefined && Math.abs(toCents(total) - toCents(expected)) > 1) {
    refuse('El total del documento no coincide con sus productos.');
  }
  return { customer: customerOf(client), invoice_lines: items.map(lineOf) };
}

/** Invoice of a sale. The form can add customer data, because clients have no tax numbers in the shop. */
export function invoiceFromSale(sale: ServedSale, form: JsonRecord): InvoiceInput {
  const { client_id, email, phone } = sale.client ?? {};
  const typed = omitEmpty(asJsonRecord(form.client));
  const { customer, ...invoice } = invoiceFromForm({
    ...sale,
    client: { ...FINAL_CONSUMER, email, phone, ...typed },
    items: sale.saleItems.map(({ product, ...line }) => ({
      ...line,
      sku: product?.sku,
      name: product?.name,
    })),
  });
  return {
    ...invoice,
    client_id: sale.client_id,
    /** `email_of_client` names the client of the shop whose address this is, which may be corrected later. */
    customer: { ...(customer as object), ...(!typed.email && { email_of_client: client_id }) },
    payment_form: paymentFormOf(sale),
  };
}

function readItems(items: unknown) {
  if (!Array.isArray(items) || items.length === 0) refuse('El documento necesita al menos un producto.');
  return (items as unknown[]).map(given => {
    const item = asJsonRecord(given);
    const amountOf = (name: string) => readNumber(item[name] || 0) ?? refuse('Un valor no es un número.');
    const quantity = amountOf('quantity');
    if (quantity <= 0) refuse('La cantidad de cada producto debe ser mayor que cero.');
    const [unit_price, discount, tax] = [amountOf('unit_price'), amountOf('discount'), amountOf('tax')];
    const { product_id, sku, name } = item;
    return { product_id, sku, name, quantity, unit_price, discount, tax };
  });
}

/** Distributes discount and tax of the whole document over its lines, because an invoice only has them per line. */
function distributeDocumentAmounts(form: JsonRecord, items: ReturnType<typeof readItems>) {
  const whole = (name: 'discount' | 'tax') =>
    readNumber(form[name]) ?? items.reduce((sum, item) => sum + item[name], 0);
  const beside = saleLevelAmounts({ discount: whole('discount'), tax: whole('tax') }, items);
  if (beside.discount < 0 || beside.tax < 0) {
    refuse('Los impuestos o descuentos de los productos suman más que los del documento.');
  }
  const discounted = distributeAmount(items, 'discount', beside.discount);
  const taxed = distributeAmount(discounted, 'tax', beside.tax);
  return taxed.map(item => ({ ...item, net: netOf(item) }));
}

type Amounts = Record<'quantity' | 'unit_price' | 'discount' | 'tax', number>;

const netOf = ({ quantity, unit_price, discount }: Amounts) => roundMoney(quantity * unit_price - discount);

function distributeAmount<Item extends Amounts>(
  items: Item[],
  name: 'discount' | 'tax',
  amount: number,
): Item[] {
  if (amount === 0) return items;
  const shares = splitAmount(amount, items.map(netOf));
  return items.map((item, index) => ({ ...item, [name]: roundMoney(item[name] + (shares[index] ?? 0)) }));
}

type Item = ReturnType<typeof distributeDocumentAmounts>[number];

const lineOf = ({ product_id, sku, name, quantity, unit_price, discount, tax, net }: Item) =>
  omitEmpty({
    /** Identifies the product of a sale even if it is renamed later. */
    product_id,
    code_identification: sku,
    title: name,
    invoiced_quantity: quantity,
    unit_price,
    allowance_charges: [{ amount: discount }],
    tax_totals: [{ percent: taxRate(tax, net) }],
  });

/** Tax rate of an amount of tax. Rounded to a whole percentage if that reproduces the amount to the peso. */
function taxRate(tax: number, net: number): number {
  if (tax === 0) return 0;
  if (net <= 0) return refuse('Un producto sin valor no puede tener impuesto.');
  const rate = (tax / net) * 100;
  const whole = roundTo(rate, 0);
  return Math.abs((net * whole) / 100 - tax) < 1 ? whole : roundTo(rate, 2);
}

function refuse(message: string): never {
  throw new HttpError(400, message);
}
