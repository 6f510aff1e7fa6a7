import { roundMoney } from '../../server/utils/amounts.ts';
import type { Presentation, Product } from '../shell/records.ts';

/** What is sold, as the tab keeps it on the device. */
export interface CartLine {
  product_id: number;
  presentation_id?: number | undefined;
  presentation?: Presentation | undefined;
  quantity: number;
  unit_price: number;
  discount_rate: number;
  tax_rate: number;
  /** On the shelf when the product was picked, in units of the stock; none for a service. */
  available_quantity?: number | undefined;
  product: Pick<Product, 'name' | 'item_type' | 'image' | 'selling_price' | 'inventoryUnit' | 'unit'>;
}

export function newLine(product: Product, presentation?: Presentation): CartLine {
  const { product_id, name, item_type, image, inventoryUnit, unit, available_quantity } = product;
  const unit_price = presentation?.sale_price ?? product.selling_price ?? 0;
  return {
    product_id,
    ...(presentation && { presentation_id: presentation.presentation_id, presentation }),
    quantity: 1,
    unit_price,
    discount_rate: 0,
    tax_rate: 0,
    ...(item_type !== 'service' && available_quantity !== undefined && { available_quantity }),
    product: {
      name,
      item_type,
      image,
      selling_price: unit_price,
      inventoryUnit: inventoryUnit ?? null,
      unit,
    },
  };
}

export const isSameGood = (a: CartLine, b: CartLine) =>
  a.product_id === b.product_id && a.presentation_id === b.presentation_id;

const unitOf = ({ presentation, product }: CartLine) =>
  presentation?.presentationUnit ?? product.inventoryUnit;

/** Only what is measured by volume is sold in parts; everything else is counted. */
export const takesDecimals = (line: CartLine) => unitOf(line)?.family === 'volume';

/** The quantity that somebody typed; undefined when it cannot be one. */
export function readQuantity(line: CartLine, text: string): number | undefined {
  const pattern = takesDecimals(line) ? /^\d*[.,]?\d+$/ : /^\d+$/;
  return pattern.test(text.trim()) ? Number(text.trim().replace(',', '.')) : undefined;
}

/** What the line takes from the shelf. */
export const neededUnits = ({ quantity, presentation, product }: CartLine) =>
  product.item_type === 'service' ? 0 : quantity * (presentation?.equivalence_units ?? 1);

export const fallsShort = (line: CartLine) =>
  line.available_quantity !== undefined && neededUnits(line) > line.available_quantity;

export function amountsOf({ quantity, unit_price, discount_rate, tax_rate }: CartLine) {
  const gross = quantity * unit_price;
  const discount = (gross * discount_rate) / 100;
  const tax = ((gross - discount) * tax_rate) / 100;
  return { gross, discount, tax, total: gross - discount + tax };
}

/** The lines are added up as they are, and rounded once. */
export const totalOf = (lines: readonly CartLine[]) =>
  roundMoney(lines.reduce((sum, line) => sum + amountsOf(line).total, 0));
