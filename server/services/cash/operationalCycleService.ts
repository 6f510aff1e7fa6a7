import { HttpError } from '../../lib/errors.ts';
import { OperationalCycle as CycleModel } from '../../model/cash/operationalCycle.ts';
import { RegisterSession } from '../../model/cash/registerSession.ts';
import { PosTerminal } from '../../model/sales/posTerminal.ts';
import { formatBusinessDateTime } from '../../utils/businessTime.ts';
import { type JsonRecord, readKey, readNumber, writtenText } from '../../utils/input.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { findOwn } from '../ownRecords.ts';
import { refuse } from '../refuse.ts';
import { getOpenSessionForTerminal } from '../terminals/openRegisters.ts';
import { ensureOperationalCashDefaults } from './cashDefaults.ts';
import {
  findOpenCycle,
  findOperationalCycleById,
  lockCycle,
  type OperationalCycle,
} from './operationalCycleReading.ts';
import { backfillOperationalSaleDistributionsForCycle, distributeRest } from './saleDistributionService.ts';

/** The open cycle of a terminal, if it has one, with every sale booked that should be. */
export async function getOpenOperationalCycle(companyId: number, terminalId: unknown) {
  const cycle = await findOpenCycle(companyId, readKey(terminalId) ?? 0);
  if (cycle) await backfillOperationalSaleDistributionsForCycle(cycle);
  return cycle;
}

/** Opens a cycle. Its base is a reference and moves no money. */
export async function openOperationalCycle(form: JsonRecord, { company_id, user_id }: RequestUser) {
  const base = readNumber((form.opening_base_amount ?? form.base_amount) || 0) ?? -1;
  if (base < 0) throw new HttpError(400, 'La base inicial no puede ser negativa');
  await ensureOperationalCashDefaults(company_id);
  if (!readKey(form.terminal_id)) throw new HttpError(400, 'Selecciona una terminal POS válida');
  // Of two openings at once, the second waits here and finds the cycle of the first.
  const terminal = await findOwn(PosTerminal, form.terminal_id, company_id, { lock: true });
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
    opening_note: writtenText(form.opening_note) || writtenText(form.description) || null,
    opened_by: user_id,
  }).catch(refuse);
  return findOperationalCycleById(company_id, cycle_id);
}

/** The open register session of a locked terminal, or else the next one: keys only grow. */
async function findFirstSession(terminal_id: number): Promise<number> {
  const where = { terminal_id };
  const newest = await RegisterSession.findOne({ where, order: { session_id: 'desc' } });
  if (!newest) return 1;
  return newest.status === 'OPEN' ? newest.session_id : newest.session_id + 1;
}

/** Closes a cycle for good, with every sale booked that should be. Most of them are looked at before. */
export async function closeOperationalCycle(
  cycle: OperationalCycle,
  form: { closing_note?: unknown; description?: unknown },
  { user_id }: RequestUser,
) {
  const record = await lockCycle(cycle);
  if (record?.status !== 'OPEN') throw new HttpError(400, 'El ciclo administrativo ya está cerrado');
  // Whatever its register takes at this moment is stored first.
  await getOpenSessionForTerminal(cycle.terminal_id, cycle.company_id, { lock: true });
  await distributeRest(cycle);
  const now = formatBusinessDateTime();
  await record.save({
    status: 'CLOSED',
    closing_note: writtenText(form.closing_note) || writtenText(form.description) || null,
    closed_by: user_id,
    closed_at: now,
    updated_at: now,
  });
  return findOperationalCycleById(cycle.company_id, cycle.cycle_id);
}
