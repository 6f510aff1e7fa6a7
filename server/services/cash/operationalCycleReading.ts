import { db } from '../../lib/database.ts';
import type { ModelRecord } from '../../lib/model/record.ts';
import type { RecordOf } from '../../lib/model/types.ts';
import { OperationalCycle as CycleModel } from '../../model/cash/operationalCycle.ts';
import { readKey } from '../../utils/input.ts';

/** The administrative period of a terminal's cash, as it is served. */
export interface OperationalCycle extends Omit<RecordOf<typeof CycleModel>, keyof ModelRecord> {
  terminal_name: string | null;
  /** From then on money counts in it: since the register was opened that was open when the cycle began. */
  effective_opened_at: string;
  effective_register_session_id: number | null;
}

const CYCLES = `
  SELECT cycles.*, terminals.terminal_name,
    COALESCE(sessions.opened_at, cycles.opened_at) AS effective_opened_at,
    sessions.session_id AS effective_register_session_id
  FROM pos_cash_operational_cycles AS cycles
  LEFT JOIN pos_terminals AS terminals ON terminals.terminal_id = cycles.terminal_id
  LEFT JOIN pos_register_sessions AS sessions ON sessions.session_id = (
    SELECT session_id FROM pos_register_sessions AS earlier
    WHERE earlier.company_id = cycles.company_id AND earlier.terminal_id = cycles.terminal_id
      AND earlier.opened_at <= cycles.opened_at
      AND (earlier.closed_at IS NULL OR earlier.closed_at >= cycles.opened_at)
    ORDER BY earlier.opened_at DESC, earlier.session_id DESC LIMIT 1)`;

async function findCycle(where: string, values: number[]): Promise<OperationalCycle | undefined> {
  const [cycle] = await db.select<OperationalCycle>(`${CYCLES} WHERE ${where}`, values);
  return cycle;
}

/** The company's cycle with the key, if there is one. */
export const findOperationalCycleById = (companyId: number, cycleId: unknown) =>
  findCycle('cycles.company_id = ? AND cycles.cycle_id = ?', [companyId, readKey(cycleId) ?? 0]);

/** The open cycle of a terminal, if it has one. */
export const findOpenCycle = (companyId: number, terminalId: number) =>
  findCycle(
    `cycles.company_id = ? AND cycles.terminal_id = ? AND cycles.status = 'OPEN'
     ORDER BY cycles.opened_at DESC, cycles.cycle_id DESC LIMIT 1`,
    [companyId, terminalId],
  );

/** The cycles in which a sale may count, the first one first: those that hold money of it, and those that still take it. */
export function findCyclesOfSale(saleId: number): Promise<OperationalCycle[]> {
  return db.select(
    `${CYCLES} WHERE cycles.cycle_id IN (
       SELECT operational_cycle_id FROM pos_cash_fund_movements WHERE source_sale_id = :saleId
       UNION
       SELECT own.cycle_id FROM pos_sales AS sales
       JOIN pos_sale_payments AS payments ON payments.sale_id = sales.sale_id
       LEFT JOIN pos_register_sessions AS registers ON registers.session_id = payments.session_id
       JOIN pos_cash_operational_cycles AS own ON own.company_id = sales.company_id AND own.status = 'OPEN'
         AND own.terminal_id = COALESCE(registers.terminal_id, sales.terminal_id)
       WHERE sales.sale_id = :saleId
     ) ORDER BY cycles.cycle_id`,
    { saleId },
  );
}

/** Keeps others from booking in cycles, or closing them, until the transaction ends. */
export const lockCycles = (cycles: readonly OperationalCycle[]) =>
  CycleModel.findAll({
    where: { cycle_id: cycles.map(({ cycle_id }) => cycle_id) },
    order: { cycle_id: 'asc' },
    lock: true,
  });

export const lockCycle = async (cycle: OperationalCycle) => (await lockCycles([cycle]))[0];
