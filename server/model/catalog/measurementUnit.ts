import { boolean, integer, quantity, text } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';
import { hasMany } from '../../lib/model/relations.ts';
import { recordCatalogChanges } from './catalogChange.ts';

/** Unit for stock or presentations. A unit without a company is available to all companies. */
export const MeasurementUnit = defineModel('MeasurementUnit', {
  table: 'measurement_units',
  key: 'unit_id',
  columns: {
    company_id: integer().nullable().references('Company'),
    code: text(60),
    name: text(120),
    symbol: text(20),
    /** Measured quantity: a weight, a length, a count. */
    family: text(40).default('count'),
    allows_decimals: boolean().default(false),
    /** Number of decimal places of quantities. */
    precision: integer().default(0),
    quantity_step: quantity().default(1),
    is_base: boolean().default(false),
    is_active: boolean().default(true),
    sort_order: integer().default(1000),
  },
  unique: [{ name: 'uq_measurement_units_company_code', columns: ['company_id', 'code'] }],
  indexes: [['company_id'], { name: 'idx_measurement_units_family', columns: ['family'] }],
  beforeChange: recordCatalogChanges('measurement_units'),
  relations: {
    inventoryProducts: hasMany('Product', 'inventory_unit_id'),
    presentations: hasMany('product_presentation', 'presentation_unit_id'),
  },
});
