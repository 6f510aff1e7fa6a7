import { db } from '../../lib/database.ts';
import type { ServedCycle } from './operationalCycleReading.ts';

/** Result of the last check: key of the newest payment that was checked, and time of the last full check. */
interface CheckState {
  payment: number;
  at: number;
}

/**
 * Open cycles whose sales this process has checked for missing fund movements. Sales book their own movements, so that
 * only new ones need a check, until a booking fails or the process restarts. All are checked again after an hour,
 * because a booking may have failed on another server.
 */
const checkStates = new Map<number, CheckState>();
const MAX_AGE_MS = 3_600_000;
/** With more new payments, checking the whole cycle is faster. */
const MAX_PAYMENTS = 2000;
/** Transactions commit out of order, so a payment may appear after one with a higher key. */
const KEY_OVERLAP = 100;

/** Sales paid since the last check; undefined if the whole cycle needs a check. */
export async function findUncheckedSales({ cycle_id }: ServedCycle): Promise<number[] | undefined> {
  const { payment = 0, at = 0 } = checkStates.get(cycle_id) ?? {};
  if (!isRecent(at)) return undefined;
  const rows = await db.selectArrays(
    'SELECT sale_id FROM pos_sale_payments WHERE sale_payment_id > ? LIMIT ?',
    [payment - KEY_OVERLAP, MAX_PAYMENTS + 1],
  );
  return rows.length > MAX_PAYMENTS ? undefined : [...new Set(rows.map(([sale]) => Number(sale)))];
}

export async function findNewestPayment(): Promise<number> {
  const [row] = await db.selectArrays('SELECT MAX(sale_payment_id) FROM pos_sale_payments');
  return Number(row?.[0]);
}

/** Remembers a check. The time is that of the last full check, and partial ones do not extend it. */
export function markCycleChecked({ cycle_id }: ServedCycle, payment: number): void {
  const { at = 0 } = checkStates.get(cycle_id) ?? {};
  checkStates.set(cycle_id, { payment, at: isRecent(at) ? at : Date.now() });
}

/** Compares the absolute difference, because the system clock may have been set back. */
const isRecent = (at: number) => Math.abs(Date.now() - at) < MAX_AGE_MS;

/** Error handler for failed bookings: all cycles need a full check again. */
export function resetCheckedCycles(error: unknown): never {
  checkStates.clear();
  throw error;
}
