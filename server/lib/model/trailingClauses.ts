import { db } from '../database.ts';
import { conditionOf, type Fragment } from './conditions.ts';
import type { AnyModel } from './model.ts';
import type { AnyQuery } from './types.ts';

/** MySQL requires a LIMIT before an OFFSET; this one is larger than any table. */
const NO_LIMIT = Number.MAX_SAFE_INTEGER;

/** The clauses after WHERE: ORDER BY, LIMIT, OFFSET and the row lock. */
export function trailingClauses(model: AnyModel, query: AnyQuery): Fragment {
  const { first, order = {}, limit, offset, lock } = query;
  const isFirst = first && conditionOf(model, first);
  const sortKeys = Object.entries(order).map(([column, direction]) => {
    return `${sortExpressionSql(model, column)} ${direction === 'desc' ? 'DESC' : 'ASC'}`;
  });
  if (isFirst) sortKeys.unshift(`CASE WHEN ${isFirst.sql} THEN 0 ELSE 1 END`);
  const values = (offset === undefined ? [limit] : [limit, offset]).map(number =>
    Math.min(number ?? NO_LIMIT, NO_LIMIT),
  );
  const page = offset === undefined ? ' LIMIT ?' : ' LIMIT ? OFFSET ?';
  const isPage = limit !== undefined || offset !== undefined;
  return {
    sql: `${sortKeys.length > 0 ? ` ORDER BY ${sortKeys.join(', ')}` : ''}${isPage ? page : ''}${lockSql(lock)}`,
    values: [...(isFirst?.values ?? []), ...(isPage ? values : [])],
  };
}

/** Omits shared locks outside transactions: they would end with the statement, after waiting for other transactions. */
function lockSql(lock: AnyQuery['lock']): string {
  if (lock === 'shared') return db.isInTransaction ? db.sql.sharedLock : '';
  return lock ? db.sql.rowLock : '';
}

/** Inverts the sort direction of every column. */
export const reverseOrder = (order: AnyQuery['order'] = {}): AnyQuery['order'] =>
  Object.fromEntries(
    Object.entries(order).map(([column, direction]) => [column, direction === 'desc' ? 'asc' : 'desc']),
  );

/** The SQL expression to sort a column by: texts by natural order, other values as they are. */
function sortExpressionSql(model: AnyModel, column: string): string {
  const value = `${model.table}.${model.quoted(column)}`;
  return model.definition.columns[column]?.type.kind === 'text' ? db.sql.sortText(value) : value;
}
