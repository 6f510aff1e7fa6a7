import { decimal, integer, money, quantity } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';
import { itemType } from '../catalog/product.ts';
import { presentationSnapshot } from '../catalog/productPresentation.ts';

/** Line of a sale. The quantity counts presentations, or inventory units of the product if there is no presentation. */
export const PosSaleItem = defineModel('PosSaleItem', {
  table: 'pos_sale_items',
  key: 'item_id',
  columns: {
    sale_id: integer().references('PosSale'),
    product_id: integer().references('Product', 'keep'),
    quantity: quantity().min(0),
    unit_price: money().min(0),
    /** Cost of one inventory unit at the time of the sale. */
    cost_price: money().default(0).min(0),
    discount: money().default(0).min(0),
    tax: money().default(0).min(0),
    /** Percentages that the cashier typed for discount and tax. Their amounts are rounded, so they do not tell them. */
    discount_rate: decimal(9, 4).nullable(),
    tax_rate: decimal(9, 4).nullable(),
    line_total: money().min(0),
    ...presentationSnapshot,
    /** Unit of the presentation at the time of the sale. */
    presentation_unit_id: integer().nullable().references('MeasurementUnit'),
    item_type: itemType,
  },
  stamps: 'none',
  indexes: [['sale_id'], ['product_id']],
});
