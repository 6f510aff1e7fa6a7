import { roundMeasured, roundMoney, roundQuantity, totalsOf } from '../../../shared/amounts.ts';
import { isMultipleOfStep, subtractStock, unitsInPackages } from '../../../shared/packages.ts';
import type { OfferedPresentation, ProductChoice } from '../../catalog/catalogTypes.ts';
import { newId } from '../../shell/records/newId.ts';
import { readQuantity } from '../../shell/values/amounts.ts';
import { type VolumeUnit, volumeUnitOf } from '../../shell/values/volumes.ts';

type LinePresentation = Partial<OfferedPresentation> &
  Pick<OfferedPresentation, 'presentation_id' | 'name' | 'equivalence_units' | 'sale_price'>;

/** Price values that authorized users can change for a single line. */
export type PriceName = 'unit_price' | 'discount_rate' | 'tax_rate';

/** Line of an order, as stored on the device within its account (`PosTab`). */
export interface CartLine {
  /** Unique within the account. The product id is not: a product can have lines with other presentations and prices. */
  key: string;
  product_id: number;
  /** Undefined if the product is sold in its stock unit. */
  presentation?: LinePresentation | undefined;
  quantity: number;
  /** Text typed as the quantity, while it is invalid or exceeds the stock. */
  typed_quantity?: string | undefined;
  /** Texts typed as the price and the rates, while they are invalid. */
  typed_prices?: Partial<Record<PriceName, string | undefined>> | undefined;
  /** Null until a price is set: 0 is a valid price. */
  unit_price: number | null;
  /** If undefined, the server takes the cost from the catalog. */
  cost_price?: number | undefined;
  /** Percentage of the current price. Undefined keeps the rate of the saved sale. */
  discount_rate?: number | undefined;
  tax_rate?: number | undefined;
  /** Stock when the product was picked, in stock units; undefined for a service. */
  available_quantity?: number | undefined;
  /** Item of the saved or cancelled sale from which the line comes. */
  sold_item_id?: number | undefined;
  /** Quantity that the saved sale has already sold, and that cannot be removed again. */
  restored_quantity?: number | undefined;
  /** Set on lines of an earlier version. They may be from another shop, where the product id meant another product. */
  isMigrated?: boolean | undefined;
  product: Pick<ProductChoice, 'name' | 'item_type' | 'image' | 'selling_price' | 'unit'> &
    Partial<Pick<ProductChoice, 'inventoryUnit' | 'created_at'>>;
}

type Goods = Pick<ProductChoice, 'product_id' | 'available_quantity'> & CartLine['product'];

/** Quantity that a press adds: one, or the next one above it that the presentation allows. */
export function pieceOf(presentation: LinePresentation | null | undefined): number {
  const step = presentation?.quantity_step || 1;
  return roundQuantity(Math.ceil(roundQuantity(1 / step)) * step);
}

/** New line with one piece of a product, at its current price unless another one is passed. */
export function newLine(
  product: Goods,
  presentation?: LinePresentation | null,
  unit_price = presentation ? presentation.sale_price : product.selling_price,
): CartLine {
  const { product_id, available_quantity } = product;
  const { name, item_type, image, inventoryUnit = null, unit, created_at } = product;
  return {
    key: newId(),
    product_id,
    ...(presentation && { presentation }),
    quantity: pieceOf(presentation),
    unit_price,
    discount_rate: 0,
    tax_rate: 0,
    available_quantity,
    product: { name, item_type, image, selling_price: unit_price, inventoryUnit, unit, created_at },
  };
}

/** True if product, presentation and original price are the same, whatever price was typed for a line since. */
export const isSameProductAndPrice = (line: CartLine, other: CartLine) =>
  line.product_id === other.product_id &&
  line.presentation?.presentation_id === other.presentation?.presentation_id &&
  equivalenceOf(line) === equivalenceOf(other) &&
  line.product.selling_price === other.product.selling_price;

/**
 * True if the catalog has another product under the key of the line's. After a backup is restored, new products get the
 * keys of lost ones. The name does not tell, because a product can be renamed while an account is open.
 */
export const isReplaced = ({ product: { created_at } }: CartLine, product: ProductChoice | undefined) =>
  created_at !== undefined && product !== undefined && product.created_at !== created_at;

/** Presentation of a line as the catalog has it now. */
export const currentPresentationOf = ({ presentation }: CartLine, product: ProductChoice | undefined) =>
  product?.presentations?.find(each => each.presentation_id === presentation?.presentation_id);

/** Line with the current stock. Its presentation keeps the size that it had when it was added, like its price. */
export const withCurrentStock = (line: CartLine, product?: ProductChoice): CartLine =>
  isServiceLine(line) ? line : { ...line, available_quantity: product?.available_quantity ?? 0 };

/** Line with the stock that the others leave it. The server adds up all lines of a product. */
export function withStockLeft(line: CartLine, others: readonly CartLine[]): CartLine {
  const { available_quantity: stock, product_id } = line;
  if (stock === undefined) return line;
  const taken = others
    .filter(other => other.product_id === product_id && other.key !== line.key)
    .reduce(
      (sum, other) => sum + neededUnitsOf(other) - neededUnitsOf(other, other.restored_quantity ?? 0),
      0,
    );
  return taken > 0 ? { ...line, available_quantity: Math.max(0, subtractStock(stock, taken)) } : line;
}

/** Name of the product with its presentation, for texts that show nothing else of the line. */
export const nameOf = ({ product, presentation }: CartLine) =>
  [product.name, presentation?.name].filter(Boolean).join(' ');

export const isServiceLine = ({ product }: CartLine) => product.item_type === 'service';

/** Stock units per sold unit. */
const equivalenceOf = ({ presentation }: CartLine) => presentation?.equivalence_units || 1;

/** Unit of the line's quantity. A bottle of a product stocked in litres is counted in bottles, not in litres. */
const unitOf = (line: CartLine) =>
  line.presentation?.presentationUnit ?? (equivalenceOf(line) === 1 ? line.product.inventoryUnit : null);

export function lineVolumeUnit(line: CartLine): VolumeUnit | undefined {
  return volumeUnitOf(unitOf(line), equivalenceOf(line) === 1 ? line.product.unit : null);
}

/** True if the quantity can have decimals. Only volumes can; everything else is counted. */
export const isVolumeLine = (line: CartLine) =>
  line.presentation?.allows_decimal_quantity !== false &&
  (unitOf(line)?.family === 'volume' || lineVolumeUnit(line) !== undefined);

/** True if the cashier measures the quantity instead of counting it. */
export const isMeasured = (line: CartLine) =>
  lineVolumeUnit(line) !== undefined &&
  (!line.presentation || line.presentation.allows_decimal_quantity === true);

/** Decimals to which quantities of the line are rounded. */
const decimalsOf = (line: CartLine) => (isVolumeLine(line) ? (unitOf(line)?.precision ?? 3) : 0);

/** Rounds a quantity to one that the line can have. The sold quantity of a saved sale is not rounded. */
export function normalizeLineQuantity(line: CartLine, quantity: number): number {
  const round = (exact: number) =>
    isVolumeLine(line) ? roundMeasured(exact, decimalsOf(line)) : Math.floor(exact);
  const added = roundQuantity(quantity - (line.restored_quantity ?? 0));
  return Math.max(0, round(added) === added ? roundQuantity(quantity) : round(quantity));
}

/** Quantity for the button "−": one less, stopping first at the sold quantity of the saved sale. */
export function oneLess({ quantity, presentation, restored_quantity: held = 0 }: CartLine): number {
  const less = roundQuantity(quantity - pieceOf(presentation));
  return quantity > held ? Math.max(less, held) : less;
}

/** True if the presentation is sold in this quantity. What a saved sale has sold counts apart. */
export function fitsStep({ quantity, presentation, restored_quantity: sold = 0 }: CartLine): boolean {
  const step = presentation?.quantity_step || 0;
  return [quantity, roundQuantity(quantity - sold)].some(each => isMultipleOfStep(each, step));
}

/** True if the line is sold in whole units and would charge another quantity: one litre, or two, instead of 1.5. */
export const needsWholeQuantity = (line: CartLine, quantity: number) =>
  decimalsOf(line) === 0 && normalizeLineQuantity(line, quantity) !== quantity;

/** Parses a typed quantity; undefined if the line cannot have it. */
export function readLineQuantity(line: CartLine, text: string): number | undefined {
  const typed = readQuantity(text);
  if (typed === undefined || needsWholeQuantity(line, typed)) return undefined;
  const quantity = normalizeLineQuantity(line, typed);
  return fitsStep({ ...line, quantity }) ? quantity : undefined;
}

/**
 * Line with the typed quantity, while the stock does not allow it: bread may lie on the counter before it is booked.
 * Undefined if the line has the quantity in its field, or the text is invalid.
 */
export function shortLineOf(line: CartLine): CartLine | undefined {
  const quantity = readLineQuantity(line, line.typed_quantity ?? '');
  return quantity === undefined ? undefined : { ...line, quantity };
}

/** Stock units that a quantity of the line needs. */
const neededUnitsOf = (line: CartLine, quantity = line.quantity) =>
  isServiceLine(line) ? 0 : unitsInPackages(quantity, equivalenceOf(line));

/** Stock units available to the line, including those of its saved sale. Unlimited if the stock is unknown. */
const availableUnitsOf = ({ available_quantity = Number.POSITIVE_INFINITY, ...line }: CartLine) =>
  roundQuantity(available_quantity + neededUnitsOf(line, line.restored_quantity ?? 0));

export const exceedsStock = (line: CartLine) =>
  subtractStock(availableUnitsOf(line), neededUnitsOf(line)) < 0;

/** Values for the message about a line that needs more than the stock. */
export const shortageOf = (line: CartLine) => ({
  product: line.product.name,
  needed: neededUnitsOf(line),
  limit: availableUnitsOf(line),
});

export const hasInvalidPrice = ({ typed_prices = {} }: CartLine) => Object.values(typed_prices).some(Boolean);

/** True if the line shows an invalid number, which its amounts ignore. */
export const hasInvalidInput = (line: CartLine) => Boolean(line.typed_quantity) || hasInvalidPrice(line);

/** Amounts of a line. Discount and tax are rounded to cents, and the discount never exceeds the price. */
export function amountsOf({ quantity, unit_price, discount_rate = 0, tax_rate = 0 }: CartLine) {
  const gross = quantity * (unit_price ?? 0);
  const discount = Math.min(gross, roundMoney((gross * discount_rate) / 100));
  const tax = roundMoney(((gross - discount) * tax_rate) / 100);
  return { gross, discount, tax, total: gross - discount + tax };
}

type SoldAmounts = Record<'quantity' | 'unit_price' | 'discount' | 'tax', number> &
  Partial<Record<'discount_rate' | 'tax_rate', number | null>>;

/**
 * Discount and tax rates of a saved line: those that were typed, or else derived from its amounts and not rounded, so
 * that an unchanged line costs the same to the cent. A changed line keeps its rates.
 */
export function ratesOf({ quantity, unit_price, discount, tax, ...typed }: SoldAmounts) {
  const gross = quantity * unit_price;
  const rateOf = (part: number, whole: number, rate?: number | null) => {
    // Other programs may have changed the amount alone.
    if (rate && roundMoney((whole * rate) / 100) === part) return rate;
    return whole > 0 ? (part / whole) * 100 : 0;
  };
  return {
    discount_rate: rateOf(discount, gross, typed.discount_rate),
    tax_rate: rateOf(tax, gross - discount, typed.tax_rate),
  };
}

/** Total as the server calculates it, from the lines and from discount and tax of the whole order (`orderLevel`). */
export const orderTotal = (lines: readonly CartLine[], orderLevel: { discount: number; tax: number }) =>
  totalsOf(
    lines.map(line => ({ ...line, unit_price: line.unit_price ?? 0, ...amountsOf(line) })),
    orderLevel,
  ).total_amount;
