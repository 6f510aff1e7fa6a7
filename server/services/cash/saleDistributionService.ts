import { db } from '../../lib/database.ts';
import { CashFundMovement } from '../../model/cash/cashFundMovement.ts';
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

/** Money that a terminal has just received for a sale. Its payments are read from the database. */
interface ReceivedMoney {
  companyId: number;
  /** Where the money came in. */
  terminalId: number;
  saleId: number;
  userId: number | null;
}

/** Splits new money for a sale between the funds of the terminal's open cycle. Call it after the commit. */
export async function recordOperationalSaleDistribution(received: ReceivedMoney): Promise<void> {
  const cycle = await findOpenCycle(received.companyId, received.terminalId);
  if (cycle) await distributeWhileOpen(cycle, [received.saleId], received.userId).catch(checkAllAgain);
}

/** Lets the funds follow a sale that was changed, cancelled or deleted. Call it after the commit. */
export async function reconcileOperationalSaleDistributionForSale(
  saleId: number,
  userId: number | null = null,
): Promise<void> {
  const cycles = await findCyclesOfSale(saleId);
  if (cycles.length === 0) return;
  const distributeAnew = async () => {
    for (const cycle of cycles) await lockCycle(cycle);
    await CashFundMovement.destroy({ source_sale_id: saleId });
    for (const cycle of cycles) await distributeSales(cycle, { saleIds: [saleId], userId });
  };
  await db.transaction(distributeAnew).catch(checkAllAgain);
}

/** How many sales one read of a cycle may have to book, and one statement. */
const MOST_SALES = 250;

/** Books what an open cycle lacks: each sale books itself, but that may have failed. */
export async function backfillOperationalSaleDistributionsForCycle(cycle: OperationalCycle): Promise<void> {
  if (cycle.status !== 'OPEN') return;
  const newest = await findNewestPayment();
  const wrong = await findWrongSplits(cycle, await findUnchecked(cycle));
  const saleIds = wrong.slice(0, MOST_SALES).map(sale => sale.saleId);
  if (saleIds.length > 0) await distributeWhileOpen(cycle, saleIds, null);
  if (saleIds.length === wrong.length) noteChecked(cycle, newest);
}

/** Books what is left to book in a locked cycle, so that it can be closed. */
export const distributeRest = async (cycle: OperationalCycle) =>
  distributeSales(cycle, { saleIds: await findUnchecked(cycle) });

/** Whoever comes second waits here for the first and finds the sales booked. */
function distributeWhileOpen(cycle: OperationalCycle, saleIds: number[], userId: number | null) {
  const distribute = async () => {
    const current = await lockCycle(cycle);
    if (current?.status === 'OPEN') await distributeSales(cycle, { saleIds, userId });
  };
  return db.transaction(distribute, { isRepairable: true });
}

interface Distribution {
  /** All sales of the cycle unless they are given. */
  saleIds?: readonly number[] | undefined;
  userId?: number | null;
}

/** Books anew the sales whose movements in a locked cycle are not what their money asks for. */
async function distributeSales(cycle: OperationalCycle, { saleIds, userId = null }: Distribution = {}) {
  const wrong = await findWrongSplits(cycle, saleIds);
  if (wrong.length === 0) return;
  const { company_id, terminal_id, cycle_id: operational_cycle_id } = cycle;
  const books = await findBooks(company_id);
  const place = { company_id, terminal_id, operational_cycle_id, created_by: userId };
  for (let from = 0; from < wrong.length; from += MOST_SALES) {
    const some = wrong.slice(from, from + MOST_SALES);
    const keys = some.map(({ saleId }) => saleId);
    await CashFundMovement.destroy({ operational_cycle_id, source_sale_id: keys });
    const movements = some.flatMap(({ receipts, split }) => movementsOf(receipts, split, books));
    await CashFundMovement.createMany(movements.map(movement => ({ ...place, ...movement })));
  }
}

async function findWrongSplits(cycle: OperationalCycle, saleIds?: readonly number[]) {
  const received = Map.groupBy(await findReceipts(cycle, saleIds), receipt => receipt.sale_id);
  const held = new Map((await findHeldSplits(cycle, saleIds)).map(split => [split.sale_id, split]));
  const sales = [...new Set([...received.keys(), ...held.keys()])].map(saleId => {
    const receipts = received.get(saleId) ?? [];
    return { saleId, receipts, split: splitSale(receipts) };
  });
  return sales.filter(({ saleId, split }) => !isSameSplit(split, held.get(saleId) ?? NOTHING));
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
