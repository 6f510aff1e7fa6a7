import { db } from '../../lib/database.ts';
import type { OperationalCycle } from './operationalCycleReading.ts';

/** How far an open cycle was found right: all payments up to this one, at this time. */
interface Checked {
  payment: number;
  at: number;
}

/**
 * The cycles that this process has looked through. A sale books itself, so that only new ones have to be looked at,
 * until a booking fails or the process ends. After an hour all are looked at again: another server may have failed.
 */
const checked = new Map<number, Checked>();
const LONGEST = 3_600_000;
/** After more of them it is quicker to look at the whole cycle. */
const MOST_PAYMENTS = 2000;
/** A payment may be stored a moment after one with a higher key. */
const LATE = 100;

/** The sales that were paid since somebody looked through the cycle; none when all have to be looked at. */
export async function findUnchecked({ cycle_id }: OperationalCycle): Promise<number[] | undefined> {
  const { payment = 0, at = 0 } = checked.get(cycle_id) ?? {};
  if (!isYoung(at)) return undefined;
  const rows = await db.lists('SELECT sale_id FROM pos_sale_payments WHERE sale_payment_id > ? LIMIT ?', [
    payment - LATE,
    MOST_PAYMENTS + 1,
  ]);
  return rows.length > MOST_PAYMENTS ? undefined : [...new Set(rows.map(([sale]) => Number(sale)))];
}

export async function findNewestPayment(): Promise<number> {
  const [row] = await db.lists('SELECT MAX(sale_payment_id) FROM pos_sale_payments');
  return Number(row?.[0]);
}

/** Before a whole look is an hour old, new sales do not make it younger. */
export function noteChecked({ cycle_id }: OperationalCycle, payment: number): void {
  const { at = 0 } = checked.get(cycle_id) ?? {};
  checked.set(cycle_id, { payment, at: isYoung(at) ? at : Date.now() });
}

/** The clock may have been set back. */
const isYoung = (at: number) => Math.abs(Date.now() - at) < LONGEST;

/** After a booking that failed. */
export function checkAllAgain(error: unknown): never {
  checked.clear();
  throw error;
}
