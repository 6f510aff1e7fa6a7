import { roundQuantity } from '../../../shared/amounts.ts';
import { HttpError } from '../../lib/errors.ts';
import { above } from '../../lib/model/conditions.ts';
import { Inventory } from '../../model/catalog/inventory.ts';
import { Product } from '../../model/catalog/product.ts';
import { StockMovement } from '../../model/catalog/stockMovement.ts';
import { formatBusinessDateTime } from '../../utils/businessTime.ts';
import { addStock, findStock, type StockPlace, takeStock } from '../catalog/stockService.ts';

/** What the stock must know of a line. */
export interface StockLine {
  product_id: number;
  item_type: string;
  /** What the product of a stored line is today. */
  product?: { item_type: string; deleted_at: string | null } | null;
  quantity: number;
  presentation_equivalence_units: number | null;
  name?: string;
}

/** What moves the stock of a sale, as the journal writes it down. */
interface StockChange {
  /** The sale. */
  reference_id: number;
  location_id: number;
  created_by: number | null;
  /** Now unless it is given. */
  created_at?: string;
}

/** A sale holds its stock while it is not cancelled, also one on credit. */
export const saleShouldApplyInventory = ({ status }: { status: string }) => status !== 'CANCELLED';

export function getInventoryUnits({ quantity, presentation_equivalence_units }: StockLine): number {
  const units = presentation_equivalence_units ?? 0;
  return roundQuantity(quantity * (units > 0 ? units : 1));
}

/** What was a service when it was sold, or has become one since, lies on no shelf. */
const withStock = (lines: readonly StockLine[]) =>
  lines.filter(line => line.item_type !== 'service' && line.product?.item_type !== 'service');

/** Tells what is missing by its name; whether it is still there is only certain when the stock is taken. */
export async function validateStock(lines: readonly StockLine[], location_id: number): Promise<void> {
  const stocked = withStock(lines);
  const rows = await Inventory.findAll({
    where: { location_id, product_id: stocked.map(line => line.product_id) },
  });
  const stock = new Map(rows.map(row => [row.product_id, row.quantity]));
  for (const line of stocked) {
    const available = stock.get(line.product_id) ?? 0;
    if (available >= getInventoryUnits(line)) continue;
    const name = line.name ?? `Product ID ${line.product_id}`;
    throw new HttpError(400, `Insufficient stock for ${name}. Available quantity: ${available}`);
  }
}

/** Takes the goods of a sale's lines from its location, or gives them back, and writes it into the journal. */
export async function moveGoods(
  movement_type: 'OUT' | 'IN',
  lines: readonly StockLine[],
  change: StockChange,
) {
  // Everybody takes products in the same order, so that no two sales wait for each other.
  const stocked = withStock(lines).toSorted((a, b) => a.product_id - b.product_id);
  const isReturn = movement_type === 'IN';
  const movements = stocked.map(line => ({
    created_at: formatBusinessDateTime(),
    ...change,
    movement_type,
    reference_type: isReturn ? ('POS_RETURN' as const) : ('POS_SALE' as const),
    product_id: line.product_id,
    quantity: getInventoryUnits(line),
  }));
  for (const { product_id, location_id, quantity } of movements) {
    const place = { product_id, location_id };
    if (isReturn) await addStock(place, quantity);
    else if (!(await takeStock(place, quantity))) throw await shortage(place);
  }
  await StockMovement.createMany(movements);
}

async function shortage(place: StockPlace) {
  const { product_id, location_id } = place;
  if ((await findStock(place)) !== undefined) {
    return new HttpError(400, `Insufficient stock for product ${product_id}`);
  }
  return new HttpError(404, `Inventory not found for product ${product_id} at location ${location_id}`);
}

/** A product that was deleted is there again when goods of it have come back: nobody would miss them otherwise. */
export async function restoreProducts(lines: readonly StockLine[]): Promise<void> {
  const deleted = withStock(lines).filter(line => line.product?.deleted_at);
  if (deleted.length === 0) return;
  const where = { product_id: deleted.map(line => line.product_id), quantity: above(0) };
  const stock = await Inventory.findAll({ where, columns: ['product_id'] });
  await Product.update({ deleted_at: null }, { product_id: stock.map(row => row.product_id) });
}
