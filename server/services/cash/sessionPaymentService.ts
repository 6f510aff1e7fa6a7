import { db } from '../../lib/database.ts';
import { HttpError } from '../../lib/errors.ts';
import { formatBusinessDateTime } from '../../utils/businessTime.ts';
import type { SalePayment } from '../sales/salePayments.ts';

interface SessionMethod {
  session_method_id: number;
  register_id: number;
  payment_method_id: number;
}

/** Ties each payment to the register of the session that takes its method, and adds it to what that one holds. */
export async function receiveInSession(
  sessionId: number,
  payments: readonly SalePayment[],
): Promise<SalePayment[]> {
  const methods = await db.select<SessionMethod>(
    `SELECT session_method_id, register_id, payment_method_id FROM pos_register_session_methods
     WHERE session_id = ? ORDER BY session_method_id`,
    [sessionId],
  );
  const received = payments.map(payment => {
    const method = methods.find(({ payment_method_id }) => payment_method_id === payment.payment_method_id);
    if (!method) {
      throw new HttpError(400, 'La caja abierta no tiene configurado el método de pago seleccionado');
    }
    const { session_method_id, register_id } = method;
    return { ...payment, session_id: sessionId, session_method_id, register_id };
  });
  await changeExpected(received, 1);
  return received;
}

/** Takes payments out of their registers again, because the sale is edited. */
export function withdrawFromSession(payments: readonly SalePayment[]): Promise<void> {
  return changeExpected(payments, -1);
}

async function changeExpected(payments: readonly SalePayment[], sign: 1 | -1) {
  const tied = payments.filter(payment => payment.session_method_id);
  // In one order for everybody, so that no two sales wait for each other.
  for (const { session_method_id, amount } of tied.toSorted(byRegister)) {
    await db.run(
      `UPDATE pos_register_session_methods
       SET expected_amount = ROUND(expected_amount + :amount, 2), updated_at = :now
       WHERE session_method_id = :session_method_id`,
      { amount: sign * amount, now: formatBusinessDateTime(), session_method_id },
    );
  }
}

const byRegister = (a: SalePayment, b: SalePayment) =>
  Number(a.session_method_id) - Number(b.session_method_id);
