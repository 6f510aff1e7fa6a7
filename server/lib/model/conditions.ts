import { firstCharacters } from '../../utils/text.ts';
import { toSqlValue } from '../bindParameters.ts';
import { db } from '../database.ts';
import type { SqlValue } from '../driver.ts';
import type { AnyModel } from './model.ts';
import { modelNamed } from './relations.ts';
import { coerceTo } from './values.ts';

/** A comparison other than "equals" or "is one of". */
export class Comparison {
  readonly operator: string;
  readonly value: unknown;

  constructor(operator: string, value: unknown) {
    this.operator = operator;
    this.value = value;
  }
}

export const not = (value: unknown) => new Comparison('<>', value);
export const above = (value: unknown) => new Comparison('>', value);
export const atLeast = (value: unknown) => new Comparison('>=', value);
export const below = (value: unknown) => new Comparison('<', value);
export const atMost = (value: unknown) => new Comparison('<=', value);

const MAX_SEARCH_LENGTH = 100;

/**
 * Searches for a whole text with LIKE; "%" and "_" in the search text are wildcards. The text is truncated, because each
 * character can make the database scan every value once more.
 */
export const matching = (search: unknown) =>
  new Comparison('LIKE', firstCharacters(String(search), MAX_SEARCH_LENGTH).join(''));

/** The same for a part of a text. */
export const containing = (search: unknown) => new Comparison('LIKE', `%${matching(search).value}%`);

/** Part of an SQL statement, with the values of its placeholders in order. */
export interface Fragment {
  sql: string;
  values: SqlValue[];
}

const ALWAYS_TRUE: Fragment = { sql: '1 = 1', values: [] };

/** Converts a `where` object to an SQL condition on the given table name or alias. */
export function conditionOf(model: AnyModel, where: object | undefined, table = model.table): Fragment {
  const parts = Object.entries(where ?? {})
    .filter(([, value]) => value !== undefined)
    .map(([name, value]) => {
      if (name === 'or') return joined(model, value, table, ' OR ');
      if (name === 'and') return joined(model, value, table, ' AND ');
      if (name.includes('.')) return relatedCondition(model, name, value, table);
      return compare(`${table}.${model.quoted(name)}`, value, converterFor(model, name));
    });
  return join(parts, ' AND ');
}

function joined(model: AnyModel, conditions: object[], table: string, word: string) {
  return join(
    conditions.map(condition => conditionOf(model, condition, table)),
    word,
  );
}

function join(parts: Fragment[], word: string): Fragment {
  const [first, ...others] = parts;
  if (!first) return ALWAYS_TRUE;
  if (others.length === 0) return first;
  return {
    sql: `(${parts.map(({ sql }) => sql).join(word)})`,
    values: parts.flatMap(({ values }) => values),
  };
}

const KEY = { kind: 'integer' } as const;

type ToSql = (value: unknown) => SqlValue;

/** Converts compared values to the column's type. Invalid ones become NULL, because MySQL would read "12abc" as 12. */
function converterFor({ key, definition }: AnyModel, column: string): ToSql {
  const type = column === key ? KEY : definition.columns[column]?.type;
  return value => toSqlValue(type ? coerceTo(type, value) : value);
}

function compare(column: string, value: unknown, toSql: ToSql): Fragment {
  if (value === null) return { sql: `${column} IS NULL`, values: [] };
  if (Array.isArray(value)) return compareList(column, 'IN', value, toSql);
  if (!(value instanceof Comparison)) return { sql: `${column} = ?`, values: [toSql(value)] };
  const { operator, value: other } = value;
  if (operator === 'LIKE') return { sql: db.sql.isLike(column, '?'), values: [toSqlValue(other)] };
  if (operator === '<>' && other === null) return { sql: `${column} IS NOT NULL`, values: [] };
  if (Array.isArray(other)) return compareList(column, 'NOT IN', other, toSql);
  return { sql: `${column} ${operator} ?`, values: [toSql(other)] };
}

function compareList(column: string, operator: 'IN' | 'NOT IN', list: unknown[], toSql: ToSql): Fragment {
  if (list.length === 0) return { sql: operator === 'IN' ? '1 = 0' : '1 = 1', values: [] };
  const values = [...new Set(list.map(toSql))];
  return { sql: `${column} ${operator} (${values.map(() => '?').join(', ')})`, values };
}

/**
 * Condition on a related record, such as "location.company_id". It is a scalar subquery and not EXISTS, because MariaDB
 * would turn EXISTS into a join that begins with the related table and reads all rows that belong to it.
 */
function relatedCondition(model: AnyModel, path: string, value: unknown, table: string): Fragment {
  const alias = path.slice(0, path.indexOf('.'));
  const { target } = model.relation(alias);
  const other = `${table}_${alias}`;
  const { sql, values } = conditionOf(target, { [path.slice(alias.length + 1)]: value }, other);
  const joined = joinConditionSql(model, alias, table, other);
  const found = `SELECT 1 FROM ${target.table} AS ${other} WHERE ${joined} AND ${sql} LIMIT 1`;
  return { sql: `(${found}) = 1`, values };
}

/** The SQL condition that joins a row with its related rows. */
function joinConditionSql(model: AnyModel, alias: string, table: string, other: string): string {
  const { relation, target } = model.relation(alias);
  if (relation.kind === 'belongsTo') return `${other}.${target.key} = ${table}.${relation.column}`;
  if (relation.kind === 'hasMany') return `${other}.${relation.column} = ${table}.${model.key}`;
  const links = `SELECT ${target.key} FROM ${modelNamed(relation.through).table} WHERE ${model.key} = ${table}.${model.key}`;
  return `${other}.${target.key} IN (${links})`;
}
