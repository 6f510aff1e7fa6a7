import { HttpError } from '../../lib/errors.ts';
import { Product } from '../../model/product.ts';
import { ProductPresentation } from '../../model/productPresentation.ts';
import { roundQuantity } from '../../utils/amounts.ts';
import { readDecimal, readKey, readText } from '../../utils/input.ts';

/** A line as a sale keeps it. `name` is for messages alone. */
export interface SaleLine {
  product_id: number;
  name: string;
  item_type: 'product' | 'service';
  quantity: number;
  unit_price: number;
  cost_price: number;
  discount: number;
  tax: number;
  line_total: number;
  presentation_id: number | null;
  presentation_name: string | null;
  /** The inventory units in one of the quantity; none means one. */
  presentation_equivalence_units: number | null;
  presentation_sale_price: number | null;
}

/** What a request says of a line; it may hold the copy of its presentation in one of three forms. */
type LineForm = Record<string, unknown> & { presentation?: Record<string, unknown> | null };

/** Reads the lines of a request and tests them against the catalog of the company. */
export async function buildSaleItemsData(companyId: number, saleItems: unknown): Promise<SaleLine[]> {
  const lines = normalizeSaleItems(saleItems);
  const where = { company_id: companyId };
  const products = await Product.findAll({
    where: { ...where, product_id: lines.map(line => line.product_id) },
    columns: ['product_id', 'name', 'cost_price', 'item_type'],
  });
  const presentations = await findPresentations(
    companyId,
    lines.flatMap(line => line.presentation_id ?? []),
  );

  return lines.map(({ cost_price, ...line }) => {
    const product = products.find(({ product_id }) => product_id === line.product_id);
    if (!product) throw new HttpError(404, `Product not found: ${line.product_id}`);
    const presentation = presentations.find(
      ({ presentation_id }) => presentation_id === line.presentation_id,
    );
    if (line.presentation_id && presentation?.product_id !== line.product_id) {
      throw new HttpError(404, `Presentation not found for product: ${line.presentation_id}`);
    }
    if (presentation) requireSaleableQuantity(presentation, line.quantity);
    return {
      ...line,
      name: product.name,
      item_type: product.item_type,
      cost_price: cost_price ?? product.cost_price ?? 0,
      line_total: line.quantity * line.unit_price - line.discount + line.tax,
      presentation_name: line.presentation_name ?? presentation?.name ?? null,
      presentation_equivalence_units:
        presentation?.equivalence_units ?? line.presentation_equivalence_units ?? null,
      presentation_sale_price: presentation?.sale_price ?? line.presentation_sale_price ?? null,
    };
  });
}

function findPresentations(companyId: number, keys: number[]) {
  if (keys.length === 0) return [];
  return ProductPresentation.findAll({ where: { company_id: companyId, presentation_id: keys } });
}

function normalizeSaleItems(saleItems: unknown) {
  if (!Array.isArray(saleItems) || saleItems.length === 0) {
    throw new HttpError(400, 'At least one sale item is required');
  }
  return saleItems.map((item: LineForm) => {
    const product_id = readKey(item.product_id);
    if (!product_id) throw new HttpError(400, 'Product ID is required for all sale items');
    const quantity = roundQuantity(readDecimal(item.quantity) ?? 0);
    if (quantity <= 0) throw new HttpError(400, 'Quantity must be greater than 0 for all sale items');
    const unit_price = readDecimal(item.unit_price) ?? -1;
    if (unit_price < 0) throw new HttpError(400, 'Unit price must be 0 or greater for all sale items');
    const cost_price = readDecimal(item.cost_price);
    return {
      product_id,
      quantity,
      unit_price,
      cost_price: cost_price !== undefined && cost_price >= 0 ? cost_price : undefined,
      discount: readAmount(item.discount),
      tax: readAmount(item.tax),
      presentation_id: readKey(item.presentation_id) ?? null,
      ...readSnapshot(item),
    };
  });
}

/** An amount that may be left out. One that cannot be read is refused when it is stored. */
export function readAmount(value: unknown): number {
  return value === undefined || value === null || value === '' ? 0 : (readDecimal(value) ?? Number.NaN);
}

function readSnapshot(item: LineForm) {
  const { presentation } = item;
  return {
    presentation_name:
      readText(item.presentation_name ?? item.presentationName ?? presentation?.name)?.trim() || null,
    presentation_equivalence_units: readFactor(
      item.presentation_equivalence_units ??
        item.presentationEquivalenceUnits ??
        presentation?.equivalence_units,
    ),
    presentation_sale_price: readFactor(
      item.presentation_sale_price ?? item.presentationSalePrice ?? presentation?.sale_price,
    ),
  };
}

const readFactor = (value: unknown) => Number(value) || null;

interface Saleable {
  name: string;
  allows_decimal_quantity: boolean | null;
  quantity_step: number | null;
}

function requireSaleableQuantity(
  { name, allows_decimal_quantity, quantity_step }: Saleable,
  quantity: number,
) {
  if (allows_decimal_quantity === false && !Number.isInteger(quantity)) {
    throw new HttpError(400, `Presentation "${name}" only allows whole quantities`);
  }
  if (quantity_step && !isMultipleOfStep(quantity, quantity_step)) {
    throw new HttpError(400, `Quantity for "${name}" must use increments of ${quantity_step}`);
  }
}

function isMultipleOfStep(quantity: number, step: number): boolean {
  const steps = quantity / step;
  return step <= 0 || Math.abs(steps - Math.round(steps)) < 1e-6;
}
