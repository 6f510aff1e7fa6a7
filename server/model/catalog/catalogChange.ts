import { db } from '../../lib/database.ts';
import { integer } from '../../lib/model/columns.ts';
import type { Fragment } from '../../lib/model/conditions.ts';
import { defineModel } from '../../lib/model/model.ts';

/**
 * Change log of a company's catalog, from which terminals with a local copy fetch what is new. Ordered by key, because
 * clocks may be wrong. A row without a product stands for a change that affects many, such as that of a category.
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

/** Hook for models of catalog tables: records a change for each row that is about to change. */
export const recordCatalogChanges =
  (table: string, product = 'NULL') =>
  ({ sql, values }: Fragment) =>
    db.run(
      `INSERT INTO catalog_changes (company_id, product_id)
       SELECT DISTINCT company_id, ${product} FROM ${table} WHERE company_id IS NOT NULL AND ${sql}`,
      values,
    );
