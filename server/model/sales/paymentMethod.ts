import { boolean, boundedText, deletedAt, integer, oneOf } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';
import { hasMany } from '../../lib/model/relations.ts';
import { ENUMS, VALIDATION } from '../../utils/constants.ts';

/** A payment method that a company accepts. */
export const PaymentMethod = defineModel('PaymentMethod', {
  table: 'payment_methods',
  key: 'payment_method_id',
  columns: {
    company_id: integer().references('Company'),
    name: boundedText(
      VALIDATION.PAYMENT_METHOD_NAME_MIN_LENGTH,
      VALIDATION.PAYMENT_METHOD_NAME_MAX_LENGTH,
    ).notEmpty(),
    type: oneOf(...ENUMS.PAYMENT_METHOD_TYPE),
    is_active: boolean().default(true),
    deleted_at: deletedAt(),
  },
  stamps: 'none',
  indexes: [['company_id'], ['is_active']],
  relations: {
    posSales: hasMany('PosSale', 'payment_method_id'),
  },
});
