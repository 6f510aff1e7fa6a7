import { db } from '../../lib/database.ts';
import { StockLot } from '../../model/catalog/stockLot.ts';
import { PRODUCT_INDEX } from '../../model/catalog/stockMovement.ts';
import { allocateSale, removeLots, sumOf } from './lotAllocation.ts';
import { findReplayStart, type Movement, replayMovements } from './lotHistory.ts';
import { MANUAL_TYPES } from './movementForm.ts';
import { findStock, type StockPlace } from './stockService.ts';

// Lots in stock. They change after the stock of their place, in the same transaction: its stock record stays locked until
// the end, so that no other movement of the place comes in between.

/** Takes sold goods from the lots. Needs a single read for all products of a sale, if none of them has an expiry date. */
export async function takeSoldLots(sold: readonly { place: StockPlace; quantity: number }[]): Promise<void> {
  if (sold.length === 0) return;
  const lots = await StockLot.findAll({
    where: {
      location_id: sold.map(({ place }) => place.location_id),
      product_id: sold.map(({ place }) => place.product_id),
    },
  });
  if (lots.length === 0) return;
  for (const { place, quantity } of sold) {
    const present = lots.filter(
      lot => lot.product_id === place.product_id && lot.location_id === place.location_id,
    );
    const parts = allocateSale(present, quantity);
    const left = new Map(removeLots(present, parts).map(lot => [lot.movement_id, lot.quantity]));
    for (const { movement_id } of parts) {
      const quantity = left.get(movement_id);
      if (quantity === undefined) await StockLot.destroy({ movement_id });
      else await StockLot.update({ quantity }, { movement_id });
    }
  }
}

/** Works out the lots of a place anew, after a movement that depends on earlier ones. */
export async function rebuildLots(place: StockPlace): Promise<void> {
  const stock = (await findStock(place)) ?? 0;
  const movements = (await hadExpiryDates(place)) ? await readMovements(place, stock) : [];
  const deliveries = new Map(movements.map(movement => [movement.movement_id, movement]));
  const { lots } = replayMovements(movements, stock);
  await StockLot.destroy({ ...place });
  await StockLot.createMany(
    lots.flatMap(({ movement_id, expiration_date, quantity }) => {
      const { lot_number = null } = deliveries.get(movement_id) ?? {};
      return expiration_date ? { ...place, movement_id, lot_number, expiration_date, quantity } : [];
    }),
  );
}

/** The delivery of which a manual exit took goods; of several, the one that expires first. */
export async function findDeliveryOfExit(exit_id: number, place: StockPlace): Promise<Movement | undefined> {
  const stock = (await findStock(place)) ?? 0;
  const movements = await readMovements(place, stock, exit_id);
  const taken = replayMovements(movements, stock).exits.get(exit_id) ?? [];
  const [first] = allocateSale(taken, sumOf(taken));
  return movements.find(({ movement_id }) => movement_id === first?.movement_id);
}

const OF_PLACE_SQL = `FROM stock_movements ${db.sql.byIndex(PRODUCT_INDEX)}
  WHERE product_id = :product_id AND location_id = :location_id`;

/** True if goods with an expiry date have ever been delivered to a place. */
async function hadExpiryDates(place: StockPlace): Promise<boolean> {
  const rows = await db.selectArrays(
    `SELECT 1 ${OF_PLACE_SQL} AND movement_type = 'IN' AND reference_type IN (:types)
       AND expiration_date IS NOT NULL LIMIT 1`,
    { ...place, types: MANUAL_TYPES },
  );
  return rows.length > 0;
}

/** Number of newest movements, of all places, among which those of a place are searched first. */
const FIRST_RANGE = 5000;

/**
 * Movements since the place was last empty, or was so before the movement `needed`. Years of sales are only read if it
 * never was.
 */
async function readMovements(place: StockPlace, stock: number, needed?: number): Promise<Movement[]> {
  const [[newest] = []] = await db.selectArrays('SELECT MAX(movement_id) FROM stock_movements');
  let movements: Movement[] = [];
  for (let to = Number(newest), size = FIRST_RANGE; to > 0; to -= size, size *= 10) {
    const earlier = await db.select<Movement>(
      `SELECT movement_id, movement_type, reference_type, reference_id, quantity, lot_number, expiration_date, created_at
       ${OF_PLACE_SQL} AND movement_id > :from AND movement_id <= :to ORDER BY movement_id`,
      { ...place, from: to - size, to },
    );
    movements = [...earlier, ...movements];
    const start = findReplayStart(movements, stock, needed);
    if (start !== undefined) return movements.slice(start);
  }
  return movements;
}
