import { HttpError } from '../lib/errors.ts';
import { containing } from '../lib/model/conditions.ts';
import type { AnyModel, Model } from '../lib/model/model.ts';
import type { Relations } from '../lib/model/relations.ts';
import type { Includes, Where } from '../lib/model/types.ts';
import { PAGINATION } from '../utils/constants.ts';
import { pageInfo, readPage } from '../utils/pagination.ts';
import { notDeleted } from './deletedRecords.ts';

/** The query of a list. Every member beside these five is a filter. */
export interface ListQuery {
  page?: unknown;
  limit?: unknown;
  search?: unknown;
  sortBy?: unknown;
  sortOrder?: unknown;
  [filter: string]: unknown;
}

interface Choice<Row, Included> {
  /** The columns in which the search text is looked for. */
  searched?: readonly (keyof Row & string)[];
  where?: Where<Row>;
  /** The related records that come with each row. */
  include?: Included;
}

/** A page of the rows of a model that match the query and, where there is one, the condition. */
export async function findListPage<
  Row extends object,
  New extends object,
  Links extends Relations,
  const Included extends Includes<Links> = Record<never, never>,
>(
  model: Model<Row, New, Links>,
  { page, limit, search, sortBy, sortOrder, ...filters }: ListQuery,
  { searched = [], where = {}, include = {} as Included }: Choice<Row, Included> = {},
) {
  const asked = readPage({ page, limit });
  const wanted = { ...asked, limit: Math.min(asked.limit, PAGINATION.MAX_LIMIT) };
  const { rows, count } = await model.findPage({
    where: {
      and: [conditionOf(model, filters), matching(search, searched), notDeleted(model), where],
    } as Where<object>,
    include,
    order: orderBy(model, sortBy, sortOrder),
    limit: wanted.limit,
    offset: (wanted.page - 1) * wanted.limit,
  });
  return { data: rows, pagination: pageInfo(wanted, count) };
}

/** Filters name columns only; a condition could do more, such as look into related records. */
function conditionOf(model: AnyModel, filters: object) {
  const wanted = Object.entries(filters).filter(([, value]) => (value ?? '') !== '');
  const stranger = wanted.find(([name]) => !isColumn(model, name));
  if (stranger) throw new HttpError(400, `${model.name} has no column "${stranger[0]}"`);
  return Object.fromEntries(wanted);
}

function matching(search: unknown, columns: readonly string[]) {
  const pattern = containing(search);
  return search ? { or: columns.map(column => ({ [column]: pattern })) } : {};
}

/** Rows that are equal in the column follow their keys, so that no page repeats or skips one. */
function orderBy(model: AnyModel, column: unknown, order: unknown) {
  const direction = String(order).toLowerCase() === 'asc' ? 'asc' : 'desc';
  const first = typeof column === 'string' && isSortable(model, column) ? column : model.key;
  return { [first]: direction, [model.key]: direction } as const;
}

/** To sort by long texts takes seconds, and no statement can be stopped halfway. */
const isSortable = (model: AnyModel, column: string) =>
  isColumn(model, column) &&
  !['longText', 'json'].includes(model.definition.columns[column]?.type.kind ?? '');

const isColumn = ({ key, definition }: AnyModel, name: string) =>
  name === key || Object.hasOwn(definition.columns, name);
