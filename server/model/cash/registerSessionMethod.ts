import { integer, longText, text } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';
import { amount, stamps } from './cashColumns.ts';

/** Amounts of one register in one session. */
export const RegisterSessionMethod = defineModel('RegisterSessionMethod', {
  table: 'pos_register_session_methods',
  key: 'session_method_id',
  columns: {
    session_id: integer(),
    register_id: integer().references('CashRegister'),
    payment_method_id: integer().references('PaymentMethod', 'keep'),
    opening_amount: amount.default(0),
    expected_amount: amount.default(0),
    /** Amount counted at closing. */
    real_amount: amount.nullable(),
    difference_amount: amount.default(0),
    /** Name at the time of the session, kept if the register is renamed or deleted. */
    register_name: text(150).nullable(),
    opening_note: longText().nullable(),
    closing_note: longText().nullable(),
    ...stamps,
  },
  stamps: 'none',
  unique: [{ name: 'ux_pos_register_session_methods', columns: ['session_id', 'register_id'] }],
  // Includes the session, because an engine without table statistics may prefer an index of the method alone to find a
  // session.
  indexes: [['payment_method_id', 'session_id']],
});
