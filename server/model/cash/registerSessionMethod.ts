import { integer, longText, text } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';
import { amount, stamps } from './cashColumns.ts';

/** The amounts of one register in one session. */
export const RegisterSessionMethod = defineModel('RegisterSessionMethod', {
  table: 'pos_register_session_methods',
  key: 'session_method_id',
  columns: {
    session_id: integer(),
    register_id: integer().references('CashRegister'),
    payment_method_id: integer().references('PaymentMethod', 'keep'),
    opening_amount: amount.default(0),
    expected_amount: amount.default(0),
    /** What was counted at the closing. */
    real_amount: amount.nullable(),
    difference_amount: amount.default(0),
    /** As it was called then, whatever becomes of the register. */
    register_name: text(150).nullable(),
    opening_note: longText().nullable(),
    closing_note: longText().nullable(),
    ...stamps,
  },
  stamps: 'none',
  unique: [{ name: 'ux_pos_register_session_methods', columns: ['session_id', 'register_id'] }],
  // An engine that has not looked at the table yet may take an index of the method alone for the best way to a session.
  indexes: [['payment_method_id', 'session_id']],
});
