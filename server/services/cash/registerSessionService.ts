/*
 * Opens and closes register sessions at a terminal, and lists them by page. Opening locks the
 * terminal, makes sure that it has registers, then writes one session row and one method row for
 * each register. Closing locks the session row, compares the counts in the form with the received
 * amounts from `getSessionMethods`, updates the method rows and marks the session closed last.
 * Both answer with a freshly read summary, and a flag tells whether the session was already in the
 * requested state.
 */
import { difference } from '../../../shared/money.ts';
import { HttpError } from '../../lib/errors.ts';
import { CashRegister } from '../../model/cash/cashRegister.ts';
import { RegisterSession } from '../../model/cash/registerSession.ts';
import { RegisterSessionMethod } from '../../model/cash/registerSessionMethod.ts';
import { formatBusinessDateTime } from '../../utils/businessTime.ts';
import { PAGINATION } from '../../utils/constants.ts';
import { firstText, type JsonRecord, readKey, readList, readNumber, readText } from '../../utils/input.ts';
import { isOutdated } from '../../utils/isOutdated.ts';
import { findCurrency } from '../access/companyService.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { findCompanyRecord, requireFound } from '../companyRecords.ts';
import { findListPage } from '../listPage.ts';
import { rethrowAsHttpError } from '../rethrowAsHttpError.ts';
import { getOpenSessionForTerminal } from '../terminals/openRegisters.ts';
import { lockTerminal } from '../terminals/posTerminalService.ts';
import { addTerminalRegisters } from '../terminals/terminalRegisters.ts';
import { getSessionMethods, getSessionSummary, visibleSessions } from './sessionSummary.ts';

/** Registers of a terminal with active payment methods, one row per method. */
export async function getRegistersByTerminal(terminalId: unknown, companyId: number) {
  const rows = await CashRegister.findAll({
    where: {
      terminal_id: readKey(terminalId) ?? 0,
      company_id: companyId,
      'paymentMethod.is_active': true,
      'paymentMethod.deleted_at': null,
    },
    include: { paymentMethod: { columns: ['name', 'type'] } },
    order: { register_id: 'asc' },
  });
  // The joined payment method is flattened into two fields, which callers and the `Register` type
  // below rely on.
  return rows.map(({ paymentMethod, ...register }) => ({
    ...register,
    payment_method_name: paymentMethod?.name,
    payment_method_type: paymentMethod?.type,
  }));
}

/** Opens a register session at a terminal. If one is open, it is returned with `already_open`. */
export async function openSession(form: JsonRecord, user: RequestUser) {
  if (!readKey(form.terminal_id)) throw new HttpError(400, 'terminal_id es obligatorio para abrir caja');
  const { company_id, user_id } = user;
  // The lock comes before the reads of registers and of the open session. If it came after them,
  // two concurrent requests could both find no open session and each create one. The ids used from
  // here on are those of the locked terminal, not of the form.
  const { terminal_id, location_id } = await lockTerminal(form.terminal_id, company_id);
  const registers = await ensureRegistersForTerminal(terminal_id, form.registers, company_id);
  if (registers.length === 0) throw new HttpError(400, 'No hay cajas registradas para esta terminal');
  const open = await getOpenSessionForTerminal(terminal_id, company_id);
  if (open) return { ...(await getSessionSummary(open.session_id, user)), already_open: true };

  const { session_id } = await RegisterSession.create({
    company_id,
    terminal_id,
    location_id,
    user_id,
    opening_description: firstText(form.opening_description, form.description),
  });
  // The name, method and opening amount of each register are copied into the session's own rows,
  // which later sales and the closing work with.
  await RegisterSessionMethod.createMany(
    registers.map(register => ({ session_id, ...openingOf(register, formItemOf(register, form.methods)) })),
  ).catch(rethrowAsHttpError);
  return { ...(await getSessionSummary(session_id, user)), already_open: false };
}

/**
 * The order of the keys gives no priority: the first form item that matches by any key wins. For a
 * register with method 2 and register id 5, the items [{payment_method_id: 2}, {register_id: 5}]
 * yield the first one. Keys that the register lacks are skipped, so that two absent values never
 * count as a match.
 */
const REGISTER_KEYS = ['session_method_id', 'payment_method_id', 'register_id'] as const;

/** Form data for one register, which the form identifies by any of its keys. */
const formItemOf = (
  register: { [Key in (typeof REGISTER_KEYS)[number]]?: number },
  methods: unknown,
): JsonRecord =>
  readList(methods).find(form =>
    REGISTER_KEYS.some(key => register[key] && register[key] === readKey(form[key])),
  ) ?? {};

type Register = Awaited<ReturnType<typeof getRegistersByTerminal>>[number];

/**
 * Opening values of a register. The amount defaults to 0, and no register holds less. The amount counted at the closing
 * can be negative, because it leaves out the opening one.
 */
function openingOf({ register_id, payment_method_id, register_name }: Register, item: JsonRecord) {
  // The expected amount starts at the opening one and moves with the payments: opened with 50, a
  // register expects 70 after a sale of 20.
  const opening_amount = readNumber(item.opening_amount) ?? 0;
  if (opening_amount < 0) throw new HttpError(400, 'La base inicial no puede ser negativa');
  return {
    register_id,
    payment_method_id,
    register_name,
    opening_amount,
    expected_amount: opening_amount,
    opening_note: firstText(item.opening_note, item.note),
  };
}

/** Creates the registers in the request if the terminal has none, with default names and codes. */
async function ensureRegistersForTerminal(terminalId: number, requested: unknown, companyId: number) {
  const registers = await getRegistersByTerminal(terminalId, companyId);
  if (registers.length > 0) return registers;
  // Default numbers follow the position in the request, before unusable entries are dropped. At
  // terminal 7, the third entry becomes "Caja 3" with the code TERM-7-REG-3 even if the second one
  // is left out.
  const named = readList(requested).map((form, index) => ({
    ...form,
    name: form.register_name || form.name || `Caja ${index + 1}`,
    code: form.register_code || form.code || `TERM-${terminalId}-REG-${index + 1}`,
    payment_method_ids: readList(form.payment_method_ids ?? [form.payment_method_id]),
  }));
  const usable = named.filter(register => register.payment_method_ids.length > 0);
  await addTerminalRegisters(terminalId, usable, companyId);
  // Read again so that new registers pass the same filter as existing ones. The list can still be
  // empty, which `openSession` refuses.
  return getRegistersByTerminal(terminalId, companyId);
}

/**
 * Closes a session with the counted amounts. If it is closed already, it is returned with `already_closed`. Refused if
 * the register has made sales since the client read the amounts that the count was compared with.
 */
export async function closeSession(sessionId: unknown, form: JsonRecord, user: RequestUser) {
  // With the row locked, a second closing waits for the first and then takes the branch for closed
  // sessions, so it does not overwrite the counts.
  const session = requireFound(
    await findCompanyRecord(RegisterSession, sessionId, user.company_id, { lock: true }),
    'Sesión de caja no encontrada',
  );
  if (session.status === 'CLOSED') {
    return { ...(await getSessionSummary(sessionId, user)), already_closed: true };
  }
  const currency = await findCurrency(user.company_id);
  const held = await getSessionMethods(session.session_id, currency);
  const methods = held.map(method => ({ ...method, item: formItemOf(method, form.methods) }));
  // All registers are compared before the first update, so a refusal leaves every method row as it
  // was.
  if (
    methods.some(({ item, net_sales_amount }) =>
      isOutdated(item.net_sales_amount, net_sales_amount, currency),
    )
  ) {
    throw new HttpError(409, 'La caja registró otras ventas mientras la contabas. Revisa los valores.');
  }
  const updated_at = formatBusinessDateTime();
  // A register without an item or amount in the form is stored as counted 0, so its difference is
  // the whole sold amount. The count is compared with `sold_amount`, not `expected_amount`: with
  // an opening of 50 and sales of 120, a count of 120 leaves no difference.
  for (const { session_method_id, sold_amount, item } of methods) {
    const real_amount = readNumber(item.real_amount) ?? 0;
    const difference_amount = difference(real_amount, sold_amount, currency);
    const closing_note = firstText(item.closing_note, item.note);
    await RegisterSessionMethod.update(
      { real_amount, difference_amount, closing_note, updated_at },
      { session_method_id },
    ).catch(rethrowAsHttpError);
  }
  // Saved after the method rows, because an update that fails throws first and the session is not
  // marked closed. The rows and the session share one timestamp.
  await session.save({
    status: 'CLOSED',
    closing_description: firstText(form.closing_description, form.description),
    closed_by: user.user_id,
    closed_at: updated_at,
    updated_at,
  });
  return { ...(await getSessionSummary(sessionId, user)), already_closed: false };
}

/** A page of the sessions that the user may see, newest first. */
export async function listSessions(
  { terminal_id, status, page, limit = PAGINATION.MAX_LIMIT }: JsonRecord,
  user: RequestUser,
) {
  // The status may come in any case: "open" is searched as "OPEN". Empty text becomes undefined
  // instead of a status to match.
  const { data, pagination } = await findListPage(
    RegisterSession,
    { page, limit, sortBy: 'opened_at' },
    {
      where: {
        ...(await visibleSessions(user, terminal_id)),
        status: readText(status)?.toUpperCase() || undefined,
      },
      include: { terminal: { columns: ['terminal_name'] } },
    },
  );
  const sessions = data.map(({ terminal, ...session }) => ({
    ...session,
    terminal_name: terminal?.terminal_name ?? null,
  }));
  return { data: sessions, pagination };
}
