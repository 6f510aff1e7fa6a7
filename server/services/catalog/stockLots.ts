import { MIN_STOCK, subtractStock } from '../../../shared/packages.ts';
import { db } from '../../lib/database.ts';
import type { RecordOf } from '../../lib/model/types.ts';
import { StockLot } from '../../model/catalog/stockLot.ts';
import { type MovedLots, PRODUCT_INDEX, StockMovement } from '../../model/catalog/stockMovement.ts';
import { businessDay } from '../../utils/businessTime.ts';
import {
  addLots,
  allocateExit,
  allocateSale,
  type DeliveredLot,
  isRecount,
  removeLots,
  sumOf,
} from './lotAllocation.ts';
import { findReplayStart, lotOf, type Movement, replayMovements } from './lotHistory.ts';
import { MANUAL_TYPES } from './movementForm.ts';
import { findStock, type StockPlace } from './stockService.ts';

// Lots in stock. They change after the stock of their place, in the same transaction: its stock record stays locked until
// the end, so that no other movement of the place comes in between.

interface StockChange {
  place: StockPlace;
  /** Negative for sold goods. */
  change: number;
}

const placeKeyOf = ({ product_id, location_id }: StockPlace) => `${product_id} ${location_id}`;

/**
 * Updates the lots after a sale has changed the stock. Needs a single read if they have no expiry dates. Returns a
 * function that adds the moved lots to the movements of the sale, and the places to rebuild after these are stored.
 */
export async function moveLotsOfSale(sale_id: number, changes: readonly StockChange[]) {
  const changed = changes.filter(({ change }) => change !== 0);
  const present = Map.groupBy(await readLots(changed.map(({ place }) => place)), placeKeyOf);
  const moved = new Map<string, MovedLots>();
  const unclear: StockPlace[] = [];
  for (const { place, change } of changed) {
    const key = placeKeyOf(place);
    const lots = present.get(key) ?? [];
    if (change < 0) {
      const parts = allocateSale(lots, -change);
      await storeLots(place, lots, removeLots(lots, parts));
      moved.set(`${key} OUT`, movedLotsOf(parts));
    } else {
      const sold = await findLotsOfSale(sale_id, place);
      const parts = allocateSale(sold ?? [], change);
      const isComplete = subtractStock(change, sumOf(parts)) === 0;
      const isWithoutLots = lots.length === 0 && parts.length === 0;
      const isDone = sold && (isComplete ? await putLots(place, lots, parts, change) : isWithoutLots);
      if (!isDone) unclear.push(place);
      moved.set(`${key} IN`, movedLotsOf(parts));
    }
  }
  /** If a change has several movements, the first one in its direction gets the lots. */
  const withLots = <Given extends StockPlace & { movement_type: string }>(movement: Given) => {
    const key = `${placeKeyOf(movement)} ${movement.movement_type}`;
    const lots = moved.get(key) ?? [];
    moved.delete(key);
    return { ...movement, lots };
  };
  return { withLots, unclear };
}

/** Updates the lots after a person has booked a movement and changed the stock. */
export async function moveLotsByHand(movement: RecordOf<typeof StockMovement>): Promise<void> {
  const { product_id, location_id, quantity } = movement;
  const place = { product_id, location_id };
  const lots = await readLots([place]);
  if (movement.movement_type === 'OUT') {
    const parts = allocateExit(lots, movement, businessDay(movement.created_at));
    await storeLots(place, lots, removeLots(lots, parts));
    await movement.save({ lots: movedLotsOf(parts) });
  } else {
    const entry = lotOf(movement);
    const adjusted = movement.reference_type === 'ADJUSTMENT' ? await findAdjustedLots(movement) : [];
    const parts = isRecount(entry, adjusted) ? adjusted : [entry];
    if (!(await putLots(place, lots, parts, quantity))) await rebuildLots(place);
  }
}

/** Adds lots to those of a place. False if other goods lie there whose lots are not stored. */
async function putLots(
  place: StockPlace,
  lots: readonly DeliveredLot[],
  parts: readonly DeliveredLot[],
  quantity: number,
): Promise<boolean> {
  if (lots.length === 0) {
    if (parts.every(({ expiration_date }) => expiration_date === null)) return true;
    if (((await findStock(place)) ?? 0) - quantity >= MIN_STOCK) return false;
  }
  await storeLots(place, lots, addLots(lots, parts));
  return true;
}

/** Lots of which a sale holds goods from a place; undefined for sales of earlier versions, which did not store them. */
async function findLotsOfSale(sale_id: number, place: StockPlace): Promise<DeliveredLot[] | undefined> {
  const movements = await StockMovement.findAll({
    where: { ...place, reference_id: sale_id, reference_type: ['POS_SALE', 'POS_RETURN'] },
    columns: ['movement_type', 'lots'],
    order: { movement_id: 'asc' },
  });
  let held: DeliveredLot[] = [];
  for (const { movement_type, lots } of movements) {
    if (!lots) return;
    held = (movement_type === 'OUT' ? addLots : removeLots)(held, await readMovedLots(lots));
  }
  return held;
}

/** Lots that the last manual movement before an entry took out, if it was an adjustment. */
async function findAdjustedLots(entry: RecordOf<typeof StockMovement>): Promise<DeliveredLot[]> {
  const { product_id, location_id, movement_id } = entry;
  const kinds = [...MANUAL_TYPES.map(type => ['IN', type]), ['OUT', 'ADJUSTMENT'], ['OUT', 'TRANSFER']];
  // A query for each kind, because the index contains the movements of each kind in their order.
  const newest = kinds.map(
    ([direction, type]) => `SELECT MAX(movement_id) AS movement_id ${OF_PLACE_SQL}
      AND movement_type = '${direction}' AND reference_type = '${type}' AND movement_id < :movement_id`,
  );
  const [[key] = []] = await db.selectArrays(
    `SELECT MAX(movement_id) FROM (${newest.join(' UNION ALL ')}) AS newest`,
    { product_id, location_id, movement_id },
  );
  const last = await StockMovement.findByKey(key);
  const isAdjustment = last?.movement_type === 'OUT' && last.reference_type === 'ADJUSTMENT';
  return isAdjustment ? readMovedLots(last.lots ?? []) : [];
}

const movedLotsOf = (parts: readonly DeliveredLot[]): MovedLots =>
  parts.map(({ movement_id, quantity }) => [movement_id, quantity]);

/** Moved lots with the data of their deliveries. */
export async function readMovedLots(moved: MovedLots): Promise<DeliveredLot[]> {
  if (moved.length === 0) return [];
  const deliveries = await StockMovement.findByKeys(
    moved.map(([key]) => key),
    { columns: ['movement_id', 'lot_number', 'expiration_date', 'quantity'] },
  );
  const known = new Map(deliveries.map(delivery => [delivery.movement_id, delivery]));
  return moved.map(([movement_id, quantity]) => {
    const unknown = { movement_id, lot_number: null, expiration_date: null, quantity };
    return { ...lotOf(known.get(movement_id) ?? unknown), quantity };
  });
}

async function readLots(places: readonly StockPlace[]) {
  if (places.length === 0) return [];
  const location_id = places.map(place => place.location_id);
  const product_id = places.map(place => place.product_id);
  return StockLot.findAll({ where: { location_id, product_id } });
}

/** Stores the difference between the former and the present lots of a place. */
async function storeLots(place: StockPlace, before: readonly DeliveredLot[], after: readonly DeliveredLot[]) {
  const { product_id, location_id } = place;
  const former = new Map(before.map(lot => [lot.movement_id, lot.quantity]));
  const added = after.filter(({ movement_id }) => !former.has(movement_id));
  for (const { movement_id, quantity } of after) {
    const isChanged = former.has(movement_id) && former.get(movement_id) !== quantity;
    if (isChanged) await StockLot.update({ quantity }, { product_id, location_id, movement_id });
    former.delete(movement_id);
  }
  if (former.size > 0) await StockLot.destroy({ product_id, location_id, movement_id: [...former.keys()] });
  await StockLot.createMany(
    added.map(({ movement_id, lot_number, expiration_date, delivered, quantity }) => ({
      ...{ product_id, location_id, movement_id, lot_number },
      ...{ expiration_date, delivered, quantity },
    })),
  );
}

/**
 * Works out the lots of a place from its movements. Needed for those of earlier versions, and for the first expiry date
 * beside other goods.
 */
export async function rebuildLots(place: StockPlace): Promise<void> {
  const stock = (await findStock(place)) ?? 0;
  const lots = (await hadExpiryDates(place)) ? replayMovements(await readMovements(place, stock), stock) : [];
  const hasDates = lots.some(({ expiration_date }) => expiration_date !== null);
  await storeLots(place, await readLots([place]), hasDates ? lots : []);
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

/** Movements since the place was last empty. Years of sales are only read if it never was. */
async function readMovements(place: StockPlace, stock: number): Promise<Movement[]> {
  const [[newest] = []] = await db.selectArrays('SELECT MAX(movement_id) FROM stock_movements');
  let movements: Movement[] = [];
  for (let to = Number(newest), size = FIRST_RANGE; to > 0; to -= size, size *= 10) {
    const earlier = await db.select<Movement>(
      `SELECT movement_id, movement_type, reference_type, reference_id, quantity, lot_number, expiration_date, created_at
       ${OF_PLACE_SQL} AND movement_id > :from AND movement_id <= :to ORDER BY movement_id`,
      { ...place, from: to - size, to },
    );
    movements = [...earlier, ...movements];
    const start = findReplayStart(movements, stock);
    if (start !== undefined) return movements.slice(start);
  }
  return movements;
}
