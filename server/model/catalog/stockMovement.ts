import { date, integer, longText, oneOf, quantity, sized } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';
import { belongsTo } from '../../lib/model/relations.ts';
import { ENUMS } from '../../utils/constants.ts';

/** Stock of a product that came to a location or left it. Rows are only added. */
export const StockMovement = defineModel('StockMovement', {
  table: 'stock_movements',
  key: 'movement_id',
  columns: {
    product_id: integer().references('products'),
    location_id: integer().references('locations'),
    quantity: quantity().min(0.01),
    movement_type: oneOf(...ENUMS.MOVEMENT_TYPE),
    /** The record that caused the movement; its type tells which kind of record. */
    reference_id: integer().nullable(),
    reference_type: oneOf(...ENUMS.REFERENCE_TYPE).nullable(),
    description: longText().nullable(),
    lot_number: sized(0, 100).nullable(),
    expiration_date: date().nullable(),
    created_by: integer().nullable().references('users'),
  },
  stamps: 'created',
  indexes: [
    // To count a company's movements of a kind, to find the newest of them, and to find the lots that expire.
    {
      name: 'ix_stock_movements_kind',
      columns: ['product_id', 'location_id', 'movement_type', 'reference_type'],
    },
    ['location_id', 'created_at'],
    ['movement_type', 'expiration_date'],
    ['reference_id'],
    ['created_by'],
    ['created_at'],
  ],
  relations: {
    product: belongsTo('Product', 'product_id'),
    location: belongsTo('Location', 'location_id'),
    creator: belongsTo('User', 'created_by'),
  },
});
