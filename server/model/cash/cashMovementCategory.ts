import { boundedText, integer, text } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';
import { flag, stamps } from './cashColumns.ts';

/** Purpose of a cash movement, with its default fund and direction. */
export const CashMovementCategory = defineModel('CashMovementCategory', {
  table: 'pos_cash_movement_categories',
  key: 'category_id',
  columns: {
    company_id: integer(),
    code: text(60),
    name: boundedText(1, 140),
    default_fund_code: text(40).nullable(),
    default_movement_type: text(10).nullable(),
    is_active: flag,
    ...stamps,
  },
  stamps: 'none',
  unique: [{ name: 'ux_pos_cash_categories_company_code', columns: ['company_id', 'code'] }],
});
