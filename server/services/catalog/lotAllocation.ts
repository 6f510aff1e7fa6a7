import { roundQuantity } from '../../../shared/amounts.ts';
import { roundingTolerance, subtractStock } from '../../../shared/packages.ts';

// Lot allocation: decides from which deliveries goods are taken. Where that is unknown, the earliest expiry date is kept,
// because a warning may come too early, but never too late.

/** What is left of a delivery at one place, or a part of it. */
export interface Lot {
  /** Stock movement of the delivery; 0 for stock of unknown origin. */
  movement_id: number;
  expiration_date: string | null;
  quantity: number;
}

/** Lot with its number and the quantity that was delivered. */
export interface DeliveredLot extends Lot {
  lot_number: string | null;
  delivered: number;
}

/** Takes what expires first, and goods without a date last. */
export const allocateSale = <Some extends Lot>(lots: readonly Some[], quantity: number): Some[] =>
  takeFrom(lots.toSorted(byExpiry), quantity);

interface Exit {
  quantity: number;
  reference_type: string | null;
}

/**
 * Takes what a person takes out: a delivery of which exactly this quantity is left, because it was booked wrongly or is
 * thrown away, or else expired goods, or else the latest deliveries. Goods are moved to another location like those of a
 * sale, but not after they have expired.
 */
export function allocateExit(
  lots: readonly DeliveredLot[],
  { quantity, reference_type }: Exit,
  today: string,
): DeliveredLot[] {
  const isExpired = (lot: Lot) => expiryOf(lot) < today;
  if (reference_type === 'TRANSFER') {
    const [expired = [], fresh = []] = [true, false].map(which =>
      lots.filter(lot => isExpired(lot) === which),
    );
    return takeFrom([...fresh.toSorted(byExpiry), ...expired], quantity);
  }
  const latest = lots.toSorted((a, b) => b.movement_id - a.movement_id);
  const exact = latest.filter(lot => isSame(lot.quantity, quantity));
  const corrected = exact.find(isExpired) ?? exact.find(lot => isSame(lot.delivered, quantity)) ?? exact[0];
  if (corrected) return takeFrom([corrected], quantity);
  const expired = latest.filter(isExpired).sort(byExpiry).reverse();
  return takeFrom(subtractStock(sumOf(expired), quantity) >= 0 ? expired : latest, quantity);
}

/**
 * True if an entry without a date brings back what the adjustment before it took out, as after a wrong count. A whole
 * delivery was taken out to correct it, so that the entry is another one.
 */
export const isRecount = (entry: DeliveredLot, taken: readonly DeliveredLot[]) =>
  entry.expiration_date === null &&
  entry.lot_number === null &&
  isSame(entry.quantity, sumOf(taken)) &&
  !(taken.length === 1 && taken.every(lot => isSame(lot.quantity, lot.delivered)));

/**
 * Reduces the lots to the stock if they exceed it, which only happens after errors of earlier versions: first those
 * without a date, then those that expire last.
 */
export const limitLots = <Some extends Lot>(lots: readonly Some[], stock: number): Some[] =>
  removeLots(lots, takeFrom(lots.toSorted(byExpiry).reverse(), subtractStock(sumOf(lots), stock)));

export const addLots = <Some extends Lot>(lots: readonly Some[], parts: readonly Some[]) =>
  changeLots(lots, parts, 1);

export const removeLots = <Some extends Lot>(lots: readonly Some[], parts: readonly Some[]) =>
  changeLots(lots, parts, -1);

function changeLots<Some extends Lot>(lots: readonly Some[], parts: readonly Some[], sign: 1 | -1): Some[] {
  const changed = new Map(lots.map(lot => [lot.movement_id, lot]));
  for (const part of parts) {
    const before = changed.get(part.movement_id)?.quantity ?? 0;
    const quantity = changeQuantity(before, sign * part.quantity);
    if (quantity > 0) changed.set(part.movement_id, { ...part, quantity });
    else changed.delete(part.movement_id);
  }
  return [...changed.values()];
}

/** Whole numbers absorb rounding errors, as in the stock itself. */
function changeQuantity(quantity: number, change: number): number {
  const changed = roundQuantity(quantity + change);
  const whole = Math.round(changed);
  return Math.abs(changed - whole) < roundingTolerance(change) ? whole : changed;
}

/** Takes a quantity from the lots in their order, or all that they have. */
function takeFrom<Some extends Lot>(lots: readonly Some[], quantity: number): Some[] {
  const parts: Some[] = [];
  let open = quantity;
  for (const lot of lots) {
    if (open <= 0) break;
    const taken = Math.min(lot.quantity, open);
    parts.push({ ...lot, quantity: taken });
    open = subtractStock(open, taken);
  }
  return parts;
}

const expiryOf = ({ expiration_date }: Lot) => expiration_date ?? '9999-12-31';

function byExpiry(a: Lot, b: Lot): number {
  const [day, other] = [expiryOf(a), expiryOf(b)];
  return day === other ? a.movement_id - b.movement_id : day < other ? -1 : 1;
}

const isSame = (quantity: number, other: number) => subtractStock(quantity, other) === 0;

export const sumOf = (lots: readonly Lot[]) =>
  roundQuantity(lots.reduce((sum, { quantity }) => sum + quantity, 0));
