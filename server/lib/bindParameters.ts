import type { SqlValue } from './driver.ts';

export type Parameters = readonly unknown[] | Readonly<Record<string, unknown>>;

/** Matches the parameters "?" and ":name", and also string literals, quoted names and comments, to skip them. */
const TOKENS = /'(?:[^']|'')*'|"[^"]*"|`[^`]*`|--.*|\?|:([a-z_]\w*)/gi;
/** Subquery without rows, for an empty list: `IN ()` is no valid SQL. */
const NO_VALUES = 'SELECT 1 FROM (SELECT 1) AS no_rows WHERE 1 = 0';

/**
 * Replaces named (":name") and positional ("?") parameters by placeholders, with their values in order.
 * A list becomes one placeholder for each element, for use inside IN ( ).
 */
export function bindParameters(sql: string, parameters: Parameters) {
  if (Array.isArray(parameters) && !parameters.some(Array.isArray)) {
    return { text: sql, values: parameters.map(toSqlValue) };
  }
  const values: SqlValue[] = [];
  let position = 0;
  const text = sql.replace(TOKENS, (token, name?: string) => {
    if (token !== '?' && !name) return token;
    const value = Array.isArray(parameters) ? parameters[position++] : namedValue(parameters, name ?? token);
    if (!Array.isArray(value)) {
      values.push(toSqlValue(value));
      return '?';
    }
    values.push(...value.map(toSqlValue));
    return value.map(() => '?').join(', ') || NO_VALUES;
  });
  return { text, values };
}

function namedValue(parameters: Parameters, name: string): unknown {
  if (!(name in parameters)) throw new TypeError(`No value was given for the parameter "${name}"`);
  return (parameters as Record<string, unknown>)[name];
}

/** Converts undefined to NULL and booleans to 1 or 0. Throws on types that no column can hold. */
export function toSqlValue(value: unknown): SqlValue {
  switch (typeof value) {
    case 'undefined':
      return null;
    case 'boolean':
      return value ? 1 : 0;
    case 'string':
    case 'bigint':
      return value;
    case 'number':
      if (Number.isFinite(value)) return value;
      break;
    case 'object':
      if (value === null || value instanceof Uint8Array) return value;
  }
  throw new TypeError(`A ${typeof value} cannot be stored: ${String(value)}`);
}
