import { db } from '../../lib/database.ts';
import { PRODUCT_INDEX, StockMovement } from '../../model/catalog/stockMovement.ts';
import { allocateSale, sumOf } from './lotAllocation.ts';
import { readMovedLots } from './stockLots.ts';
import { findLocationKeys, requireStockPlace, type StockPlace } from './stockService.ts';

/** Number of transfers of a product among which the one that has not arrived yet is searched. */
const MAX_TRANSFERS = 50;

/** Lot number and expiry date of the goods that have left another location and are about to arrive at this one. */
export async function findTransferredLot(
  place: { product_id?: unknown; location_id?: unknown },
  companyId: number,
) {
  const { product_id, location_id } = await requireStockPlace(place, companyId);
  const transfers = await db.select<StockPlace & { movement_id: number; movement_type: 'IN' | 'OUT' }>(
    `SELECT movement_id, movement_type, product_id, location_id
     FROM stock_movements ${db.sql.byIndex(PRODUCT_INDEX)}
     WHERE product_id = :product_id AND location_id IN (:locations) AND movement_type IN ('IN', 'OUT')
       AND reference_type = 'TRANSFER'
     ORDER BY movement_id DESC LIMIT :most`,
    { product_id, locations: await findLocationKeys(companyId), most: MAX_TRANSFERS },
  );
  let arrived = 0;
  for (const { movement_id, movement_type, ...origin } of transfers) {
    if (movement_type === 'IN') arrived += 1;
    else if (arrived > 0) arrived -= 1;
    else if (origin.location_id !== location_id) {
      const { lots } = (await StockMovement.findByKey(movement_id)) ?? {};
      const taken = await readMovedLots(lots ?? []);
      const [first] = allocateSale(taken, sumOf(taken));
      return { lot_number: first?.lot_number ?? null, expiration_date: first?.expiration_date ?? null };
    }
  }
  return null;
}
