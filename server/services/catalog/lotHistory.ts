import { roundQuantity } from '../../../shared/amounts.ts';
import { MIN_STOCK, subtractStock } from '../../../shared/packages.ts';
import { businessDay } from '../../utils/businessTime.ts';
import {
  addLots,
  allocateExit,
  allocateSale,
  type DeliveredLot,
  isRecount,
  limitLots,
  removeLots,
  sumOf,
} from './lotAllocation.ts';

/** Entry of the stock journal, as far as lots depend on it. */
export interface Movement {
  movement_id: number;
  movement_type: 'IN' | 'OUT';
  reference_type: string | null;
  reference_id: number | null;
  quantity: number;
  lot_number: string | null;
  expiration_date: string | null;
  created_at: string;
}

/** The lot of a delivery when it arrives. */
export const lotOf = ({
  movement_id,
  lot_number,
  expiration_date,
  quantity,
}: Pick<Movement, 'movement_id' | 'lot_number' | 'expiration_date' | 'quantity'>): DeliveredLot => ({
  ...{ movement_id, lot_number, expiration_date, quantity },
  delivered: quantity,
});

/** Works out which lots are left of a stock by replaying all movements of its place in their order. */
export function replayMovements(movements: readonly Movement[], stock: number): DeliveredLot[] {
  const changes = joinChangesOfSales(movements);
  const soldLots = new Map<number | null, DeliveredLot[]>();
  /** Goods that the last manual movement took out, if it was an adjustment. */
  let adjusted: DeliveredLot[] = [];
  // Stock that the journal lacks was there before.
  let lots = unknownLots(changes.reduce((before, { change }) => before - change, stock));
  for (const { movement, change, isSale } of changes) {
    const { reference_id, created_at } = movement;
    const isAdjustment = movement.reference_type === 'ADJUSTMENT';
    if (isSale) {
      const sold = soldLots.get(reference_id) ?? [];
      const parts = allocateSale(change < 0 ? lots : sold, Math.abs(change));
      soldLots.set(reference_id, change < 0 ? addLots(sold, parts) : removeLots(sold, parts));
      const rest = change < 0 ? [] : unknownLots(change - sumOf(parts));
      lots = change < 0 ? removeLots(lots, parts) : addLots(lots, [...parts, ...rest]);
    } else if (change < 0) {
      const parts = allocateExit(lots, movement, businessDay(created_at));
      lots = removeLots(lots, parts);
      adjusted = isAdjustment ? parts : [];
    } else {
      const entry = lotOf(movement);
      const isCorrection = isAdjustment && isRecount(entry, adjusted);
      lots = addLots(lots, isCorrection ? adjusted : [entry]);
      adjusted = [];
    }
  }
  return limitLots(lots, stock);
}

/**
 * Index of the movement from which a replay gives the same lots as one of all movements: the latest one that found the
 * place empty. Undefined if the given ones do not go back far enough.
 */
export function findReplayStart(movements: readonly Movement[], stock: number): number | undefined {
  /** Goods that sales return, and must have taken before. */
  const returned = new Map<number | null, number>();
  let held = stock;
  for (let index = movements.length - 1; index >= 0; index -= 1) {
    const movement = movements[index] as Movement;
    const { reference_id, reference_type, expiration_date } = movement;
    const { change, isSale } = changeOf(movement);
    held -= change;
    if (isSale && (change > 0 || returned.has(reference_id))) {
      const open = (returned.get(reference_id) ?? 0) + change;
      if (open < MIN_STOCK) returned.delete(reference_id);
      else returned.set(reference_id, open);
    }
    // An adjustment without a date can bring back goods that were taken out before.
    const isRecount = reference_type === 'ADJUSTMENT' && expiration_date === null;
    if (held < MIN_STOCK && returned.size === 0 && !isRecount) return index;
  }
}

function unknownLots(sum: number): DeliveredLot[] {
  const quantity = roundQuantity(sum);
  const unknown = { movement_id: 0, lot_number: null, expiration_date: null, quantity };
  return quantity < MIN_STOCK ? [] : [lotOf(unknown)];
}

interface StockChange {
  movement: Movement;
  change: number;
  isSale: boolean;
}

/** Stock changes in their order. A changed sale returns all of its goods and then takes the new ones: one change. */
function joinChangesOfSales(movements: readonly Movement[]): StockChange[] {
  const changes: StockChange[] = [];
  let last: Movement | undefined;
  for (const movement of movements) {
    const { change, isSale } = changeOf(movement);
    const before = changes.at(-1);
    const isSameChange =
      last?.reference_id === movement.reference_id && (change < 0 || last.movement_type === 'IN');
    if (isSale && before?.isSale && isSameChange) before.change = subtractStock(before.change, -change);
    else changes.push({ movement, change, isSale });
    last = movement;
  }
  return changes;
}

function changeOf({ movement_type, reference_type, quantity }: Movement) {
  return movement_type === 'OUT'
    ? { change: -quantity, isSale: reference_type !== 'ADJUSTMENT' && reference_type !== 'TRANSFER' }
    : { change: quantity, isSale: reference_type === 'POS_RETURN' };
}
