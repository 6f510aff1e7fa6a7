/*
 * Stores each cash register of a terminal as one row per payment method and folds those rows back
 * into single registers when reading. Reading recognises the rows of one register by terminal,
 * code and name. Writing turns the form into rows, checks their payment methods against the
 * company, and only then inserts them.
 */
import { HttpError } from '../../lib/errors.ts';
import { CashRegister } from '../../model/cash/cashRegister.ts';
import { PaymentMethod } from '../../model/sales/paymentMethod.ts';
import { readKey, readText } from '../../utils/input.ts';
import { notDeleted } from '../deletedRecords.ts';
import { rethrowAsHttpError } from '../rethrowAsHttpError.ts';

/** Registers by terminal, in the order of their creation. One query reads them for all terminals. */
export async function getRegistersByTerminalGrouped(terminalIds: readonly number[]) {
  const rows = await CashRegister.findAll({
    where: { terminal_id: terminalIds, 'paymentMethod.deleted_at': null },
    include: { paymentMethod: { columns: ['payment_method_id', 'name', 'type'] } },
    order: { register_id: 'asc' },
  });
  // Trimming and the empty default make a null code and a blank one the same: terminal 4 without a
  // code and with the name "Caja " gives "4::::Caja". Two registers of a terminal with equal code
  // and name therefore come out as one.
  const drawers = Map.groupBy(rows, ({ terminal_id, register_code, register_name }) =>
    [terminal_id, register_code?.trim() ?? '', register_name.trim()].join('::'),
  );
  const registers = [...drawers.values()].flatMap(drawer => {
    const payment_methods = drawer.flatMap(({ paymentMethod }) => paymentMethod ?? []);
    // The rows of a register differ only in their payment method.
    const [row] = drawer.filter(({ paymentMethod }) => paymentMethod);
    // A register without any loaded payment method is left out. Otherwise its key and dates come
    // from the lowest register_id that has one.
    if (!row) return [];
    const { register_id, terminal_id, is_active, created_at, updated_at } = row;
    return {
      register_id,
      terminal_id,
      name: row.register_name.trim(),
      code: row.register_code?.trim() ?? '',
      status: is_active ? 'ACTIVE' : 'INACTIVE',
      is_active,
      created_at,
      updated_at,
      payment_method_ids: payment_methods.map(method => method.payment_method_id),
      payment_methods,
    };
  });
  // A terminal without registers has no entry in the map, not an empty list.
  return Map.groupBy(registers, register => register.terminal_id);
}

/**
 * Replaces the registers of a terminal. Call it in a transaction, so that a refused one leaves the old registers in
 * place.
 */
export async function syncTerminalRegisters(terminal_id: number, registers: unknown, company_id: number) {
  await CashRegister.destroy({ terminal_id });
  await addTerminalRegisters(terminal_id, registers, company_id);
}

export async function addTerminalRegisters(terminal_id: number, registers: unknown, company_id: number) {
  const rows = normalizeRegisterPayload(registers);
  await requireActiveMethods(
    company_id,
    rows.map(row => row.payment_method_id),
  );
  await CashRegister.createMany(rows.map(row => ({ ...row, company_id, terminal_id }))).catch(
    rethrowAsHttpError,
  );
}

type RegisterForm = Record<string, unknown>;

/** Validates the registers of a form and returns one row for each payment method of each register. */
function normalizeRegisterPayload(registers: unknown) {
  // Shared by all forms, so that a method used by two registers is noticed.
  const taken = new Set<number>();
  // Anything but an array counts as no registers. A null entry becomes an empty form and fails on
  // its missing name.
  const forms: RegisterForm[] = Array.isArray(registers) ? registers.map(form => form ?? {}) : [];
  return forms.flatMap(form => {
    const register_name = readText(form.name || form.register_name)?.trim();
    if (!register_name) throw new HttpError(400, 'Cada caja debe tener nombre');
    const given: unknown[] = Array.isArray(form.payment_method_ids)
      ? form.payment_method_ids
      : [form.payment_method_id];
    // Unreadable keys are dropped and repeated ones merged: [3, 3] within one register is accepted
    // as [3].
    const methods = [...new Set(given.flatMap(id => readKey(id) ?? []))];
    if (methods.length === 0) {
      throw new HttpError(400, `La caja "${register_name}" debe tener al menos un método de pago`);
    }
    if (methods.some(method => taken.has(method))) {
      throw new HttpError(400, 'Un método de pago no puede pertenecer a más de una caja');
    }
    // Added only after the check above, or a register would clash with its own methods.
    for (const method of methods) taken.add(method);
    const register_code = readText(form.code || form.register_code)?.trim() || null;
    // A missing or unknown status counts as active.
    const is_active = String(form.status).trim().toUpperCase() === 'INACTIVE' ? 0 : 1;
    // Methods 3 and 5 give two rows that differ only in payment_method_id.
    return methods.map(payment_method_id => ({ register_name, register_code, is_active, payment_method_id }));
  });
}

async function requireActiveMethods(company_id: number, methodIds: readonly number[]) {
  const active = await PaymentMethod.findAll({
    where: { company_id, is_active: true, payment_method_id: methodIds, ...notDeleted(PaymentMethod) },
    columns: ['payment_method_id'],
  });
  const missing = methodIds.find(id => !active.some(method => method.payment_method_id === id));
  if (missing) {
    throw new HttpError(400, `El método de pago ${missing} no está activo o no pertenece a la compañía`);
  }
}
