import { db } from '../../lib/database.ts';
import { HttpError } from '../../lib/errors.ts';
import { RegisterSessionMethod } from '../../model/cash/registerSessionMethod.ts';
import { formatBusinessDateTime } from '../../utils/businessTime.ts';
import type { SalePayment } from './salePayments.ts';

/** Ties each payment to the register of the session that takes its method, and adds it to what that one holds. */
export async function receiveInSession(
  session_id: number,
  payments: readonly SalePayment[],
): Promise<SalePayment[]> {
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
