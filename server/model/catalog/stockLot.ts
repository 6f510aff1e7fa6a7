import { boundedText, date, integer, quantity } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';

/**
 * What is left of a delivery with an expiry date. Derived from the stock journal, so that lists and sales do not have to
 * replay it.
 */
export const StockLot = defineModel('StockLot', {
  table: 'stock_lots',
  key: 'lot_id',
  columns: {
    /** Stock movement of the delivery. */
    movement_id: integer(),
    location_id: integer().references('Location'),
    product_id: integer().references('Product'),
    lot_number: boundedText(0, 100).nullable(),
    expiration_date: date(),
    quantity: quantity(),
  },
  stamps: 'none',
  unique: [['movement_id']],
  indexes: [['location_id', 'product_id']],
});
