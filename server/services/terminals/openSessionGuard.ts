import { HttpError } from '../../lib/errors.ts';
import { CashRegister } from '../../model/cash/cashRegister.ts';
import { RegisterSession } from '../../model/cash/registerSession.ts';
import { findTerminalNames } from './terminalNames.ts';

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
    order: { opened_at: 'desc', session_id: 'desc' },
  });
  if (!session) return;
  const { company_id, terminal_id } = session;
  const names = await findTerminalNames(company_id, [terminal_id]);
  // Without keys of the database: a colleague may be selling at the till that has such a number in its name.
  const name = names.get(terminal_id) ?? terminal_id;
  throw new HttpError(
    409,
    `No se puede ${action} porque la terminal ${name} tiene una caja abierta. Ciérrala antes de continuar.`,
  );
}
