import { integer, longText } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';
import { amount, now, stamps } from './cashColumns.ts';

/** Payment of a sale. If it was received in a register session, it also refers to its register there. */
export const SalePayment = defineModel('SalePayment', {
  table: 'pos_sale_payments',
  key: 'sale_payment_id',
  columns: {
    sale_id: integer(),
    session_id: integer().nullable(),
    session_method_id: integer().nullable(),
    register_id: integer().nullable(),
    payment_method_id: integer().references('PaymentMethod', 'keep'),
    amount,
    received_at: now,
    /**
     * The cash cycle that counts the payment, once it is booked. After a change of the sale, the money stays in that
     * cycle. The name must differ from all columns of the movements, because the previous version joins both tables
     * without qualified names, and has to work after a downgrade.
     */
    counting_cycle_id: integer().nullable(),
    notes: longText().nullable(),
    /** The whole payment on account, if this is the part of it that one sale has received. */
    whole_amount: amount.nullable(),
    ...stamps,
  },
  stamps: 'none',
  indexes: [
    // Covering index for totals by payment method.
    ['sale_id', 'payment_method_id', 'amount'],
    { name: 'ix_pos_sale_payments_session_method', columns: ['session_id', 'payment_method_id'] },
    ['received_at'],
    ['payment_method_id', 'session_id'],
  ],
});
