import { roundQuantity } from '../../../shared/amounts.ts';
import { HttpError } from '../../lib/errors.ts';
import { Product, productsCondition } from '../../model/catalog/product.ts';
import { type JsonRecord, readKey, readNumber, readText } from '../../utils/input.ts';
import { buildSaleItemsData, type SaleLine } from './saleLines.ts';

/** Quotation line: a sale line with a description for the customer. */
export interface QuotationLine extends SaleLine {
  description: string;
}

/** Reads the lines of a request and validates them against the catalog of the company. */
export async function buildItems(companyId: number, items: unknown): Promise<QuotationLine[]> {
  if (!Array.isArray(items) || items.length === 0) {
    throw new HttpError(400, 'La cotización debe tener al menos un item');
  }
  const forms: JsonRecord[] = items.map(item => item ?? {});
  const products = await findProducts(companyId, forms);
  const { lines } = await buildSaleItemsData(
    companyId,
    forms.map(form => completeItem(form, products)),
  );
  requireNonNegativeAmounts(lines);
  // No sale can have such a line.
  if (lines.some(({ line_total }) => line_total < 0)) {
    throw new HttpError(400, 'Un descuento es mayor que el valor de su línea');
  }
  return lines.map((line, index) => ({
    ...line,
    description: readText(forms[index]?.description)?.trim() || (products.get(line.product_id)?.name ?? ''),
  }));
}

async function findProducts(companyId: number, forms: JsonRecord[]) {
  const keys = forms.flatMap(form => readKey(form.product_id) ?? []);
  if (keys.length === 0) throw new HttpError(400, 'Selecciona productos o servicios válidos');
  const found = await Product.findAll({
    where: { ...productsCondition(companyId), product_id: keys },
    columns: ['product_id', 'name', 'selling_price'],
  });
  return new Map(found.map(product => [product.product_id, product]));
}

/** Fills in missing values of a line from its product. */
function completeItem(form: JsonRecord, products: Awaited<ReturnType<typeof findProducts>>) {
  const product = products.get(readKey(form.product_id) ?? 0);
  if (!product) throw new HttpError(400, `Producto o servicio no encontrado: ${form.product_id ?? ''}`);
  const quantity = roundQuantity(readEmptyAsZero(form.quantity) ?? 1);
  if (quantity <= 0) throw new HttpError(400, 'La cantidad debe ser mayor a 0');
  const unit_price = readEmptyAsZero(form.unit_price) ?? product.selling_price ?? 0;
  if (unit_price < 0) throw new HttpError(400, 'El precio debe ser mayor o igual a 0');
  return {
    ...form,
    quantity,
    unit_price,
    cost_price: readEmptyAsZero(form.cost_price),
    discount: readEmptyAsZero(form.discount) ?? 0,
    tax: readEmptyAsZero(form.tax) ?? 0,
  };
}

/** Refuses a discount or a tax below zero, which no sale can have. */
export function requireNonNegativeAmounts(amounts: readonly Record<'discount' | 'tax', number>[]): void {
  if (amounts.some(({ discount, tax }) => discount < 0 || tax < 0)) {
    throw new HttpError(400, 'El descuento y el impuesto no pueden ser menores que 0');
  }
}

/** Number in a form field. An empty field means 0; undefined if the value is missing or not a number. */
export const readEmptyAsZero = (value: unknown) => (value === null || value === '' ? 0 : readNumber(value));
