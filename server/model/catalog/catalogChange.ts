import { db } from '../../lib/database.ts';
import { integer } from '../../lib/model/columns.ts';
import type { Fragment } from '../../lib/model/conditions.ts';
import { defineModel } from '../../lib/model/model.ts';

/**
 * What has changed in a company's catalog, in the order of the keys, which no clock can confuse: a product, or, where
 * none is named, something that many products show. Tills that hold the catalog ask for what is new.
 */
export const CatalogChange = defineModel('CatalogChange', {
  table: 'catalog_changes',
  key: 'change_id',
  columns: {
    company_id: integer().references('Company'),
    product_id: integer().nullable().references('Product'),
  },
  stamps: 'none',
  indexes: [['company_id']],
});

/** For the model of a table of the catalog: notes which of its rows are about to change. */
export const noteChanges =
  (table: string, product = 'NULL') =>
  ({ sql, values }: Fragment) =>
    db.run(
      `INSERT INTO catalog_changes (company_id, product_id)
       SELECT DISTINCT company_id, ${product} FROM ${table} WHERE company_id IS NOT NULL AND ${sql}`,
      values,
    );
