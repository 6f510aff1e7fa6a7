import {
  boolean,
  boundedText,
  decimal,
  integer,
  quantity,
  text,
  unitPrice,
} from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';
import { hasMany } from '../../lib/model/relations.ts';
import { recordCatalogChanges } from './catalogChange.ts';

/** Packaging or size in which a product is sold, such as a piece, a box or a kilogram. */
export const ProductPresentation = defineModel('product_presentation', {
  table: 'product_presentations',
  key: 'presentation_id',
  columns: {
    company_id: integer().references('Company'),
    product_id: integer().references('Product'),
    presentation_unit_id: integer().nullable().references('MeasurementUnit'),
    name: boundedText(1, 100),
    /** Number of inventory units in one presentation. */
    equivalence_units: quantity().default(1),
    /** Inventory unit to which size and price refer, if the product has another one since. */
    former_unit_id: integer().nullable(),
    sale_price: unitPrice(12).default(0),
    /** False if the price was the proposed one when it was set, so that it follows that of the product. */
    has_own_price: boolean().default(true),
    barcode: boundedText(0, 100).nullable(),
    is_default: boolean().default(false),
    is_active: boolean().default(true),
    /** Null for either of these two means the value of the unit. */
    allows_decimal_quantity: boolean().nullable(),
    quantity_step: quantity().nullable(),
  },
  indexes: [['company_id'], ['product_id']],
  beforeChange: recordCatalogChanges('product_presentations', 'product_id'),
  relations: {
    sale_items: hasMany('PosSaleItem', 'presentation_id'),
  },
});

/** Snapshot of the presentation in a line of a sale or quotation, because the presentation may change or be deleted. */
export const presentationSnapshot = {
  presentation_id: integer().nullable().references('product_presentation'),
  presentation_name: text(100).nullable(),
  presentation_equivalence_units: quantity().nullable(),
  presentation_sale_price: decimal(12, 2).nullable(),
};
