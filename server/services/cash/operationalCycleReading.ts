import { db } from '../../lib/database.ts';
import type { ModelRecord } from '../../lib/model/record.ts';
import type { RecordOf } from '../../lib/model/types.ts';
import { assignFirstSessions } from '../../migrations/assignFirstSessions.ts';
import { OperationalCycle as CycleModel } from '../../model/cash/operationalCycle.ts';
import { readKey } from '../../utils/input.ts';

/** The administrative period of a terminal's cash. */
export type Cycle = Omit<RecordOf<typeof CycleModel>, keyof ModelRecord>;

/** The same as it is served. */
export interface OperationalCycle extends Cycle {
  terminal_name: string | null;
  /** Since the register was opened that was open when the cycle began: what that one held then counts in it, too. */
  effective_opened_at: string;
  effective_register_session_id: number | null;
}

const CYCLES = `
  SELECT cycles.*, terminals.terminal_name,
    COALESCE(sessions.opened_at, cycles.opened_at) AS effective_opened_at,
    sessions.session_id AS effective_register_session_id
  FROM pos_cash_operational_cycles AS cycles
  LEFT JOIN pos_terminals AS terminals ON terminals.terminal_id = cycles.terminal_id
  LEFT JOIN pos_register_sessions AS sessions ON sessions.session_id = cycles.first_session_id
    AND sessions.terminal_id = cycles.terminal_id AND sessions.opened_at <= cycles.opened_at`;

async function findCycle(where: string, values: number[]): Promise<OperationalCycle | undefined> {
  const read = async () => (await db.select<OperationalCycle>(`${CYCLES} WHERE ${where}`, values))[0];
  const cycle = await read();
  // A server of an earlier version may work beside this one, and opens cycles without it.
  if (cycle?.first_session_id !== null) return cycle;
  await assignFirstSessions();
  return read();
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

/** The cycles in which a sale may count: those that hold money of it, and those that still take it. */
export const findCyclesOfSale = (saleId: number) =>
  db.select<Pick<Cycle, 'cycle_id'>>(
    `SELECT operational_cycle_id AS cycle_id FROM pos_cash_fund_movements WHERE source_sale_id = :saleId
     UNION
     SELECT cycles.cycle_id FROM pos_sale_payments AS payments
     JOIN pos_register_sessions AS registers ON registers.session_id = payments.session_id
     JOIN pos_cash_operational_cycles AS cycles
       ON cycles.terminal_id = registers.terminal_id AND cycles.status = 'OPEN'
     WHERE payments.sale_id = :saleId`,
    { saleId },
  );

/** Keeps others from booking in cycles, or closing them, until the transaction ends. The first one comes first. */
export const lockCycles = (cycles: readonly Pick<Cycle, 'cycle_id'>[]) =>
  CycleModel.findAll({
    where: { cycle_id: cycles.map(({ cycle_id }) => cycle_id) },
    order: { cycle_id: 'asc' },
    lock: true,
  });

export const lockCycle = async (cycle: Cycle) => (await lockCycles([cycle]))[0];
