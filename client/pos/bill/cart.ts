import { roundMeasured, roundMoney, roundQuantity, totalsOf } from '../../../shared/amounts.ts';
import type { OfferedPresentation, ProductChoice } from '../../catalog/catalog.ts';
import { newId } from '../../shell/records/newId.ts';
import { readQuantity } from '../../shell/values/amounts.ts';
import { type VolumeUnit, volumeUnitOf } from '../../shell/values/volumes.ts';

type LinePresentation = Partial<OfferedPresentation> &
  Pick<OfferedPresentation, 'presentation_id' | 'name' | 'equivalence_units' | 'sale_price'>;

/** What somebody with the right can set for a single line. */
export type PriceName = 'unit_price' | 'discount_rate' | 'tax_rate';

/** What is sold, as the tab keeps it on the device. */
export interface CartLine {
  /** Nobody else in the account has it: a product may be sold in several ways, and at several prices. */
  key: string;
  product_id: number;
  /** None when the product is sold as it is counted on the shelf. */
  presentation?: LinePresentation | undefined;
  quantity: number;
  /** What somebody typed as the quantity, while it cannot be one. */
  typed_quantity?: string | undefined;
  /** The same of its price and its rates. */
  typed_prices?: Partial<Record<PriceName, string | undefined>> | undefined;
  /** None while nobody has set one: 0 is a price like any other. */
  unit_price: number | null;
  /** None lets the catalog say it. */
  cost_price?: number | undefined;
  /** In percent of its price, whatever that is by now. None leaves it to the saved sale. */
  discount_rate?: number | undefined;
  tax_rate?: number | undefined;
  /** On the shelf when the product was picked, in units of the stock; none for a service. */
  available_quantity?: number | undefined;
  /** The line of a saved sale that is part of this one, or was cancelled. It keeps the size in which it was sold. */
  sold_item_id?: number | undefined;
  /** What it has sold already, which nobody takes out again. */
  restored_quantity?: number | undefined;
  /** Set on the lines of an earlier version. Another shop may have left them, where the product's number means other goods. */
  isMigrated?: boolean | undefined;
  product: Pick<ProductChoice, 'name' | 'item_type' | 'image' | 'selling_price' | 'unit'> &
    Partial<Pick<ProductChoice, 'inventoryUnit'>>;
}

type Goods = Pick<ProductChoice, 'product_id' | 'available_quantity'> & CartLine['product'];

/** One of what was picked, at its price unless it was sold for another one. */
export function newLine(
  product: Goods,
  presentation?: LinePresentation | null,
  unit_price = presentation ? presentation.sale_price : product.selling_price,
): CartLine {
  const { product_id, name, item_type, image, inventoryUnit = null, unit, available_quantity } = product;
  return {
    key: newId(),
    product_id,
    ...(presentation && { presentation }),
    quantity: 1,
    unit_price,
    discount_rate: 0,
    tax_rate: 0,
    available_quantity,
    product: { name, item_type, image, selling_price: unit_price, inventoryUnit, unit },
  };
}

/** Whether both are the same goods at the same price, before somebody changed it. */
export const isAlike = (line: CartLine, other: CartLine) =>
  line.product_id === other.product_id &&
  line.presentation?.presentation_id === other.presentation?.presentation_id &&
  equivalenceOf(line) === equivalenceOf(other) &&
  line.product.selling_price === other.product.selling_price;

/** The line as its goods lie on the shelf now: a box may hold fewer pieces than when it was put in. */
export function asOnShelf(line: CartLine, product?: ProductChoice): CartLine {
  if (isServiceLine(line)) return line;
  const { available_quantity = 0, presentations = [] } = product ?? {};
  const today = presentations.find(each => each.presentation_id === line.presentation?.presentation_id);
  const presentation = (!line.sold_item_id && today) || line.presentation;
  return { ...line, available_quantity, presentation };
}

/** What it is called where nothing stands beside it. */
export const nameOf = ({ product, presentation }: CartLine) =>
  [product.name, presentation?.name].filter(Boolean).join(' ');

export const isServiceLine = ({ product }: CartLine) => product.item_type === 'service';

/** How many units of the stock are in one of what is sold. */
const equivalenceOf = ({ presentation }: CartLine) => presentation?.equivalence_units || 1;

/** What the quantity counts. A bottle of a product kept in litres is a bottle, and not a litre. */
const unitOf = (line: CartLine) =>
  line.presentation?.presentationUnit ?? (equivalenceOf(line) === 1 ? line.product.inventoryUnit : null);

export function lineVolumeUnit(line: CartLine): VolumeUnit | undefined {
  return volumeUnitOf(unitOf(line), equivalenceOf(line) === 1 ? line.product.unit : null);
}

/** Only what is measured by volume is sold in parts; everything else is counted. */
export const isVolumeLine = (line: CartLine) =>
  line.presentation?.allows_decimal_quantity !== false &&
  (unitOf(line)?.family === 'volume' || lineVolumeUnit(line) !== undefined);

/** Whether somebody measures out how much is sold, rather than counting it. */
export const isMeasured = (line: CartLine) =>
  lineVolumeUnit(line) !== undefined &&
  (!line.presentation || line.presentation.allows_decimal_quantity === true);

/** A quantity as the line can have it. What its saved sale holds stays as it is, with whatever comes on top of it. */
export function normalizeLineQuantity(line: CartLine, quantity: number): number {
  const round = (exact: number) =>
    isVolumeLine(line) ? roundMeasured(exact, unitOf(line)?.precision ?? 3) : Math.floor(exact);
  const added = roundQuantity(quantity - (line.restored_quantity ?? 0));
  return Math.max(0, round(added) === added ? roundQuantity(quantity) : round(quantity));
}

/** One less, or no more than the saved sale holds. */
export const oneLess = ({ quantity, restored_quantity: held = 0 }: CartLine) =>
  quantity > held ? Math.max(quantity - 1, held) : quantity - 1;

/** The quantity that somebody typed; undefined when it cannot be one. */
export function readLineQuantity(line: CartLine, text: string): number | undefined {
  const typed = readQuantity(text);
  if (typed === undefined) return undefined;
  const quantity = normalizeLineQuantity(line, typed);
  // "1,000" pieces are a thousand, and not one.
  const isClear = /^\d+$/.test(text.trim()) || !Number.isInteger(typed);
  return isVolumeLine(line) || (isClear && quantity === typed) ? quantity : undefined;
}

/** What the line takes from the shelf. */
const unitsOf = (line: CartLine, quantity = line.quantity) =>
  isServiceLine(line) ? 0 : roundQuantity(quantity * equivalenceOf(line));

/** What it can take at most, with what its saved sale holds already. Without a figure the server decides. */
const limitOf = ({ available_quantity = Number.POSITIVE_INFINITY, ...line }: CartLine) =>
  roundQuantity(available_quantity + unitsOf(line, line.restored_quantity ?? 0));

export const fallsShort = (line: CartLine) => unitsOf(line) > limitOf(line);

/** What somebody is told of a line that takes more from the shelf than there is. */
export const shortageOf = (line: CartLine) => ({
  product: line.product.name,
  needed: unitsOf(line),
  limit: limitOf(line),
});

export const hasFaultyPrice = ({ typed_prices = {} }: CartLine) => Object.values(typed_prices).some(Boolean);

/** Whether the line shows a number that does not count. */
export const isUnclear = (line: CartLine) => Boolean(line.typed_quantity) || hasFaultyPrice(line);

/** Whatever a rate gives or charges comes to whole cents, but no more than the price is given. */
export function amountsOf({ quantity, unit_price, discount_rate = 0, tax_rate = 0 }: CartLine) {
  const gross = quantity * (unit_price ?? 0);
  const discount = Math.min(gross, roundMoney((gross * discount_rate) / 100));
  const tax = roundMoney(((gross - discount) * tax_rate) / 100);
  return { gross, discount, tax, total: gross - discount + tax };
}

type SoldAmounts = Record<'quantity' | 'unit_price' | 'discount' | 'tax', number>;

/**
 * The rates behind the amounts of a saved line, unrounded: what is not changed costs what it cost, to the cent, and what
 * is changed takes its discount and its tax along.
 */
export function ratesOf({ quantity, unit_price, discount, tax }: SoldAmounts) {
  const gross = quantity * unit_price;
  const rate = (part: number, whole: number) => (whole > 0 ? (part / whole) * 100 : 0);
  return { discount_rate: rate(discount, gross), tax_rate: rate(tax, gross - discount) };
}

/** What the server makes of the lines, with what is given and charged on the whole order. */
export const orderTotal = (lines: readonly CartLine[], beside: { discount: number; tax: number }) =>
  totalsOf(
    lines.map(line => ({ ...line, unit_price: line.unit_price ?? 0, ...amountsOf(line) })),
    beside,
  ).total_amount;
