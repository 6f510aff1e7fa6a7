import { firstCharacters } from '../../utils/names.ts';
import { toSqlValue } from '../bindParameters.ts';
import { db } from '../database.ts';
import type { SqlValue } from '../session.ts';
import type { AnyModel } from './model.ts';
import { modelNamed } from './relations.ts';
import { readAs } from './values.ts';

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

const LONGEST_SEARCH = 100;

/**
 * Texts that hold what somebody looks for, in which "%" stands for any text and "_" for any letter. Each letter of it
 * can cost a walk through every text, so what is beyond the longest search is cut off.
 */
export const containing = (search: unknown) =>
  new Comparison('LIKE', `%${firstCharacters(String(search), LONGEST_SEARCH).join('')}%`);

/** A piece of SQL with the values of its placeholders, in their order. */
export interface Fragment {
  sql: string;
  values: SqlValue[];
}

const NOTHING: Fragment = { sql: '1 = 1', values: [] };

/** The SQL condition of a where record, on the rows that the statement calls by the given table name. */
export function conditionOf(model: AnyModel, where: object | undefined, table = model.table): Fragment {
  const parts = Object.entries(where ?? {})
    .filter(([, value]) => value !== undefined)
    .map(([name, value]) => {
      if (name === 'or') return joined(model, value, table, ' OR ');
      if (name === 'and') return joined(model, value, table, ' AND ');
      if (name.includes('.')) return relatedCondition(model, name, value, table);
      return compare(`${table}.${model.quoted(name)}`, value, valueFor(model, name));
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
  if (!first) return NOTHING;
  if (others.length === 0) return first;
  return {
    sql: `(${parts.map(({ sql }) => sql).join(word)})`,
    values: parts.flatMap(({ values }) => values),
  };
}

const KEY = { kind: 'integer' } as const;

type ToSql = (value: unknown) => SqlValue;

/** What the column cannot hold equals none of its values; MySQL would take "12abc" for 12. */
function valueFor({ key, definition }: AnyModel, column: string): ToSql {
  const type = column === key ? KEY : definition.columns[column]?.type;
  return value => toSqlValue(type ? readAs(type, value) : value);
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
 * "location.company_id": there is a related record that meets the condition. As a value, and not as EXISTS, it is
 * looked up for the rows at hand: MariaDB would read the related table first, and then all that belongs to it.
 */
function relatedCondition(model: AnyModel, path: string, value: unknown, table: string): Fragment {
  const alias = path.slice(0, path.indexOf('.'));
  const { target } = model.relation(alias);
  const other = `${table}_${alias}`;
  const { sql, values } = conditionOf(target, { [path.slice(alias.length + 1)]: value }, other);
  const joined = joinOf(model, alias, table, other);
  const found = `SELECT 1 FROM ${target.table} AS ${other} WHERE ${joined} AND ${sql} LIMIT 1`;
  return { sql: `(${found}) = 1`, values };
}

/** What makes a row of the other table a related one. */
function joinOf(model: AnyModel, alias: string, table: string, other: string): string {
  const { relation, target } = model.relation(alias);
  if (relation.kind === 'belongsTo') return `${other}.${target.key} = ${table}.${relation.column}`;
  if (relation.kind === 'hasMany') return `${other}.${relation.column} = ${table}.${model.key}`;
  const links = `SELECT ${target.key} FROM ${modelNamed(relation.through).table} WHERE ${model.key} = ${table}.${model.key}`;
  return `${other}.${target.key} IN (${links})`;
}
