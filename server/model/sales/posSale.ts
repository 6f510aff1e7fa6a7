import { boundedText, dateTime, integer, longText, money, NOW, oneOf } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';
import { hasMany } from '../../lib/model/relations.ts';
import { ENUMS } from '../../utils/constants.ts';

/** A sale, without its lines and payments. */
export const PosSale = defineModel('PosSale', {
  table: 'pos_sales',
  key: 'sale_id',
  columns: {
    company_id: integer().references('Company'),
    location_id: integer().references('Location'),
    terminal_id: integer().nullable().references('PosTerminal', 'keep'),
    invoice_number: boundedText(1, 50).notEmpty(),
    /** Null for a customer who gave no name. */
    client_id: integer().nullable().references('Client', 'keep'),
    cashier_id: integer().references('User', 'keep'),
    sale_date: dateTime().default(NOW),
    subtotal: money().default(0).min(0),
    discount: money().default(0).min(0),
    tax: money().default(0).min(0),
    total_amount: money().default(0).min(0),
    /** Method of the first payment; null for a sale on credit. */
    payment_method_id: integer().nullable().references('PaymentMethod', 'keep'),
    payment_status: oneOf(...ENUMS.POS_PAYMENT_STATUS).default('PAID'),
    status: oneOf(...ENUMS.POS_SALE_STATUS).default('COMPLETED'),
    notes: longText().nullable(),
    /**
     * For a sale that replaces a cancelled one, the first sale of such a series. Null for all others, the first one
     * included.
     */
    original_sale_id: integer().nullable().references('PosSale').hidden(),
    /** Sale account (tab or table) and register session of the sale. Only the responses of the register contain them. */
    account_id: integer().nullable().hidden(),
    register_session_id: integer().nullable().hidden(),
  },
  stamps: 'none',
  unique: [['invoice_number']],
  // All queries for sales filter by company.
  indexes: [
    // Covering index for the sorted list and the search by invoice number.
    ['company_id', 'sale_id', 'invoice_number'],
    ['company_id', 'sale_date'],
    ['company_id', 'location_id'],
    ['company_id', 'terminal_id', 'sale_date'],
    ['company_id', 'client_id'],
    ['company_id', 'cashier_id'],
    ['company_id', 'payment_status'],
    ['company_id', 'status', 'payment_status'],
    ['payment_method_id'],
    ['original_sale_id'],
    ['account_id'],
    ['register_session_id'],
  ],
  relations: {
    saleItems: hasMany('PosSaleItem', 'sale_id'),
  },
});
