import { db } from '../../lib/database.ts';
import type { ModelRecord } from '../../lib/model/record.ts';
import type { RecordOf } from '../../lib/model/types.ts';
import { assignFirstSessionsToCycles } from '../../migrations/assignFirstSessionsToCycles.ts';
import { OperationalCycle as CycleModel } from '../../model/cash/operationalCycle.ts';
import { readKey } from '../../utils/input.ts';

/** Administrative cash cycle of a terminal. */
export type Cycle = Omit<RecordOf<typeof CycleModel>, keyof ModelRecord>;

/** A cycle in responses. */
export interface ServedCycle extends Cycle {
  terminal_name: string | null;
  /**
   * Opening time of the register session that was open when the cycle began, because its earlier payments count in the
   * cycle, too.
   */
  effective_opened_at: string;
  effective_register_session_id: number | null;
}

const cyclesSql = `
  SELECT cycles.*, terminals.terminal_name,
    COALESCE(sessions.opened_at, cycles.opened_at) AS effective_opened_at,
    sessions.session_id AS effective_register_session_id
  FROM pos_cash_operational_cycles AS cycles
  LEFT JOIN pos_terminals AS terminals ON terminals.terminal_id = cycles.terminal_id
  LEFT JOIN pos_register_sessions AS sessions ON sessions.session_id = cycles.first_session_id
    AND sessions.terminal_id = cycles.terminal_id AND sessions.opened_at <= cycles.opened_at`;

async function findCycle(where: string, values: number[]): Promise<ServedCycle | undefined> {
  const read = async () => (await db.select<ServedCycle>(`${cyclesSql} WHERE ${where}`, values))[0];
  const cycle = await read();
  // A server of an earlier version, which may run in parallel, does not store the first session.
  if (cycle?.first_session_id !== null) return cycle;
  await assignFirstSessionsToCycles();
  return read();
}

export const findOperationalCycleById = (companyId: number, cycleId: unknown) =>
  findCycle('cycles.company_id = ? AND cycles.cycle_id = ?', [companyId, readKey(cycleId) ?? 0]);

export const findOpenCycle = (companyId: number, terminalId: number) =>
  findCycle(
    `cycles.company_id = ? AND cycles.terminal_id = ? AND cycles.status = 'OPEN'
     ORDER BY cycles.opened_at DESC, cycles.cycle_id DESC LIMIT 1`,
    [companyId, terminalId],
  );

/** Keys of a sale and of the terminal that takes additional payments. */
export type SaleAtTerminal = Record<'sale_id' | 'company_id' | 'terminal_id', number>;

/**
 * Cycles that a change of the sale affects: those with movements of it, and open ones at the terminals where it was paid
 * or is paid now.
 */
export const findCyclesOfSale = (sale: SaleAtTerminal) =>
  db.select<Pick<Cycle, 'cycle_id'>>(
    `SELECT operational_cycle_id AS cycle_id FROM pos_cash_fund_movements WHERE source_sale_id = :sale_id
     UNION
     SELECT cycle_id FROM pos_cash_operational_cycles
     WHERE company_id = :company_id AND status = 'OPEN' AND terminal_id IN (
       SELECT :terminal_id UNION
       SELECT registers.terminal_id FROM pos_sale_payments AS payments
       JOIN pos_register_sessions AS registers ON registers.session_id = payments.session_id
       WHERE payments.sale_id = :sale_id)`,
    sale,
  );

/** Locks cycles against bookings and closing until the transaction ends, in a fixed order to avoid deadlocks. */
export const lockCycles = (cycles: readonly Pick<Cycle, 'cycle_id'>[]) =>
  CycleModel.findAll({
    where: { cycle_id: cycles.map(({ cycle_id }) => cycle_id) },
    order: { cycle_id: 'asc' },
    lock: true,
  });

export const lockCycle = async (cycle: Cycle) => (await lockCycles([cycle]))[0];
