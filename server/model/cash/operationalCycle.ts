import { dateTime, integer, longText, text } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';
import { amount, now, stamps } from './cashColumns.ts';

/** Administrative period of a terminal's cash, which can span several register sessions. */
export const OperationalCycle = defineModel('OperationalCycle', {
  table: 'pos_cash_operational_cycles',
  key: 'cycle_id',
  columns: {
    company_id: integer(),
    terminal_id: integer().references('PosTerminal', 'keep'),
    status: text(20).default('OPEN'),
    /** Reference amount that is part of no fund. */
    opening_base_amount: amount.default(0),
    opening_note: longText().nullable(),
    closing_note: longText().nullable(),
    opened_by: integer().nullable(),
    closed_by: integer().nullable(),
    /**
     * Register session that was open at the start of the cycle, or else the next one. Sessions are compared by key,
     * because clocks may be wrong.
     */
    first_session_id: integer().nullable(),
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
