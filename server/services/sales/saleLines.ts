import { roundMoney, roundQuantity } from '../../../shared/amounts.ts';
import { isMultipleOfStep } from '../../../shared/packages.ts';
import { HttpError } from '../../lib/errors.ts';
import type { RecordOf } from '../../lib/model/types.ts';
import { Product } from '../../model/catalog/product.ts';
import { ProductPresentation } from '../../model/catalog/productPresentation.ts';
import { PosSaleItem } from '../../model/sales/posSaleItem.ts';
import { readDecimal, readKey, readNumber, readText } from '../../utils/input.ts';
import { findSoldLine, type SoldLine, snapshotFromCatalog, snapshotOf } from './lineSnapshots.ts';
import type { Products } from './saleStock.ts';

export type Presentation = RecordOf<typeof ProductPresentation>;

/** Sale line as it is stored. */
export interface SaleLine {
  product_id: number;
  item_type: 'product' | 'service';
  quantity: number;
  unit_price: number;
  cost_price: number;
  discount: number;
  tax: number;
  discount_rate: number | null;
  tax_rate: number | null;
  line_total: number;
  presentation_id: number | null;
  presentation_name: string | null;
  /** Number of inventory units in one presentation; null means one. */
  presentation_equivalence_units: number | null;
  presentation_sale_price: number | null;
  presentation_unit_id: number | null;
}

/** Sale line in a request. The snapshot of the presentation can be in snake case, in camel case or in an object. */
type LineForm = Record<string, unknown> & { presentation?: Record<string, unknown> | null };

/**
 * Reads the lines of a request and validates them against the catalog of the company. A line that was sold before keeps
 * the presentation size of that time, even if product or presentation have changed since.
 */
export async function buildSaleItemsData(
  companyId: number,
  saleItems: unknown,
  soldLines: readonly SoldLine[] = [],
  /** Lines of a sale that is not cancelled. Their products are accepted even if they were deleted since. */
  heldLines = soldLines,
): Promise<{ lines: SaleLine[]; products: Products }> {
  if (!Array.isArray(saleItems) || saleItems.length === 0) {
    throw new HttpError(400, 'At least one sale item is required');
  }
  const requested = saleItems.map(item => readLine(item ?? {}));
  const products = await findProducts(companyId, [...soldLines, ...requested]);
  const presentations = await findPresentations(companyId, requested);
  const held = new Set(heldLines.map(line => line.product_id));
  // If a request identifies sold lines by key, all others are new. Earlier clients send no keys.
  const hasSoldKeys = requested.some(line => line.sold_item_id);

  const lines = requested.map(({ sold_item_id, product_created_at, ...line }) => {
    const { product_id, presentation_id } = line;
    const product = products.get(product_id);
    // After a backup was restored, new products get the keys of lost ones.
    const isReplaced = product_created_at !== undefined && product_created_at !== product?.created_at;
    if (!product || isReplaced || (product.deleted_at && !held.has(product_id))) {
      throw new HttpError(404, `Product not found: ${product_id}`);
    }
    const presentation = presentations.get(presentation_id ?? 0);
    const sold = hasSoldKeys && !sold_item_id ? undefined : findSoldLine(line, soldLines, sold_item_id);
    if (presentation_id && !sold && presentation?.product_id !== product_id) {
      throw new HttpError(404, `Presentation not found for product: ${presentation_id}`);
    }
    if (presentation) requireSaleableQuantity(presentation, line.quantity, sold?.quantity);
    return {
      ...line,
      ...snapshotOf(line, sold ?? snapshotFromCatalog(presentation, line)),
      item_type: product.item_type,
      cost_price: line.cost_price ?? product.cost_price ?? 0,
      line_total: roundMoney(line.quantity * line.unit_price - line.discount + line.tax),
    };
  });
  return { lines, products };
}

/** Lines of cancelled sales that a new sale contains again. */
export async function findCancelledLines(company_id: number, saleItems: unknown): Promise<SoldLine[]> {
  const items: (LineForm | null)[] = Array.isArray(saleItems) ? saleItems : [];
  const keys = items.flatMap(item => readKey(item?.sold_item_id) ?? []);
  if (keys.length === 0) return [];
  const where = { item_id: keys, 'sale.company_id': company_id, 'sale.status': 'CANCELLED' } as const;
  return PosSaleItem.findAll({ where });
}

/** Products of the given lines, including deleted ones. The lock prevents their deletion until the transaction ends. */
export async function findProducts(
  company_id: number,
  lines: readonly { product_id: number }[],
): Promise<Products> {
  const found = await Product.findAll({
    where: { company_id, product_id: [...new Set(lines.map(line => line.product_id))] },
    columns: ['product_id', 'name', 'cost_price', 'item_type', 'deleted_at', 'created_at'],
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

/** Line as the request describes it, before values from the catalog are added. */
export type RequestedLine = Omit<ReturnType<typeof readLine>, 'sold_item_id' | 'product_created_at'>;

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
    // Client programs add up amounts with floating-point noise, and an amount slightly below 0 could not be stored.
    discount: roundQuantity(readAmount(item.discount)),
    tax: roundQuantity(readAmount(item.tax)),
    discount_rate: readRate(item.discount_rate),
    tax_rate: readRate(item.tax_rate),
    presentation_id: readKey(item.presentation_id) ?? null,
    sold_item_id: readKey(item.sold_item_id),
    product_created_at: item.product_created_at,
    ...readSnapshot(item),
  };
}

/** Reads an optional amount. An unreadable one becomes NaN, which is refused when it is stored. */
export function readAmount(value: unknown): number {
  return value === undefined || value === null || value === '' ? 0 : (readDecimal(value) ?? Number.NaN);
}

/** Only the amounts of a line count, so a rate that cannot be stored is left out, and not refused. */
function readRate(value: unknown): number | null {
  const rate = readDecimal(value) ?? 0;
  return rate > 0 && rate < 10_000 ? rate : null;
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

/**
 * Refuses a quantity that the presentation does not allow. For a line that was sold before, it is enough if the
 * difference is allowed.
 */
function requireSaleableQuantity(presentation: Presentation, quantity: number, sold = 0) {
  const { name, allows_decimal_quantity, quantity_step } = presentation;
  const quantities = [quantity, roundQuantity(quantity - sold)];
  if (allows_decimal_quantity === false && !quantities.some(Number.isInteger)) {
    throw new HttpError(400, `Presentation "${name}" only allows whole quantities`);
  }
  if (quantity_step && !quantities.some(each => isMultipleOfStep(each, quantity_step))) {
    throw new HttpError(400, `Quantity for "${name}" must use increments of ${quantity_step}`);
  }
}
