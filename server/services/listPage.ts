import { HttpError } from '../lib/errors.ts';
import { containing, matching } from '../lib/model/conditions.ts';
import type { AnyModel, Model } from '../lib/model/model.ts';
import type { Relations } from '../lib/model/relations.ts';
import type { Includes, Where } from '../lib/model/types.ts';
import { PAGINATION } from '../utils/constants.ts';
import { pageInfo, readPage, rowRangeOf } from '../utils/pagination.ts';
import { notDeleted } from './deletedRecords.ts';

/** Query of a list. Its other members have no effect: a service passes the filters that it allows. */
export interface ListQuery {
  page?: unknown;
  limit?: unknown;
  search?: unknown;
  sortBy?: unknown;
  sortOrder?: unknown;
  [other: string]: unknown;
}

interface ListOptions<Row, Included> {
  /** Values by column, unchecked. Empty ones are ignored. */
  filters?: object;
  /** Columns that are searched. */
  searched?: readonly (keyof Row & string)[];
  /** Columns with codes, also of related records. They are searched, and rows with exactly the searched code come first. */
  codes?: readonly string[];
  where?: Where<Row>;
  /** Related records to include in each row. */
  include?: Included;
}

/** A page of a model's rows that match the query and the additional condition. */
export async function findListPage<
  Row extends object,
  New extends object,
  Links extends Relations,
  const Included extends Includes<Links> = Record<never, never>,
>(
  model: Model<Row, New, Links>,
  { page, limit, search, sortBy, sortOrder }: ListQuery,
  {
    filters = {},
    searched = [],
    codes = [],
    where = {},
    include = {} as Included,
  }: ListOptions<Row, Included> = {},
) {
  const asked = readPage({ page, limit });
  const wanted = { ...asked, limit: Math.min(asked.limit, PAGINATION.MAX_LIMIT) };
  const { rows, count } = await model.findPage({
    where: {
      and: [
        filterCondition(model, filters),
        searchCondition(search, [...searched, ...codes]),
        notDeleted(model),
        where,
      ],
    } as Where<object>,
    first: exactCodeCondition(search, codes),
    include,
    order: orderBy(model, sortBy, sortOrder),
    ...rowRangeOf(wanted),
  });
  return { data: rows, pagination: pageInfo(wanted, count) };
}

/** Accepts only columns as filters, because other conditions could read related records. */
function filterCondition(model: AnyModel, filters: object) {
  const wanted = Object.entries(filters).filter(([, value]) => (value ?? '') !== '');
  const unknownFilter = wanted.find(([name]) => !isColumn(model, name));
  if (unknownFilter) throw new HttpError(400, `${model.name} has no column "${unknownFilter[0]}"`);
  return Object.fromEntries(wanted);
}

export function searchCondition(search: unknown, columns: readonly string[]) {
  const pattern = containing(search);
  return search ? { or: columns.map(column => ({ [column]: pattern })) } : {};
}

/** Condition for rows with exactly the searched code; undefined without a search. */
export function exactCodeCondition(search: unknown, codes: readonly string[]) {
  const pattern = matching(search);
  return search && codes.length > 0 ? { or: codes.map(code => ({ [code]: pattern })) } : undefined;
}

/** Sorts by key last, so that rows with equal values do not repeat or disappear between pages. */
function orderBy(model: AnyModel, column: unknown, order: unknown) {
  const direction = String(order).toLowerCase() === 'asc' ? 'asc' : 'desc';
  const first = typeof column === 'string' && isSortable(model, column) ? column : model.key;
  return { [first]: direction, [model.key]: direction } as const;
}

/** Excludes long texts, because sorting by them takes seconds and a running statement cannot be cancelled. */
const isSortable = (model: AnyModel, column: string) =>
  isColumn(model, column) &&
  !['longText', 'json'].includes(model.definition.columns[column]?.type.kind ?? '');

const isColumn = ({ key, definition }: AnyModel, name: string) =>
  name === key || Object.hasOwn(definition.columns, name);
