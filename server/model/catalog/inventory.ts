import { dateTime, integer, NOW, quantity } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';
import { DEFAULTS } from '../../utils/constants.ts';

/** Stock of a product at a location. The quantity includes the reserved part. */
export const Inventory = defineModel('Inventory', {
  table: 'inventory',
  key: 'inventory_id',
  columns: {
    location_id: integer().references('Location'),
    product_id: integer().references('Product'),
    quantity: quantity().nullable().default(DEFAULTS.QUANTITY).min(0),
    reserved_quantity: quantity().nullable().default(DEFAULTS.RESERVED_QUANTITY).min(0),
    last_updated: dateTime().nullable().default(NOW),
  },
  stamps: 'none',
  unique: [['location_id', 'product_id']],
  indexes: [['location_id'], ['product_id']],
});
