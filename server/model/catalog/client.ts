import { boundedText, deletedAt, integer, longText, text } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';
import { hasMany } from '../../lib/model/relations.ts';
import { VALIDATION } from '../../utils/constants.ts';

/** A customer that sales and quotations can refer to. */
export const Client = defineModel('Client', {
  table: 'clients',
  key: 'client_id',
  columns: {
    company_id: integer().references('Company'),
    name: boundedText(VALIDATION.CLIENT_NAME_MIN_LENGTH, VALIDATION.CLIENT_NAME_MAX_LENGTH).notEmpty(),
    contact_name: boundedText(0, VALIDATION.CLIENT_CONTACT_NAME_MAX_LENGTH).nullable(),
    email: text(VALIDATION.CLIENT_EMAIL_MAX_LENGTH).nullable().email(),
    phone: boundedText(0, VALIDATION.CLIENT_PHONE_MAX_LENGTH).nullable(),
    address: longText().nullable().length(0, VALIDATION.CLIENT_ADDRESS_MAX_LENGTH),
    deleted_at: deletedAt(),
  },
  indexes: [['company_id'], ['name'], ['email']],
  relations: {
    posSales: hasMany('PosSale', 'client_id'),
  },
});
