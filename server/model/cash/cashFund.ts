import { boundedText, integer, longText, text } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';
import { flag, stamps } from './cashColumns.ts';

/** Money that a company sets aside for a purpose. */
export const CashFund = defineModel('CashFund', {
  table: 'pos_cash_funds',
  key: 'fund_id',
  columns: {
    company_id: integer(),
    code: text(40),
    name: boundedText(1, 120),
    description: longText().nullable(),
    is_active: flag,
    ...stamps,
  },
  stamps: 'none',
  unique: [{ name: 'ux_pos_cash_funds_company_code', columns: ['company_id', 'code'] }],
});
