import { boundedText, integer, longText, text } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';
import { amount, stamps } from './cashColumns.ts';

/** Money that was paid into a cash fund or out of it. */
export const CashFundMovement = defineModel('CashFundMovement', {
  table: 'pos_cash_fund_movements',
  key: 'movement_id',
  columns: {
    company_id: integer(),
    session_id: integer().nullable(),
    operational_cycle_id: integer().nullable(),
    source_sale_id: integer().nullable(),
    /** The payment of that sale that was booked. It counts in one cycle only. */
    source_payment_id: integer().nullable(),
    terminal_id: integer().nullable(),
    fund_id: integer(),
    category_id: integer(),
    payment_method_id: integer().references('PaymentMethod', 'keep'),
    /** "IN" or "OUT". */
    movement_type: text(10),
    amount,
    description: longText().nullable(),
    supplier_id: integer().nullable().references('Supplier', 'keep'),
    third_party_name: boundedText(0, 180).nullable(),
    third_party_document: boundedText(0, 80).nullable(),
    created_by: integer().nullable().references('User', 'keep'),
    ...stamps,
  },
  stamps: 'none',
  indexes: [
    { name: 'ix_pos_cash_movements_company', columns: ['company_id'] },
    { name: 'ix_pos_cash_movements_company_session', columns: ['company_id', 'session_id'] },
    { name: 'ix_pos_cash_movements_company_cycle', columns: ['company_id', 'operational_cycle_id'] },
    // Covering index for fund balances.
    {
      name: 'ix_pos_cash_movements_balance',
      columns: [
        'company_id',
        'operational_cycle_id',
        'source_sale_id',
        'terminal_id',
        'fund_id',
        'movement_type',
        'amount',
      ],
    },
    // A debt may have been paid in thousands of parts.
    { name: 'ix_pos_cash_movements_payment', columns: ['source_sale_id', 'source_payment_id'] },
    { name: 'ix_pos_cash_movements_fund_created', columns: ['fund_id', 'created_at'] },
    { name: 'ix_pos_cash_movements_category', columns: ['category_id'] },
    { name: 'ix_pos_cash_movements_payment_method', columns: ['payment_method_id'] },
  ],
});
