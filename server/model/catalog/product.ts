import { boundedText, deletedAt, integer, longText, text, unitPrice } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';
import { hasMany, manyToMany } from '../../lib/model/relations.ts';
import { DEFAULTS, VALIDATION } from '../../utils/constants.ts';
import { recordCatalogChanges } from './catalogChange.ts';

/** A service has no stock. */
export const itemType = text(20).only('product', 'service').default('product');

/** A good, whose stock is counted at each location, or a service. */
export const Product = defineModel('Product', {
  table: 'products',
  key: 'product_id',
  columns: {
    company_id: integer().references('Company'),
    category_id: integer().nullable().references('Category'),
    /** Unit of the stock. Both prices are for one such unit. */
    inventory_unit_id: integer().nullable().references('MeasurementUnit'),
    sku: boundedText(0, VALIDATION.PRODUCT_SKU_MAX_LENGTH).nullable(),
    name: boundedText(VALIDATION.PRODUCT_NAME_MIN_LENGTH, VALIDATION.PRODUCT_NAME_MAX_LENGTH).notEmpty(),
    description: longText().nullable().length(0, VALIDATION.PRODUCT_DESCRIPTION_MAX_LENGTH),
    unit: boundedText(0, VALIDATION.PRODUCT_UNIT_MAX_LENGTH).nullable().default(DEFAULTS.PRODUCT_UNIT),
    item_type: itemType,
    cost_price: unitPrice().nullable(),
    selling_price: unitPrice().nullable(),
    /** URL, or path of an uploaded image. */
    image: boundedText(0, 500).nullable(),
    deleted_at: deletedAt(),
  },
  unique: [['company_id', 'sku']],
  indexes: [['company_id'], ['category_id'], ['name'], ['image']],
  beforeChange: recordCatalogChanges('products', 'product_id'),
  relations: {
    inventory: hasMany('Inventory', 'product_id'),
    stockMovements: hasMany('StockMovement', 'product_id'),
    presentations: hasMany('product_presentation', 'product_id'),
    posSaleItems: hasMany('PosSaleItem', 'product_id'),
    supplierLinks: hasMany('SupplierProduct', 'product_id'),
    suppliers: manyToMany('Supplier', 'SupplierProduct'),
  },
});

/**
 * Condition for the products of a company that were not deleted. Deleted ones appear only in records that refer to
 * them.
 */
export const productsCondition = (company_id: number) => ({ company_id, deleted_at: null });
