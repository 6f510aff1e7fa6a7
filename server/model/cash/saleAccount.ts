import { boundedText, dateTime, integer, longText } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';
import { now, stamps } from './cashColumns.ts';

/** An open tab or table, which collects sales until they are paid. */
export const SaleAccount = defineModel('SaleAccount', {
  table: 'pos_sale_accounts',
  key: 'account_id',
  columns: {
    company_id: integer(),
    location_id: integer(),
    terminal_id: integer().nullable(),
    name: boundedText(1, 150),
    reference: boundedText(0, 150).nullable(),
    status: boundedText(1, 20).default('OPEN'),
    notes: longText().nullable(),
    created_by: integer().nullable(),
    closed_by: integer().nullable(),
    opened_at: now,
    closed_at: dateTime().nullable(),
    ...stamps,
  },
  stamps: 'none',
  indexes: [
    ['company_id'],
    { name: 'ix_pos_sale_accounts_terminal_status', columns: ['terminal_id', 'status'] },
  ],
});
