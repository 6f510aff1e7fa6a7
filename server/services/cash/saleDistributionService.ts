import { db } from '../../lib/database.ts';
import { HttpError } from '../../lib/errors.ts';
import { atMost } from '../../lib/model/conditions.ts';
import { CashFundMovement } from '../../model/cash/cashFundMovement.ts';
import { batchesOf } from '../../utils/batchesOf.ts';
import type { RequestUser } from '../access/requestUser.ts';
import {
  findNewestPayment,
  findUncheckedSales,
  markCycleChecked,
  resetCheckedCycles,
} from './checkedCycles.ts';
import {
  assignCountingCycle,
  type BookedSplit,
  backfillCountingCycles,
  findBookedSplits,
  findCyclePayments,
} from './cyclePayments.ts';
import { NO_FUND } from './fundService.ts';
import {
  type BookingTarget,
  EMPTY_SPLIT,
  fundMovementsOf,
  isSameSplit,
  splitBetweenFunds,
} from './fundSplit.ts';
import { NO_CATEGORY } from './movementCategoryService.ts';
import {
  type Cycle,
  findCyclesOfSale,
  findOpenCycle,
  lockCycle,
  lockCycles,
  type SaleAtTerminal,
  type ServedCycle,
} from './operationalCycleReading.ts';

/** Maximum number of sales booked in one transaction or statement, and by one read of a cycle. */
const MAX_SALES = 250;

/**
 * Distributes payments that a terminal has just received between the funds of its open cycle. Call it after the commit,
 * because it reads the payments from the database. Works in batches, so that other requests are not blocked.
 */
export async function recordOperationalSaleDistribution(
  saleIds: number[],
  terminalId: number,
  { company_id, user_id }: RequestUser,
): Promise<void> {
  const cycle = await findOpenCycle(company_id, terminalId);
  if (!cycle) return;
  for (const some of batchesOf(saleIds, MAX_SALES)) {
    await distributeWhileOpen(cycle, some, user_id).catch(resetCheckedCycles);
  }
}

/**
 * Locks the cycles that a change of a saved sale affects. Call it before locking registers, as the closing of a cycle
 * does: otherwise the two deadlock.
 */
export async function lockCyclesOfSale(sale: SaleAtTerminal): Promise<readonly Cycle[]> {
  try {
    const cycles = await lockCycles(await findCyclesOfSale(sale));
    await backfillCountingCycles(sale.sale_id);
    return cycles;
  } catch (error) {
    await leaveToNextCheck(error);
    return [];
  }
}

/**
 * Updates the fund movements of a sale that was changed, cancelled or deleted, in its locked cycles. Call it in the
 * transaction of the change, because a cycle that has ended is not checked again.
 */
export async function reconcileOperationalSaleDistributionForSale(
  saleId: number,
  cycles: readonly Cycle[],
  { user_id }: RequestUser,
) {
  for (const cycle of cycles) await distributeSales(cycle, [saleId], user_id).catch(leaveToNextCheck);
}

/** Error handler for changes of sales, which an error of the cash funds, such as an inactive fund, must not prevent. */
const leaveToNextCheck = (error: unknown) => db.afterCommit(() => resetCheckedCycles(error));

/** Books missing sales in an open cycle, since the booking after a sale may have failed. */
export async function backfillOperationalSaleDistributionsForCycle(cycle: ServedCycle): Promise<void> {
  if (cycle.status !== 'OPEN') return;
  const newest = await findNewestPayment();
  const wrong = await findWrongSplits(cycle, await findUncheckedSales(cycle));
  const saleIds = wrong.slice(0, MAX_SALES).map(sale => sale.saleId);
  if (saleIds.length > 0) await distributeWhileOpen(cycle, saleIds);
  if (saleIds.length === wrong.length) markCycleChecked(cycle, newest);
}

/** Books all missing sales of a locked cycle before it is closed. */
export const distributeRemainingSales = async (cycle: ServedCycle) =>
  distributeSales(cycle, await findUncheckedSales(cycle));

/** The lock serializes concurrent bookings, so that a second one finds the sales booked. */
function distributeWhileOpen(cycle: ServedCycle, saleIds: number[], userId?: number) {
  const distribute = async () => {
    const current = await lockCycle(cycle);
    if (current?.status === 'OPEN') await distributeSales(current, saleIds, userId);
  };
  return db.transaction(distribute, { isRepairable: true });
}

/** Replaces the movements of sales in a locked cycle where they do not match the payments. */
async function distributeSales(cycle: Cycle, saleIds?: readonly number[], created_by?: number) {
  for (const some of batchesOf(await findWrongSplits(cycle, saleIds), MAX_SALES)) {
    const paid = some.filter(({ receipts }) => receipts.length > 0);
    // Books first: if that fails, the sales keep their present movements.
    if (paid.length > 0) await bookSales(cycle, paid, created_by);
    const held = some.flatMap(sale => sale.held ?? []);
    if (held.length > 0) await deleteReplacedMovements(cycle, held);
  }
}

type WrongSplit = Awaited<ReturnType<typeof findWrongSplits>>[number];

async function bookSales(cycle: Cycle, sales: readonly WrongSplit[], created_by?: number) {
  const { company_id, terminal_id, cycle_id: operational_cycle_id } = cycle;
  const place = { company_id, terminal_id, operational_cycle_id, created_by };
  const books = await findBookingTargets(company_id, { areNew: sales.some(({ held }) => !held) });
  const movements = sales.flatMap(({ receipts, split }) => fundMovementsOf(receipts, split, books));
  await CashFundMovement.createMany(movements.map(movement => ({ ...place, ...movement })));
  await assignCountingCycle(
    cycle,
    sales.flatMap(({ receipts }) => receipts),
  );
}

/** Deletes the movements that sales had before they were booked again. */
function deleteReplacedMovements({ cycle_id }: Cycle, held: readonly BookedSplit[]) {
  return CashFundMovement.destroy({
    operational_cycle_id: cycle_id,
    source_sale_id: held.map(({ sale_id }) => sale_id),
    movement_id: atMost(Math.max(...held.map(({ newest_movement }) => newest_movement))),
  });
}

async function findWrongSplits(cycle: Cycle, saleIds?: readonly number[]) {
  const received = Map.groupBy(await findCyclePayments(cycle, saleIds), receipt => receipt.sale_id);
  const held = await findBookedSplits(cycle, saleIds);
  const bySale = new Map(held.map(split => [split.sale_id, split]));
  const sales = [...new Set([...received.keys(), ...bySale.keys()])].map(saleId => {
    const receipts = received.get(saleId) ?? [];
    return { saleId, receipts, held: bySale.get(saleId), split: splitBetweenFunds(receipts) };
  });
  // Also replaces movements of replaced payments: the next cycle would otherwise count the new payments again.
  return sales.filter(({ held, split }) => held?.replaced || !isSameSplit(split, held ?? EMPTY_SPLIT));
}

/** Fund and category for each part of a sale. Both must be active for sales that the cycle does not hold yet. */
async function findBookingTargets(companyId: number, { areNew }: { areNew: boolean }) {
  const rows = await db.select<BookingTarget & { code: string }>(
    `SELECT funds.code, fund_id, category_id
     FROM pos_cash_funds AS funds LEFT JOIN pos_cash_movement_categories AS categories
       ON categories.company_id = funds.company_id AND categories.is_active IN (:states)
       AND categories.code = CASE funds.code WHEN 'inventory' THEN 'sale_inventory_recovery' ELSE 'sale_profit' END
     WHERE funds.company_id = :companyId AND funds.code IN ('inventory', 'profit') AND funds.is_active IN (:states)`,
    { companyId, states: areNew ? [1] : [0, 1] },
  );
  const [inventory, profit] = ['inventory', 'profit'].map(code => rows.find(row => row.code === code));
  if (!inventory || !profit) throw new HttpError(400, NO_FUND);
  if (!inventory.category_id || !profit.category_id) throw new HttpError(400, NO_CATEGORY);
  return { inventory, profit };
}
