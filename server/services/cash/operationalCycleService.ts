import { HttpError } from '../../lib/errors.ts';
import { OperationalCycle as CycleModel } from '../../model/cash/operationalCycle.ts';
import { RegisterSession } from '../../model/cash/registerSession.ts';
import { PosTerminal } from '../../model/sales/posTerminal.ts';
import { formatBusinessDateTime } from '../../utils/businessTime.ts';
import { firstText, type JsonRecord, readKey, readList, readNumber } from '../../utils/input.ts';
import { isOutdated } from '../../utils/isOutdated.ts';
import { findCurrency } from '../access/companyService.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { findCompanyRecord } from '../companyRecords.ts';
import { rethrowAsHttpError } from '../rethrowAsHttpError.ts';
import { getOpenSessionForTerminal } from '../terminals/openRegisters.ts';
import { ensureOperationalCashDefaults } from './cashDefaults.ts';
import { sumFundMovements } from './fundMovementReading.ts';
import {
  findOpenCycle,
  findOperationalCycleById,
  lockCycle,
  type ServedCycle,
} from './operationalCycleReading.ts';
import {
  backfillOperationalSaleDistributionsForCycle,
  distributeRemainingSales,
} from './saleDistributionService.ts';

/** The open cycle of a terminal, after booking its missing sales. */
export async function getOpenOperationalCycle(companyId: number, terminalId: unknown) {
  const cycle = await findOpenCycle(companyId, readKey(terminalId) ?? 0);
  if (cycle) await backfillOperationalSaleDistributionsForCycle(cycle);
  return cycle;
}

/** Opens a cycle. The base amount is only for reference and creates no movement. */
export async function openOperationalCycle(form: JsonRecord, { company_id, user_id }: RequestUser) {
  const base = readNumber((form.opening_base_amount ?? form.base_amount) || 0) ?? -1;
  if (base < 0) throw new HttpError(400, 'La base inicial no puede ser negativa');
  await ensureOperationalCashDefaults(company_id);
  if (!readKey(form.terminal_id)) throw new HttpError(400, 'Selecciona una terminal POS válida');
  // The lock serializes openings, so that a second one finds the cycle of the first.
  const terminal = await findCompanyRecord(PosTerminal, form.terminal_id, company_id, { lock: true });
  if (!terminal) throw new HttpError(400, 'La terminal no pertenece a la compañía');
  const { terminal_id } = terminal;
  if (await findOpenCycle(company_id, terminal_id)) {
    throw new HttpError(400, 'Ya existe un ciclo administrativo abierto para este punto');
  }
  const { cycle_id } = await CycleModel.create({
    company_id,
    terminal_id,
    first_session_id: await findFirstSession(terminal_id),
    opening_base_amount: base,
    opening_note: firstText(form.opening_note, form.description),
    opened_by: user_id,
  }).catch(rethrowAsHttpError);
  return findOperationalCycleById(company_id, cycle_id);
}

/**
 * The open session of the terminal, or else the key that the next one will at least have. The terminal must be locked.
 */
async function findFirstSession(terminal_id: number): Promise<number> {
  const where = { terminal_id };
  const newest = await RegisterSession.findOne({ where, order: { session_id: 'desc' } });
  if (!newest) return 1;
  return newest.status === 'OPEN' ? newest.session_id : newest.session_id + 1;
}

/**
 * Closes a cycle after booking its missing sales. Most were booked before the transaction, to keep it short. Refused if
 * the funds no longer have the `balances` that the user has seen.
 */
export async function closeOperationalCycle(cycle: ServedCycle, form: JsonRecord, { user_id }: RequestUser) {
  const record = await lockCycle(cycle);
  if (record?.status !== 'OPEN') throw new HttpError(400, 'El ciclo administrativo ya está cerrado');
  // Waits for running sales at the register, so that they are included.
  await getOpenSessionForTerminal(cycle.terminal_id, cycle.company_id, { lock: true });
  await distributeRemainingSales(cycle);
  await requireUnchangedBalances(cycle, readList(form.balances));
  const now = formatBusinessDateTime();
  await record.save({
    status: 'CLOSED',
    closing_note: firstText(form.closing_note, form.description),
    closed_by: user_id,
    closed_at: now,
    updated_at: now,
  });
  return findOperationalCycleById(cycle.company_id, cycle.cycle_id);
}

async function requireUnchangedBalances({ company_id, cycle_id }: ServedCycle, seen: JsonRecord[]) {
  const currency = await findCurrency(company_id);
  const funds = await sumFundMovements(company_id, { operational_cycle_id: cycle_id });
  const shownOf = (fundId: number) => seen.find(({ fund_id }) => readKey(fund_id) === fundId)?.balance;
  if (funds.some(({ fund_id, balance }) => isOutdated(shownOf(fund_id), balance, currency)))
    throw new HttpError(409, 'Los saldos de los fondos cambiaron. Revisa los valores.');
}
