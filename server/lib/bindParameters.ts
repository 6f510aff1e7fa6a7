import type { SqlValue } from './session.ts';

export type Parameters = readonly unknown[] | Readonly<Record<string, unknown>>;

/** A text, a quoted name or a comment, in which nothing is a parameter; or "?", or ":name". */
const TOKENS = /'(?:[^']|'')*'|"[^"]*"|`[^`]*`|--.*|\?|:([a-z_]\w*)/gi;
/** An empty list: nothing is IN it, everything is NOT IN it. */
const NO_VALUES = 'SELECT 1 FROM (SELECT 1) AS no_rows WHERE 1 = 0';

/**
 * Turns named (":name") and positional ("?") parameters into placeholders with their values in order.
 * A list becomes one placeholder for each of its elements, so that it can stand inside IN ( ).
 */
export function bindParameters(sql: string, parameters: Parameters) {
  if (Array.isArray(parameters) && !parameters.some(Array.isArray)) {
    return { text: sql, values: parameters.map(toSqlValue) };
  }
  const values: SqlValue[] = [];
  let position = 0;
  const text = sql.replace(TOKENS, (token, name?: string) => {
    if (token !== '?' && !name) return token;
    const value = Array.isArray(parameters) ? parameters[position++] : named(parameters, name ?? token);
    if (!Array.isArray(value)) {
      values.push(toSqlValue(value));
      return '?';
    }
    values.push(...value.map(toSqlValue));
    return value.map(() => '?').join(', ') || NO_VALUES;
  });
  return { text, values };
}

function named(parameters: Parameters, name: string): unknown {
  if (!(name in parameters)) throw new TypeError(`No value was given for the parameter "${name}"`);
  return (parameters as Record<string, unknown>)[name];
}

/** An absent value is NULL, a truth value 1 or 0. What no column can hold is refused, never guessed at. */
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
