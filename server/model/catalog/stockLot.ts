import { boundedText, date, integer, quantity } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';

/**
 * What is left of a delivery. A place has lots from the arrival of goods with an expiry date until it is empty; goods
 * without a date that lie beside them have lots, too.
 */
export const StockLot = defineModel('StockLot', {
  table: 'stock_lots',
  key: 'lot_id',
  columns: {
    location_id: integer().references('Location'),
    product_id: integer().references('Product'),
    /** Stock movement of the delivery; 0 for stock of unknown origin. */
    movement_id: integer(),
    lot_number: boundedText(0, 100).nullable(),
    expiration_date: date().nullable(),
    delivered: quantity(),
    quantity: quantity(),
  },
  stamps: 'none',
  unique: [['location_id', 'product_id', 'movement_id']],
});
