import { db } from '../database.ts';
import { type Fragment, joinOf } from './conditions.ts';
import type { AnyModel } from './model.ts';
import type { AnyQuery } from './types.ts';

/** MySQL knows no offset without a limit, and no database a larger number. */
const ALL = Number.MAX_SAFE_INTEGER;

/** What follows the condition of a query: its order, its page and its lock. */
export function endOf(model: AnyModel, { order = {}, limit, offset, lock }: AnyQuery): Fragment {
  const keys = Object.entries(order).map(([column, direction]) => {
    return `${sortKey(model, column)} ${direction === 'desc' ? 'DESC' : 'ASC'}`;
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

/** A column of the model, or one of a record that it belongs to: "user.full_name". */
function sortKey(model: AnyModel, path: string): string {
  const [alias = '', column] = path.split('.');
  if (!column) return sortable(model, path, model.table);
  const { target } = model.relation(alias);
  const joined = joinOf(model, alias, model.table, 'sorted');
  return `(SELECT ${sortable(target, column, 'sorted')} FROM ${target.table} AS sorted WHERE ${joined})`;
}

/** Names sort as people do; all other values as the database does. */
function sortable(model: AnyModel, column: string, table: string): string {
  const value = `${table}.${model.quoted(column)}`;
  return model.definition.columns[column]?.type.kind === 'text' ? db.sql.sortText(value) : value;
}
