import { roundQuantity } from '../../../shared/amounts.ts';
import { db } from '../../lib/database.ts';
import { PosTerminal } from '../../model/sales/posTerminal.ts';
import { findOwn } from '../ownRecords.ts';
import type { Place } from '../terminals/saleRights.ts';
import type { StoredSale } from './saleChanges.ts';
import {
  getInventoryUnits,
  moveGoods,
  type StockLine,
  saleShouldApplyInventory,
  validateStock,
} from './saleStock.ts';

/** Goods on the shelf of a location. */
interface Pieces {
  location_id: number;
  product_id: number;
  units: number;
}

/** Returns the goods of a sale, each piece to the shelf that it left. Tells where they lie now. */
export async function returnStock(sale: StoredSale, created_by: number | null): Promise<Pieces[]> {
  if (!saleShouldApplyInventory(sale)) return [];
  const { sale_id: reference_id, location_id, saleItems } = sale;
  const shelves = divide(saleItems, await findTakenElsewhere(sale), location_id);
  for (const [location_id, lines] of shelves) {
    await moveGoods('IN', lines, { reference_id, location_id, created_by });
  }
  return [...shelves.values()].flat();
}

/** What a sale took from other shelves than that of its location. The journal says it. */
const findTakenElsewhere = ({ sale_id, location_id }: StoredSale) =>
  db.select<Pieces>(
    `SELECT location_id, product_id,
       ROUND(SUM(CASE movement_type WHEN 'OUT' THEN quantity ELSE -quantity END), 6) AS units
     FROM stock_movements
     WHERE reference_id = :sale_id AND reference_type IN ('POS_SALE', 'POS_RETURN') AND location_id <> :location_id
     GROUP BY location_id, product_id`,
    { sale_id, location_id },
  );

/** Gives back what the sale held and takes what it holds from now on. */
export async function moveStock(
  sale: StoredSale,
  next: Place & { status: string },
  newLines: readonly StockLine[] | undefined,
  created_by: number,
) {
  const returned = await returnStock(sale, created_by);
  if (!saleShouldApplyInventory(next)) return;
  const isMoved = next.location_id !== sale.location_id;
  const shelf = isMoved ? next.location_id : await findShelf(next, sale.company_id);
  const lines = newLines ?? sale.saleItems;
  for (const [location_id, some] of divide(lines, isMoved ? [] : returned, shelf)) {
    if (newLines || saleShouldApplyInventory(sale)) await validateStock(some, location_id);
    await moveGoods('OUT', some, { reference_id: sale.sale_id, location_id, created_by });
  }
}

/** The shelf that the till shows: the terminal may stand elsewhere than when the sale was made. */
async function findShelf({ terminal_id, location_id }: Place, companyId: number): Promise<number> {
  const terminal = await findOwn(PosTerminal, terminal_id, companyId);
  return terminal?.location_id ?? location_id;
}

/** Divides lines by the shelves on which pieces of their products lie. All others lie on the named one. */
function divide(lines: readonly StockLine[], pieces: readonly Pieces[], shelf: number) {
  const elsewhere = pieces.filter(each => each.location_id !== shelf).map(each => ({ ...each }));
  const divided = lines.flatMap(line => {
    const { product_id } = line;
    let open = getInventoryUnits(line);
    const rest = { location_id: shelf, product_id, units: open };
    return [...elsewhere.filter(each => each.product_id === product_id), rest].flatMap(place => {
      const units = Math.min(open, place.units);
      if (units <= 0) return [];
      open = roundQuantity(open - units);
      place.units = roundQuantity(place.units - units);
      const { location_id } = place;
      return { ...line, location_id, units, quantity: units, presentation_equivalence_units: null };
    });
  });
  return Map.groupBy(divided, ({ location_id }) => location_id);
}
