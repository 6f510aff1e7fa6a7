import { db } from '../database.ts';
import type { Fragment } from './conditions.ts';
import type { AnyModel } from './model.ts';
import type { AnyQuery } from './types.ts';

/** MySQL knows no offset without a limit, and no database a larger number. */
const ALL = Number.MAX_SAFE_INTEGER;

/** What follows the condition of a query: its order, its page and its lock. */
export function endOf(model: AnyModel, { order = {}, limit, offset, lock }: AnyQuery): Fragment {
  const keys = Object.entries(order).map(([column, direction]) => {
    return `${sortable(model, column)} ${direction === 'desc' ? 'DESC' : 'ASC'}`;
  });
  const values = (offset === undefined ? [limit] : [limit, offset]).map(number =>
    Math.min(number ?? ALL, ALL),
  );
  const page = offset === undefined ? ' LIMIT ?' : ' LIMIT ? OFFSET ?';
  const isPage = limit !== undefined || offset !== undefined;
  return {
    sql: `${keys.length > 0 ? ` ORDER BY ${keys.join(', ')}` : ''}${isPage ? page : ''}${lockOf(lock)}`,
    values: isPage ? values : [],
  };
}

/** Outside a transaction a shared lock would keep nobody away, and only wait for others. */
function lockOf(lock: AnyQuery['lock']): string {
  if (lock === 'shared') return db.isInTransaction ? db.sql.sharedLock : '';
  return lock ? db.sql.rowLock : '';
}

/** The same list from its end. */
export const reversed = (order: AnyQuery['order'] = {}): AnyQuery['order'] =>
  Object.fromEntries(Object.entries(order).map(([column, way]) => [column, way === 'desc' ? 'asc' : 'desc']));

/** Names sort as people do; all other values as the database does. */
function sortable(model: AnyModel, column: string): string {
  const value = `${model.table}.${model.quoted(column)}`;
  return model.definition.columns[column]?.type.kind === 'text' ? db.sql.sortText(value) : value;
}
