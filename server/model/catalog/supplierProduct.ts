import { integer } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';
import { belongsTo } from '../../lib/model/relations.ts';

/** A product that a supplier can deliver. */
export const SupplierProduct = defineModel('SupplierProduct', {
  table: 'supplier_products',
  key: 'supplier_product_id',
  columns: {
    company_id: integer().references('companies'),
    supplier_id: integer().references('suppliers', 'keep'),
    product_id: integer().references('products'),
  },
  unique: [['supplier_id', 'product_id']],
  indexes: [['supplier_id'], ['product_id']],
  relations: {
    supplier: belongsTo('Supplier', 'supplier_id'),
    product: belongsTo('Product', 'product_id'),
    company: belongsTo('Company', 'company_id'),
  },
});
