import { boolean, decimal, integer, quantity, sized, text } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';
import { hasMany } from '../../lib/model/relations.ts';
import { noteChanges } from './catalogChange.ts';

/** A way in which a product is sold, such as a piece, a box or a kilogram. */
export const ProductPresentation = defineModel('product_presentation', {
  table: 'product_presentations',
  key: 'presentation_id',
  columns: {
    company_id: integer().references('Company'),
    product_id: integer().references('Product'),
    presentation_unit_id: integer().nullable().references('MeasurementUnit'),
    name: sized(1, 100),
    /** How many inventory units of the product one presentation holds. */
    equivalence_units: quantity().default(1),
    sale_price: decimal(12, 2).default(0),
    barcode: sized(0, 100).nullable(),
    is_default: boolean().default(false),
    is_active: boolean().default(true),
    /** Where these two have no value, those of the unit hold. */
    allows_decimal_quantity: boolean().nullable(),
    quantity_step: quantity().nullable(),
  },
  indexes: [['company_id'], ['product_id']],
  beforeChange: noteChanges('product_presentations', 'product_id'),
  relations: {
    sale_items: hasMany('PosSaleItem', 'presentation_id'),
  },
});

/** What a sold or offered line keeps of its presentation, which may change or go. */
export const presentationSnapshot = {
  presentation_id: integer().nullable().references('product_presentation'),
  presentation_name: text(100).nullable(),
  presentation_equivalence_units: quantity().nullable(),
  presentation_sale_price: decimal(12, 2).nullable(),
};
