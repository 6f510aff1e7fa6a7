import { boundedText, deletedAt, integer, longText } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';
import { hasMany } from '../../lib/model/relations.ts';
import { VALIDATION } from '../../utils/constants.ts';

/** A shop or storeroom, which holds stock and has terminals. */
export const Location = defineModel('Location', {
  table: 'locations',
  key: 'location_id',
  columns: {
    company_id: integer().references('Company'),
    name: boundedText(VALIDATION.LOCATION_NAME_MIN_LENGTH, VALIDATION.LOCATION_NAME_MAX_LENGTH).notEmpty(),
    address: longText().nullable().length(0, VALIDATION.LOCATION_ADDRESS_MAX_LENGTH),
    phone: boundedText(0, VALIDATION.LOCATION_PHONE_MAX_LENGTH).nullable(),
    deleted_at: deletedAt(),
  },
  indexes: [['company_id'], ['name']],
  relations: {
    inventory: hasMany('Inventory', 'location_id'),
    stockMovements: hasMany('StockMovement', 'location_id'),
    userRoles: hasMany('UserRole', 'location_id'),
    posTerminals: hasMany('PosTerminal', 'location_id'),
    posSales: hasMany('PosSale', 'location_id'),
  },
});
