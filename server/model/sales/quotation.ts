import { dateTime, integer, longText, money, NOW, text } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';
import { hasMany } from '../../lib/model/relations.ts';

export const QUOTATION_STATUSES = ['draft', 'sent', 'accepted', 'rejected', 'expired', 'converted'] as const;

/** A priced offer to a customer, which may become a sale. */
export const Quotation = defineModel('Quotation', {
  table: 'quotations',
  key: 'quotation_id',
  columns: {
    company_id: integer().references('Company'),
    client_id: integer().nullable().references('Client', 'keep'),
    quotation_number: text(50),
    issue_date: dateTime().default(NOW),
    valid_until: dateTime().nullable(),
    status: text(20)
      .only(...QUOTATION_STATUSES)
      .default('draft'),
    subtotal: money().default(0),
    discount: money().default(0),
    tax: money().default(0),
    total_amount: money().default(0),
    notes: longText().nullable().length(0, 65_535),
    terms: longText().nullable().length(0, 65_535),
    converted_sale_id: integer().nullable().references('PosSale'),
    created_by: integer().nullable().references('User', 'keep'),
  },
  unique: [{ name: 'ux_quotations_company_number', columns: ['company_id', 'quotation_number'] }],
  indexes: [
    ['company_id'],
    ['client_id'],
    ['status'],
    ['issue_date'],
    { name: 'ix_quotations_company_status', columns: ['company_id', 'status'] },
  ],
  relations: {
    items: hasMany('QuotationItem', 'quotation_id'),
  },
});
