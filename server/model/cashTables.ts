import { dateTime, decimal, integer, longText, NOW, sized, text } from '../lib/model/columns.ts';
import { defineModel } from '../lib/model/model.ts';
import { belongsTo } from '../lib/model/relations.ts';

const amount = decimal(14, 2);
const flag = integer().default(1);
const now = dateTime().default(NOW);
const stamps = { created_at: now, updated_at: now };

/** What a terminal holds of one payment method. */
export const CashRegister = defineModel('CashRegister', {
  table: 'pos_registers',
  key: 'register_id',
  columns: {
    company_id: integer(),
    terminal_id: integer(),
    payment_method_id: integer(),
    register_name: sized(1, 150),
    register_code: sized(0, 120).nullable(),
    is_active: flag,
    ...stamps,
  },
  stamps: 'none',
  unique: [
    { name: 'ux_pos_registers_terminal_payment_method', columns: ['terminal_id', 'payment_method_id'] },
  ],
  relations: {
    paymentMethod: belongsTo('PaymentMethod', 'payment_method_id'),
    terminal: belongsTo('PosTerminal', 'terminal_id'),
  },
});

/** The work at a terminal from its opening to its closing. */
export const RegisterSession = defineModel('RegisterSession', {
  table: 'pos_register_sessions',
  key: 'session_id',
  columns: {
    company_id: integer(),
    terminal_id: integer(),
    /** Who opened it. */
    user_id: integer().nullable(),
    closed_by: integer().nullable(),
    status: text(20).default('OPEN'),
    opening_description: longText().nullable(),
    closing_description: longText().nullable(),
    opened_at: now,
    closed_at: dateTime().nullable(),
    ...stamps,
  },
  stamps: 'none',
  indexes: [
    { name: 'ix_pos_register_sessions_terminal_status', columns: ['terminal_id', 'status'] },
    // To find the one that was open at a time.
    ['terminal_id', 'opened_at'],
  ],
  relations: { terminal: belongsTo('PosTerminal', 'terminal_id'), closer: belongsTo('User', 'closed_by') },
});

/** The amounts of one register in one session. */
export const RegisterSessionMethod = defineModel('RegisterSessionMethod', {
  table: 'pos_register_session_methods',
  key: 'session_method_id',
  columns: {
    session_id: integer(),
    register_id: integer(),
    payment_method_id: integer(),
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
  relations: { paymentMethod: belongsTo('PaymentMethod', 'payment_method_id') },
});

/** An open tab or a table, on which sales are written until somebody pays. */
export const SaleAccount = defineModel('SaleAccount', {
  table: 'pos_sale_accounts',
  key: 'account_id',
  columns: {
    company_id: integer(),
    location_id: integer(),
    terminal_id: integer().nullable(),
    name: sized(1, 150),
    reference: sized(0, 150).nullable(),
    status: sized(1, 20).default('OPEN'),
    notes: longText().nullable(),
    created_by: integer().nullable(),
    closed_by: integer().nullable(),
    opened_at: now,
    closed_at: dateTime().nullable(),
    ...stamps,
  },
  stamps: 'none',
  indexes: [{ name: 'ix_pos_sale_accounts_terminal_status', columns: ['terminal_id', 'status'] }],
});

/** A payment of a sale. One that was taken in a session also names its register there. */
export const SalePayment = defineModel('SalePayment', {
  table: 'pos_sale_payments',
  key: 'sale_payment_id',
  columns: {
    sale_id: integer(),
    session_id: integer().nullable(),
    session_method_id: integer().nullable(),
    register_id: integer().nullable(),
    payment_method_id: integer(),
    amount,
    received_at: now,
    notes: longText().nullable(),
    ...stamps,
  },
  stamps: 'none',
  indexes: [
    // With what a breakdown adds up.
    ['sale_id', 'payment_method_id', 'amount'],
    { name: 'ix_pos_sale_payments_session_method', columns: ['session_id', 'payment_method_id'] },
    ['received_at'],
  ],
});

/** Money of the company that is set aside for a purpose. */
export const CashFund = defineModel('CashFund', {
  table: 'pos_cash_funds',
  key: 'fund_id',
  columns: {
    company_id: integer(),
    code: text(40),
    name: sized(1, 120),
    description: longText().nullable(),
    is_active: flag,
    ...stamps,
  },
  stamps: 'none',
  unique: [{ name: 'ux_pos_cash_funds_company_code', columns: ['company_id', 'code'] }],
});

/** What money comes in or goes out for, with the fund and the direction that are usual for it. */
export const CashMovementCategory = defineModel('CashMovementCategory', {
  table: 'pos_cash_movement_categories',
  key: 'category_id',
  columns: {
    company_id: integer(),
    code: text(60),
    name: sized(1, 140),
    default_fund_code: text(40).nullable(),
    default_movement_type: text(10).nullable(),
    is_active: flag,
    ...stamps,
  },
  stamps: 'none',
  unique: [{ name: 'ux_pos_cash_categories_company_code', columns: ['company_id', 'code'] }],
});

/** The administrative period of a terminal's cash. */
export const OperationalCycle = defineModel('OperationalCycle', {
  table: 'pos_cash_operational_cycles',
  key: 'cycle_id',
  columns: {
    company_id: integer(),
    terminal_id: integer(),
    status: text(20).default('OPEN'),
    /** A reference that counts in no fund. */
    opening_base_amount: amount.default(0),
    opening_note: longText().nullable(),
    closing_note: longText().nullable(),
    opened_by: integer().nullable(),
    closed_by: integer().nullable(),
    opened_at: now,
    closed_at: dateTime().nullable(),
    ...stamps,
  },
  stamps: 'none',
  indexes: [
    { name: 'ix_pos_cash_cycles_company_status', columns: ['company_id', 'status'] },
    {
      name: 'ix_pos_cash_cycles_company_terminal_status',
      columns: ['company_id', 'terminal_id', 'status'],
    },
  ],
});

/** Money that came into a fund or left it. */
export const CashFundMovement = defineModel('CashFundMovement', {
  table: 'pos_cash_fund_movements',
  key: 'movement_id',
  columns: {
    company_id: integer(),
    session_id: integer().nullable(),
    operational_cycle_id: integer().nullable(),
    source_sale_id: integer().nullable(),
    /** The payment of that sale that came in. It counts in one cycle only. */
    source_payment_id: integer().nullable(),
    terminal_id: integer().nullable(),
    fund_id: integer(),
    category_id: integer(),
    payment_method_id: integer(),
    /** "IN" or "OUT". */
    movement_type: text(10),
    amount,
    description: longText().nullable(),
    supplier_id: integer().nullable(),
    third_party_name: sized(0, 180).nullable(),
    third_party_document: sized(0, 80).nullable(),
    created_by: integer().nullable(),
    ...stamps,
  },
  stamps: 'none',
  indexes: [
    { name: 'ix_pos_cash_movements_company', columns: ['company_id'] },
    { name: 'ix_pos_cash_movements_company_session', columns: ['company_id', 'session_id'] },
    { name: 'ix_pos_cash_movements_company_cycle', columns: ['company_id', 'operational_cycle_id'] },
    // Holds all that a balance adds up.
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
    { name: 'ix_pos_cash_movements_sale', columns: ['source_sale_id'] },
    { name: 'ix_pos_cash_movements_fund_created', columns: ['fund_id', 'created_at'] },
    { name: 'ix_pos_cash_movements_category', columns: ['category_id'] },
    { name: 'ix_pos_cash_movements_payment_method', columns: ['payment_method_id'] },
  ],
});

export const cashTables = [
  CashRegister.definition,
  RegisterSession.definition,
  RegisterSessionMethod.definition,
  SaleAccount.definition,
  SalePayment.definition,
  CashFund.definition,
  CashMovementCategory.definition,
  OperationalCycle.definition,
  CashFundMovement.definition,
];
