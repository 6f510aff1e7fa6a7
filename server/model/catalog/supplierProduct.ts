import { integer } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';

/** A product that a supplier can deliver. */
export const SupplierProduct = defineModel('SupplierProduct', {
  table: 'supplier_products',
  key: 'supplier_product_id',
  columns: {
    company_id: integer().references('Company'),
    supplier_id: integer().references('Supplier', 'keep'),
    product_id: integer().references('Product'),
  },
  unique: [['supplier_id', 'product_id']],
  indexes: [['company_id'], ['supplier_id'], ['product_id']],
});
