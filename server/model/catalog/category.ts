import { boundedText, integer, longText } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';
import { hasMany } from '../../lib/model/relations.ts';
import { VALIDATION } from '../../utils/constants.ts';
import { recordCatalogChanges } from './catalogChange.ts';

/** A group of products. */
export const Category = defineModel('Category', {
  table: 'categories',
  key: 'category_id',
  columns: {
    company_id: integer().references('Company'),
    name: boundedText(VALIDATION.CATEGORY_NAME_MIN_LENGTH, VALIDATION.CATEGORY_NAME_MAX_LENGTH).notEmpty(),
    description: longText().nullable().length(0, VALIDATION.CATEGORY_DESCRIPTION_MAX_LENGTH),
  },
  indexes: [['company_id'], ['name']],
  beforeChange: recordCatalogChanges('categories'),
  relations: {
    products: hasMany('Product', 'category_id'),
  },
});
