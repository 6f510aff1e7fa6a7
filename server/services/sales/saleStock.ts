import { roundQuantity } from '../../../shared/amounts.ts';
import { db } from '../../lib/database.ts';
import { HttpError } from '../../lib/errors.ts';
import type { RecordOf } from '../../lib/model/types.ts';
import { Product } from '../../model/catalog/product.ts';
import { StockMovement } from '../../model/catalog/stockMovement.ts';
import { formatBusinessDateTime } from '../../utils/businessTime.ts';
import { addStock, findStock, takeStock } from '../catalog/stockService.ts';
import type { SaleLine } from './saleLines.ts';

/** What products are today, by their keys. */
export type Products = ReadonlyMap<
  number,
  Pick<RecordOf<typeof Product>, 'name' | 'item_type' | 'cost_price' | 'deleted_at'>
>;

type StockLine = Pick<SaleLine, 'product_id' | 'item_type' | 'quantity' | 'presentation_equivalence_units'>;

/** What the stock must know of a sale. */
interface Holder {
  status: string;
  location_id: number;
  saleItems: readonly StockLine[];
}

/** Pieces of a product at a location. */
interface Pieces {
  product_id: number;
  location_id: number;
  quantity: number;
}

/** Those that leave it or come back, as the journal writes it down. */
export interface Movement extends Pieces {
  movement_type: 'IN' | 'OUT';
}

/** A sale holds its stock while it is not cancelled, also one on credit. */
const saleShouldApplyInventory = ({ status }: { status: string }) => status !== 'CANCELLED';

/** Where the products lie, and what the sale has taken from there. The journal says it. */
export const findShelves = (products: Products, sale_id = 0) =>
  db.select<Pieces & { taken: number }>(
    `SELECT inventory.location_id, inventory.product_id, COALESCE(quantity, 0) AS quantity,
       COALESCE(taken, 0) AS taken
     FROM inventory LEFT JOIN (
       SELECT location_id, product_id,
         ROUND(SUM(CASE movement_type WHEN 'OUT' THEN quantity ELSE -quantity END), 6) AS taken
       FROM stock_movements
       WHERE reference_id = :sale_id AND reference_type IN ('POS_SALE', 'POS_RETURN')
       GROUP BY location_id, product_id
     ) AS moved ON moved.location_id = inventory.location_id AND moved.product_id = inventory.product_id
     WHERE inventory.product_id IN (:products)`,
    { sale_id, products: [...products.keys()] },
  );

/** Moves the goods that a sale holds: first those pieces that are named elsewhere, and all others at its location. */
export function planMovements(
  movement_type: Movement['movement_type'],
  { status, location_id, saleItems }: Holder,
  products: Products,
  named: readonly Pieces[] = [],
): Movement[] {
  if (!saleShouldApplyInventory({ status })) return [];
  const elsewhere = named.filter(place => place.location_id !== location_id).map(place => ({ ...place }));
  // What was a service when it was sold, or has become one since, lies on no shelf.
  const isGood = ({ item_type, product_id }: StockLine) =>
    item_type !== 'service' && products.get(product_id)?.item_type !== 'service';
  return saleItems.filter(isGood).flatMap(line => {
    const { product_id } = line;
    const rest = { product_id, location_id, quantity: unitsOf(line) };
    const places = elsewhere.filter(place => place.product_id === product_id && place.quantity > 0);
    const moved = places.flatMap(place => {
      const quantity = Math.min(rest.quantity, place.quantity);
      rest.quantity = roundQuantity(rest.quantity - quantity);
      place.quantity = roundQuantity(place.quantity - quantity);
      return quantity > 0 ? { ...place, quantity } : [];
    });
    const all = rest.quantity > 0 || moved.length === 0 ? [...moved, rest] : moved;
    return all.map(({ location_id, quantity }) => ({ movement_type, product_id, location_id, quantity }));
  });
}

function unitsOf({ quantity, presentation_equivalence_units: units }: StockLine): number {
  return roundQuantity(quantity * (units && units > 0 ? units : 1));
}

const nameOf = ({ product_id, location_id }: Omit<Pieces, 'quantity'>) => `${product_id} ${location_id}`;

/** What movements come to at each place. All take products in the same order, so that no two sales wait for each other. */
function changesOf(movements: readonly Movement[]) {
  const places = Map.groupBy(movements, nameOf);
  const sum = (moved: readonly Movement[], type: Movement['movement_type']) =>
    moved.reduce((units, each) => units + (each.movement_type === type ? each.quantity : 0), 0);
  return [...places.values()]
    .map(moved => {
      const { product_id, location_id } = moved[0] as Movement;
      const came = sum(moved, 'IN');
      return { place: { product_id, location_id }, came, change: roundQuantity(came - sum(moved, 'OUT')) };
    })
    .sort(({ place: a }, { place: b }) => a.product_id - b.product_id || a.location_id - b.location_id);
}

const shortage = (product: { name: string } | undefined, available: number) =>
  new HttpError(
    400,
    `Insufficient stock for ${product?.name}. Available quantity: ${roundQuantity(available)}`,
  );

/** Names what is missing. Whether it is still there is only certain when the stock is taken. */
export function validateStock(
  movements: readonly Movement[],
  shelves: readonly Pieces[],
  products: Products,
) {
  const stock = new Map(shelves.map(shelf => [nameOf(shelf), shelf.quantity]));
  for (const { place, came, change } of changesOf(movements)) {
    const lies = stock.get(nameOf(place)) ?? 0;
    if (change < 0 && roundQuantity(lies + change) < 0)
      throw shortage(products.get(place.product_id), lies + came);
  }
}

/** Takes goods from their places, gives others back, and writes both into the journal, now unless it says so. */
export async function moveGoods(
  movements: readonly Movement[],
  products: Products,
  mover: { reference_id: number; created_by: number | null; created_at?: string },
): Promise<void> {
  const changes = changesOf(movements);
  for (const { place, came, change } of changes) {
    if (change > 0) await addStock(place, change);
    else if (change < 0 && !(await takeStock(place, -change))) {
      throw shortage(products.get(place.product_id), ((await findStock(place)) ?? 0) + came);
    }
  }
  const created_at = formatBusinessDateTime();
  await StockMovement.createMany(
    movements.map(movement => {
      const reference_type = movement.movement_type === 'IN' ? 'POS_RETURN' : 'POS_SALE';
      return { created_at, ...mover, ...movement, reference_type };
    }),
  );
  // A product that was deleted is there again when goods of it have come back: nobody would miss them otherwise.
  const back = changes.flatMap(({ place, change }) => (change > 0 ? place.product_id : []));
  const deleted = back.filter(key => products.get(key)?.deleted_at);
  if (deleted.length > 0) await Product.update({ deleted_at: null }, { product_id: deleted });
}
