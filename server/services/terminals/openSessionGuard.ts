import { HttpError } from '../../lib/errors.ts';
import { CashRegister } from '../../model/cash/cashRegister.ts';
import { RegisterSession } from '../../model/cash/registerSession.ts';

/** Refuses changes of a terminal while its register is open. */
export const assertNoOpenSessionForTerminal = (terminal_id: number, action: string) =>
  refuseWhileOpen({ terminal_id }, action);

/**
 * Refuses changes of a payment method that an open register uses: the terminal has it today, or the session was opened
 * with it.
 */
export async function assertPaymentMethodNotUsedByOpenSession(
  payment_method_id: number,
  company_id: number,
  action: string,
): Promise<void> {
  const listed = await CashRegister.findAll({
    where: { company_id, payment_method_id },
    columns: ['terminal_id'],
  });
  const terminals = { terminal_id: listed.map(({ terminal_id }) => terminal_id) };
  const uses = [terminals, { 'methods.payment_method_id': payment_method_id }];
  await refuseWhileOpen({ company_id, or: uses }, action);
}

async function refuseWhileOpen(where: object, action: string) {
  const session = await RegisterSession.findOne({
    where: { ...where, status: 'OPEN' },
    include: { terminal: { columns: ['terminal_name'] } },
    order: { opened_at: 'desc', session_id: 'desc' },
  });
  if (!session) return;
  const { session_id, terminal_id, terminal } = session;
  const name = terminal?.terminal_name ? ` (${terminal.terminal_name})` : '';
  throw new HttpError(
    409,
    `No se puede ${action} porque la terminal ${terminal_id}${name} tiene una caja abierta. ` +
      `Cierra la sesión de caja ${session_id} antes de continuar.`,
  );
}
