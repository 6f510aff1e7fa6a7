import { db } from '../../lib/database.ts';
import { CashFundMovement } from '../../model/cash/cashFundMovement.ts';
import { findCurrency } from '../access/companyService.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { checkAllAgain, findNewestPayment, findUnchecked, noteChecked } from './checkedCycles.ts';
import { findHeldSplits, findReceipts } from './cycleReceipts.ts';
import { resolveOperationalFund } from './fundService.ts';
import { resolveOperationalCategory } from './movementCategoryService.ts';
import {
  findCyclesOfSale,
  findOpenCycle,
  lockCycle,
  type OperationalCycle,
} from './operationalCycleReading.ts';
import { isSameSplit, movementsOf, NOTHING, splitSale } from './saleSplit.ts';

/** How many sales one read of a cycle may have to book, and one statement. */
const MOST_SALES = 250;

/**
 * Splits the money that a terminal has just received for sales between the funds of its open cycle. Call it after the
 * commit: the payments are read from the database. Others get their turn in between.
 */
export async function recordOperationalSaleDistribution(
  saleIds: number[],
  terminalId: number,
  { company_id, user_id }: RequestUser,
): Promise<void> {
  const cycle = await findOpenCycle(company_id, terminalId);
  if (!cycle) return;
  for (let from = 0; from < saleIds.length; from += MOST_SALES) {
    await distributeWhileOpen(cycle, saleIds.slice(from, from + MOST_SALES), user_id).catch(checkAllAgain);
  }
}

/** Lets the funds follow a sale that was changed, cancelled or deleted. Call it after the commit. */
export async function reconcileOperationalSaleDistributionForSale(saleId: number, { user_id }: RequestUser) {
  const cycles = await findCyclesOfSale(saleId);
  if (cycles.length === 0) return;
  const distributeAnew = async () => {
    for (const cycle of cycles) await lockCycle(cycle);
    await CashFundMovement.destroy({ source_sale_id: saleId });
    for (const cycle of cycles) await distributeSales(cycle, [saleId], user_id);
  };
  await db.transaction(distributeAnew).catch(checkAllAgain);
}

/** Books what an open cycle lacks: each sale books itself, but that may have failed. */
export async function backfillOperationalSaleDistributionsForCycle(cycle: OperationalCycle): Promise<void> {
  if (cycle.status !== 'OPEN') return;
  const newest = await findNewestPayment();
  const wrong = await findWrongSplits(cycle, await findUnchecked(cycle));
  const saleIds = wrong.slice(0, MOST_SALES).map(sale => sale.saleId);
  if (saleIds.length > 0) await distributeWhileOpen(cycle, saleIds);
  if (saleIds.length === wrong.length) noteChecked(cycle, newest);
}

/** Books what is left to book in a locked cycle, so that it can be closed. */
export const distributeRest = async (cycle: OperationalCycle) =>
  distributeSales(cycle, await findUnchecked(cycle));

/** Whoever comes second waits here for the first and finds the sales booked. */
function distributeWhileOpen(cycle: OperationalCycle, saleIds: number[], userId?: number) {
  const distribute = async () => {
    const current = await lockCycle(cycle);
    if (current?.status === 'OPEN') await distributeSales(cycle, saleIds, userId);
  };
  return db.transaction(distribute, { isRepairable: true });
}

/** Books anew the sales of a locked cycle, or some of them, whose movements are not what their money asks for. */
async function distributeSales(cycle: OperationalCycle, saleIds?: readonly number[], created_by?: number) {
  const wrong = await findWrongSplits(cycle, saleIds);
  if (wrong.length === 0) return;
  const { company_id, terminal_id, cycle_id: operational_cycle_id } = cycle;
  const books = await findBooks(company_id);
  const place = { company_id, terminal_id, operational_cycle_id, created_by };
  for (let from = 0; from < wrong.length; from += MOST_SALES) {
    const some = wrong.slice(from, from + MOST_SALES);
    const keys = some.map(({ saleId }) => saleId);
    await CashFundMovement.destroy({ operational_cycle_id, source_sale_id: keys });
    const movements = some.flatMap(({ receipts, split }) => movementsOf(receipts, split, books));
    await CashFundMovement.createMany(movements.map(movement => ({ ...place, ...movement })));
  }
}

async function findWrongSplits(cycle: OperationalCycle, saleIds?: readonly number[]) {
  const currency = await findCurrency(cycle.company_id);
  const received = Map.groupBy(await findReceipts(cycle, saleIds), receipt => receipt.sale_id);
  const held = new Map((await findHeldSplits(cycle, saleIds)).map(split => [split.sale_id, split]));
  const sales = [...new Set([...received.keys(), ...held.keys()])].map(saleId => {
    const receipts = received.get(saleId) ?? [];
    return { saleId, receipts, split: splitSale(receipts, currency) };
  });
  return sales.filter(({ saleId, split }) => !isSameSplit(split, held.get(saleId) ?? NOTHING, currency));
}

async function findBooks(companyId: number) {
  const book = async (fund_code: string, category_code: string) => {
    const { category_id } = await resolveOperationalCategory(companyId, { category_code });
    const { fund_id } = await resolveOperationalFund(companyId, { fund_code });
    return { fund_id, category_id };
  };
  return {
    inventory: await book('inventory', 'sale_inventory_recovery'),
    profit: await book('profit', 'sale_profit'),
  };
}
