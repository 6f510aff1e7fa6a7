import { db } from '../../lib/database.ts';
import { HttpError } from '../../lib/errors.ts';
import { RegisterSessionMethod } from '../../model/cash/registerSessionMethod.ts';
import { formatBusinessDateTime } from '../../utils/businessTime.ts';
import { type SalePayment, sumOf } from './salePayments.ts';

/** Ties each payment to the register of the session that takes its method, and adds it to what that one holds. */
export async function receiveInSession<Payment extends SalePayment>(
  session_id: number,
  payments: readonly Payment[],
): Promise<Payment[]> {
  const methods = await RegisterSessionMethod.findAll({
    where: { session_id },
    order: { session_method_id: 'asc' },
  });
  const received = payments.map(payment => {
    const method = methods.find(({ payment_method_id }) => payment_method_id === payment.payment_method_id);
    if (!method) {
      throw new HttpError(400, 'La caja abierta no tiene configurado el método de pago seleccionado');
    }
    const { session_method_id, register_id } = method;
    return { ...payment, session_id, session_method_id, register_id };
  });
  await changeExpected(received, 1);
  return received;
}

/** Takes payments out of their registers again, because the sale is edited. */
export function withdrawFromSession(payments: readonly SalePayment[]): Promise<void> {
  return changeExpected(payments, -1);
}

async function changeExpected(payments: readonly SalePayment[], sign: 1 | -1) {
  const tied = payments.flatMap(({ session_method_id: register, amount }) =>
    register ? { register, amount } : [],
  );
  const byRegister = [...Map.groupBy(tied, ({ register }) => register)];
  // In one order for everybody, so that no two sales wait for each other.
  for (const [session_method_id, received] of byRegister.sort(([a], [b]) => a - b)) {
    await db.run(
      `UPDATE pos_register_session_methods
       SET expected_amount = ROUND(expected_amount + :amount, 2), updated_at = :now
       WHERE session_method_id = :session_method_id`,
      { amount: sign * sumOf(received), now: formatBusinessDateTime(), session_method_id },
    );
  }
}
