import { boundedText, integer } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';
import { flag, stamps } from './cashColumns.ts';

/** Cash register of a terminal, with one row for each payment method that it takes. */
export const CashRegister = defineModel('CashRegister', {
  table: 'pos_registers',
  key: 'register_id',
  columns: {
    company_id: integer(),
    terminal_id: integer().references('PosTerminal'),
    payment_method_id: integer().references('PaymentMethod'),
    register_name: boundedText(1, 150),
    register_code: boundedText(0, 120).nullable(),
    is_active: flag,
    ...stamps,
  },
  stamps: 'none',
  unique: [
    { name: 'ux_pos_registers_terminal_payment_method', columns: ['terminal_id', 'payment_method_id'] },
  ],
  indexes: [['company_id']],
});
