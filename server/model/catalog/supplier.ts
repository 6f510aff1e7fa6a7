import { boundedText, deletedAt, integer, longText, text } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';
import { hasMany, manyToMany } from '../../lib/model/relations.ts';
import { VALIDATION } from '../../utils/constants.ts';

/** A person or company that sells goods to the shop. */
export const Supplier = defineModel('Supplier', {
  table: 'suppliers',
  key: 'supplier_id',
  columns: {
    company_id: integer().references('Company'),
    name: boundedText(VALIDATION.SUPPLIER_NAME_MIN_LENGTH, VALIDATION.SUPPLIER_NAME_MAX_LENGTH).notEmpty(),
    contact_name: boundedText(0, VALIDATION.SUPPLIER_CONTACT_NAME_MAX_LENGTH).nullable(),
    email: text(VALIDATION.SUPPLIER_EMAIL_MAX_LENGTH).nullable().email(),
    phone: boundedText(0, VALIDATION.SUPPLIER_PHONE_MAX_LENGTH).nullable(),
    address: longText().nullable().length(0, VALIDATION.SUPPLIER_ADDRESS_MAX_LENGTH),
    deleted_at: deletedAt(),
  },
  indexes: [['company_id'], ['name'], ['email']],
  relations: {
    productLinks: hasMany('SupplierProduct', 'supplier_id'),
    products: manyToMany('Product', 'SupplierProduct'),
  },
});
