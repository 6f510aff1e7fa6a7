import { boundedText, integer, money, quantity } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';
import { itemType } from '../catalog/product.ts';
import { presentationSnapshot } from '../catalog/productPresentation.ts';

/** Line of a quotation, deleted together with it. */
export const QuotationItem = defineModel('QuotationItem', {
  table: 'quotation_items',
  key: 'quotation_item_id',
  columns: {
    quotation_id: integer().references('Quotation', 'cascade'),
    product_id: integer().references('Product', 'keep'),
    ...presentationSnapshot,
    item_type: itemType,
    description: boundedText(0, 500).nullable(),
    quantity: quantity().default(1),
    unit_price: money().default(0),
    cost_price: money().default(0),
    discount: money().default(0),
    tax: money().default(0),
    line_total: money().default(0),
  },
  indexes: [
    { name: 'ix_quotation_items_quotation', columns: ['quotation_id'] },
    { name: 'ix_quotation_items_product', columns: ['product_id'] },
  ],
});
