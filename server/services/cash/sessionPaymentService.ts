import { roundMoney } from '../../../shared/amounts.ts';
import { db } from '../../lib/database.ts';
import { HttpError } from '../../lib/errors.ts';
import { RegisterSessionMethod } from '../../model/cash/registerSessionMethod.ts';
import { formatBusinessDateTime } from '../../utils/businessTime.ts';
import { type SalePayment, sumOf } from './salePayments.ts';

/** Register for one payment method in a session. */
type Register = Record<'session_id' | 'session_method_id' | 'register_id' | 'payment_method_id', number>;

/** Sets the register that receives the payment in its session, if it has one. */
export const assignRegisterFrom =
  (registers: readonly Register[]) =>
  <Payment extends SalePayment>(payment: Payment): Payment => {
    const { session_id, payment_method_id } = payment;
    if (!session_id) return payment;
    const register = registers.find(
      each => each.session_id === session_id && each.payment_method_id === payment_method_id,
    );
    if (!register) {
      throw new HttpError(400, 'La caja abierta no tiene configurado el método de pago seleccionado');
    }
    const { session_method_id, register_id } = register;
    return { ...payment, session_method_id, register_id };
  };

/** Sets the registers of the payments and adds the amounts to what they are expected to hold. */
export async function receiveInSession<Payment extends SalePayment>(
  session_id: number,
  payments: readonly Payment[],
): Promise<Payment[]> {
  const registers = await RegisterSessionMethod.findAll({
    where: { session_id },
    order: { session_method_id: 'asc' },
  });
  const received = payments.map(payment => ({ ...payment, session_id })).map(assignRegisterFrom(registers));
  await changeExpectedAmounts(received);
  return received;
}

/** Changes the expected amounts of registers by added and removed payments. */
export async function changeExpectedAmounts(come: readonly SalePayment[], gone: readonly SalePayment[] = []) {
  const moved = [...come, ...gone.map(payment => ({ ...payment, amount: -payment.amount }))];
  const byRegister = Map.groupBy(moved, payment => payment.session_method_id ?? 0);
  // In a fixed order, so that concurrent sales do not deadlock.
  for (const [session_method_id, payments] of [...byRegister].sort(([a], [b]) => a - b)) {
    const amount = roundMoney(sumOf(payments));
    if (session_method_id === 0 || amount === 0) continue;
    await db.run(
      `UPDATE pos_register_session_methods
       SET expected_amount = ROUND(expected_amount + :amount, 2), updated_at = :now
       WHERE session_method_id = :session_method_id`,
      { amount, now: formatBusinessDateTime(), session_method_id },
    );
  }
}
