import { integer, longText } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';
import { amount, now, stamps } from './cashColumns.ts';

/** A payment of a sale. One that was taken in a session also names its register there. */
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
     * The cash cycle that counts it, from its booking on. Whatever a change of the sale makes of it stays there. Whoever
     * goes back to the version before needs a name that no movement has: that one joins both and names no table.
     */
    counting_cycle_id: integer().nullable(),
    notes: longText().nullable(),
    ...stamps,
  },
  stamps: 'none',
  indexes: [
    // With what a breakdown adds up.
    ['sale_id', 'payment_method_id', 'amount'],
    { name: 'ix_pos_sale_payments_session_method', columns: ['session_id', 'payment_method_id'] },
    ['received_at'],
    ['payment_method_id', 'session_id'],
  ],
});
