import { roundMoney, roundQuantity } from '../../../shared/amounts.ts';
import { HttpError } from '../../lib/errors.ts';
import type { RecordOf } from '../../lib/model/types.ts';
import { Product } from '../../model/catalog/product.ts';
import { ProductPresentation } from '../../model/catalog/productPresentation.ts';
import { PosSaleItem } from '../../model/sales/posSaleItem.ts';
import { readDecimal, readKey, readNumber, readText } from '../../utils/input.ts';
import { findSold, fromCatalog, type SoldLine, snapshotOf } from './lineSnapshots.ts';
import type { Products } from './saleStock.ts';

export type Presentation = RecordOf<typeof ProductPresentation>;

/** A line as a sale keeps it. */
export interface SaleLine {
  product_id: number;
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
  presentation_unit_id: number | null;
}

/** What a request says of a line; it may hold the copy of its presentation in one of three forms. */
type LineForm = Record<string, unknown> & { presentation?: Record<string, unknown> | null };

/**
 * Reads the lines of a request and tests them against the catalog of the company. A line that was sold before is of
 * the size that it had then, whatever has become of its product and its presentation.
 */
export async function buildSaleItemsData(
  companyId: number,
  saleItems: unknown,
  soldLines: readonly SoldLine[] = [],
  /** Lines of a sale that stands, which keeps what was deleted since. */
  heldLines = soldLines,
): Promise<{ lines: SaleLine[]; products: Products }> {
  if (!Array.isArray(saleItems) || saleItems.length === 0) {
    throw new HttpError(400, 'At least one sale item is required');
  }
  const requested = saleItems.map(item => readLine(item ?? {}));
  const products = await findProducts(companyId, [...soldLines, ...requested]);
  const presentations = await findPresentations(companyId, requested);
  const held = new Set(heldLines.map(line => line.product_id));
  // Where a request names the lines that were sold, all others are new. Earlier clients name none.
  const namesSold = requested.some(line => line.sold_item_id);

  const lines = requested.map(({ sold_item_id, ...line }) => {
    const { product_id, presentation_id } = line;
    const product = products.get(product_id);
    if (!product || (product.deleted_at && !held.has(product_id))) {
      throw new HttpError(404, `Product not found: ${product_id}`);
    }
    const presentation = presentations.get(presentation_id ?? 0);
    const sold = namesSold && !sold_item_id ? undefined : findSold(line, soldLines, sold_item_id);
    if (presentation_id && !sold && presentation?.product_id !== product_id) {
      throw new HttpError(404, `Presentation not found for product: ${presentation_id}`);
    }
    if (presentation) requireSaleableQuantity(presentation, line.quantity, sold?.quantity);
    return {
      ...line,
      ...snapshotOf(line, sold ?? fromCatalog(presentation)),
      item_type: product.item_type,
      cost_price: line.cost_price ?? product.cost_price ?? 0,
      line_total: roundMoney(line.quantity * line.unit_price - line.discount + line.tax),
    };
  });
  return { lines, products };
}

/** The lines of cancelled sales that a new one takes up again. */
export async function findRestored(company_id: number, saleItems: unknown): Promise<SoldLine[]> {
  const items: (LineForm | null)[] = Array.isArray(saleItems) ? saleItems : [];
  const keys = items.flatMap(item => readKey(item?.sold_item_id) ?? []);
  if (keys.length === 0) return [];
  const where = { item_id: keys, 'sale.company_id': company_id, 'sale.status': 'CANCELLED' } as const;
  return PosSaleItem.findAll({ where });
}

/** The products of lines, also of those that were sold before theirs was deleted. Nobody deletes one meanwhile. */
export async function findProducts(
  company_id: number,
  lines: readonly { product_id: number }[],
): Promise<Products> {
  const found = await Product.findAll({
    where: { company_id, product_id: [...new Set(lines.map(line => line.product_id))] },
    columns: ['product_id', 'name', 'cost_price', 'item_type', 'deleted_at'],
    lock: 'shared',
  });
  return new Map(found.map(product => [product.product_id, product]));
}

async function findPresentations(companyId: number, lines: { presentation_id: number | null }[]) {
  const keys = lines.flatMap(line => line.presentation_id ?? []);
  const where = { company_id: companyId, presentation_id: keys };
  const found = keys.length > 0 ? await ProductPresentation.findAll({ where }) : [];
  return new Map(found.map(presentation => [presentation.presentation_id, presentation]));
}

/** A line as a request names it, before the catalog has been asked. */
export type RequestedLine = Omit<ReturnType<typeof readLine>, 'sold_item_id'>;

function readLine(item: LineForm) {
  const product_id = readKey(item.product_id);
  if (!product_id) throw new HttpError(400, 'Product ID is required for all sale items');
  const quantity = roundQuantity(readDecimal(item.quantity) ?? 0);
  if (quantity <= 0) throw new HttpError(400, 'Quantity must be greater than 0 for all sale items');
  const unit_price = readDecimal(item.unit_price) ?? -1;
  if (unit_price < 0) throw new HttpError(400, 'Unit price must be 0 or greater for all sale items');
  const cost_price = readDecimal(item.cost_price) ?? -1;
  return {
    product_id,
    quantity,
    unit_price,
    cost_price: cost_price < 0 ? undefined : cost_price,
    // Programs add up amounts with noise: nothing less a hair cannot be stored.
    discount: roundQuantity(readAmount(item.discount)),
    tax: roundQuantity(readAmount(item.tax)),
    presentation_id: readKey(item.presentation_id) ?? null,
    sold_item_id: readKey(item.sold_item_id),
    ...readSnapshot(item),
  };
}

/** An amount that may be left out. One that cannot be read is refused when it is stored. */
export function readAmount(value: unknown): number {
  return value === undefined || value === null || value === '' ? 0 : (readDecimal(value) ?? Number.NaN);
}

function readSnapshot({ presentation, ...item }: LineForm) {
  const name = item.presentation_name ?? item.presentationName ?? presentation?.name;
  const units =
    item.presentation_equivalence_units ??
    item.presentationEquivalenceUnits ??
    presentation?.equivalence_units;
  const price = item.presentation_sale_price ?? item.presentationSalePrice ?? presentation?.sale_price;
  return {
    presentation_name: readText(name)?.trim() || null,
    presentation_equivalence_units: readFactor(units),
    presentation_sale_price: readFactor(price),
  };
}

const readFactor = (value: unknown) => Math.max(roundQuantity(readNumber(value) ?? 0), 0) || null;

/** What was sold already stays as it is: then it is enough that the difference can be sold. */
function requireSaleableQuantity(presentation: Presentation, quantity: number, sold = 0) {
  const { name, allows_decimal_quantity, quantity_step } = presentation;
  const ways = [quantity, roundQuantity(quantity - sold)];
  if (allows_decimal_quantity === false && !ways.some(Number.isInteger)) {
    throw new HttpError(400, `Presentation "${name}" only allows whole quantities`);
  }
  if (quantity_step && !ways.some(way => isMultipleOfStep(way, quantity_step))) {
    throw new HttpError(400, `Quantity for "${name}" must use increments of ${quantity_step}`);
  }
}

function isMultipleOfStep(quantity: number, step: number): boolean {
  const steps = quantity / step;
  return step <= 0 || Math.abs(steps - Math.round(steps)) < 1e-6;
}
