import { HttpError } from '../../lib/errors.ts';
import { OperationalCycle } from '../../model/cash/operationalCycle.ts';
import { Location } from '../../model/catalog/location.ts';
import { PosTerminal } from '../../model/sales/posTerminal.ts';
import { readKey, readText } from '../../utils/input.ts';
import { withOlderNames } from '../../utils/pagination.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { findCompanyRecord, requireCompanyRecord, requireFound } from '../companyRecords.ts';
import { deleteOrSoftDelete, notDeleted } from '../deletedRecords.ts';
import { findListPage, type ListQuery } from '../listPage.ts';
import { rethrowAsHttpError } from '../rethrowAsHttpError.ts';
import { assertNoOpenSessionForTerminal } from './openSessionGuard.ts';
import { ensureTerminalAccess } from './placeRights.ts';
import { addDisplayNames } from './terminalNames.ts';
import {
  addTerminalRegisters,
  getRegistersByTerminalGrouped,
  syncTerminalRegisters,
} from './terminalRegisters.ts';
import { visibleTerminalsCondition } from './terminalVisibility.ts';

/** Condition for the terminals that the user has access to and the query asks for. */
const wantedTerminals = async ({ location_id, status }: ListQuery, user: RequestUser) => ({
  and: [await visibleTerminalsCondition(user, location_id)],
  status: (readText(status) || undefined) as 'ACTIVE' | undefined,
});

/** A page of the terminals that the user has access to, each with its registers. */
export async function listTerminals(query: ListQuery, user: RequestUser) {
  const { data, pagination } = await findListPage(PosTerminal, query, {
    searched: ['terminal_name'],
    where: await wantedTerminals(query, user),
    include: { location: { columns: ['location_id', 'name', 'address'] } },
  });
  const registers = await getRegistersByTerminalGrouped(data.map(terminal => terminal.terminal_id));
  const withRegisters = data.map(terminal =>
    Object.assign(terminal, { registers: registers.get(terminal.terminal_id) ?? [] }),
  );
  return {
    data: await addDisplayNames(withRegisters, user.company_id),
    pagination: withOlderNames(pagination),
  };
}

/** Terminals for selection lists. */
export async function getTerminalsForDropdown(query: ListQuery, user: RequestUser) {
  const terminals = await PosTerminal.findAll({
    where: await wantedTerminals(query, user),
    columns: ['terminal_id', 'location_id', 'terminal_name', 'status'],
    order: { terminal_name: 'asc', terminal_id: 'asc' },
  });
  return addDisplayNames(terminals, user.company_id);
}

/** A terminal of the company with its location and registers. */
export async function getTerminal(id: unknown, companyId: number) {
  const terminal = await PosTerminal.findOne({
    where: { terminal_id: readKey(id) ?? 0, 'location.company_id': companyId, ...notDeleted(PosTerminal) },
    include: { location: { columns: ['location_id', 'name', 'address', 'company_id'] } },
  });
  if (!terminal) throw new HttpError(404, 'POS terminal not found');
  const registers = await getRegistersByTerminalGrouped([terminal.terminal_id]);
  const own = registers.get(terminal.terminal_id) ?? [];
  const whole = Object.assign(terminal, { company_id: companyId, registers: own });
  const [named] = await addDisplayNames([whole], companyId);
  return named as NonNullable<typeof named>;
}

interface TerminalForm {
  location_id?: unknown;
  terminal_name?: unknown;
  status?: unknown;
  registers?: unknown;
}

export async function createTerminal(form: TerminalForm, companyId: number) {
  const location_id = await requireLocation(form.location_id, companyId);
  const { terminal_id } = await PosTerminal.create({
    location_id,
    terminal_name: form.terminal_name as string,
    status: (form.status || 'ACTIVE') as 'ACTIVE',
  }).catch(rethrowAsHttpError);
  await addTerminalRegisters(terminal_id, form.registers, companyId);
  return getTerminal(terminal_id, companyId);
}

/** Same as `createTerminal`, for the register screens: refusals are in the language of the shopkeeper. */
export async function createTerminalWithRegisters(form: TerminalForm, companyId: number) {
  const locationId = readKey(form.location_id);
  if (!locationId) throw new HttpError(400, 'location_id es obligatorio para crear la terminal');
  const refusal = `La ubicación ${locationId} no existe o no pertenece a la compañía ${companyId}`;
  await requireCompanyRecord(Location, locationId, companyId, refusal);
  return createTerminal(form, companyId);
}

/**
 * Updates the columns that the form contains. A list of registers, even an empty one, replaces those of the terminal.
 */
export async function updateTerminal(id: unknown, form: TerminalForm, editor: RequestUser) {
  const { terminal_name, status, location_id, registers } = form;
  const { company_id: companyId } = editor;
  const terminal = await lockTerminal(id, companyId);
  if (status && status !== 'ACTIVE' && status !== 'INACTIVE') {
    throw new HttpError(400, 'Status must be either ACTIVE or INACTIVE');
  }
  const location = location_id === undefined ? undefined : await requireLocation(location_id, companyId);
  // Moving a terminal gives access to the target location's stock, so the user needs access there.
  if (location && location !== terminal.location_id)
    await ensureTerminalAccess({ kind: 'location', location_id: location }, editor);
  const changes = { terminal_name, status: status || undefined, location_id: location };
  if (Array.isArray(registers) || Object.values(changes).some(value => value !== undefined)) {
    await assertNoOpenSessionForTerminal(terminal.terminal_id, 'modificar esta terminal');
  }
  await terminal.save(changes as object).catch(rethrowAsHttpError);
  if (Array.isArray(registers)) await syncTerminalRegisters(terminal.terminal_id, registers, companyId);
  return getTerminal(terminal.terminal_id, companyId);
}

export async function deleteTerminal(id: unknown, companyId: number) {
  const terminal = await lockTerminal(id, companyId);
  await assertNoOpenSessionForTerminal(terminal.terminal_id, 'eliminar esta terminal');
  await requireNoOpenCycle(terminal.terminal_id, companyId);
  await deleteOrSoftDelete(PosTerminal, terminal.terminal_id, companyId);
  return terminal;
}

/** An open cash cycle can only be viewed and closed at its terminal, so its money would become inaccessible. */
async function requireNoOpenCycle(terminal_id: number, company_id: number): Promise<void> {
  if (!(await OperationalCycle.count({ company_id, terminal_id, status: 'OPEN' }))) return;
  throw new HttpError(
    409,
    'No se puede eliminar esta terminal porque tiene un ciclo administrativo abierto. Termínalo antes de continuar.',
  );
}

/** Locks a terminal. Opening a register and changing the terminal both lock it first, so that they cannot overlap. */
export async function lockTerminal(id: unknown, companyId: number) {
  return requireFound(
    await findCompanyRecord(PosTerminal, id, companyId, { lock: true }),
    'POS terminal not found',
  );
}

async function requireLocation(id: unknown, companyId: number): Promise<number> {
  const refusal = `Location with ID ${id} does not exist or does not belong to company ${companyId}`;
  return (await requireCompanyRecord(Location, id, companyId, refusal)).location_id;
}
