/*
 * Turns given column values into ones ready to be stored: missing ones get defaults, then each is
 * converted and checked, and hooks may replace the result. Throughout, undefined means "not
 * given", while null is a value of its own. Conversion removes the `PreparedValue` wrapper, so
 * `runBeforeSave` needs the original `given` next to the converted values to know which hooks to
 * skip. The functions share no state and return new objects.
 */
import { formatBusinessDateTime } from '../../utils/businessTime.ts';
import { type BrokenRule, ModelValidationError } from '../errors.ts';
import { type Column, NOW } from './column.ts';
import { type Columns, PreparedValue } from './types.ts';
import { coerceTo, isTooLong, numberErrorOf, truncateToFit } from './values.ts';

type Values = Record<string, unknown>;

/** Completes the values of a new row with the defaults of their columns. */
export function withDefaults(columns: Columns, given: Values): Values {
  return mapColumns(columns, ({ details }, name) => {
    // An explicit null is kept and gets no default, so a column that is not nullable still rejects
    // it in `coerceAndValidate`.
    if (given[name] !== undefined) return given[name];
    return details.default === NOW ? formatBusinessDateTime() : (details.default ?? null);
  });
}

/** Validates values and converts them to the types of their columns. Ignores names that are no column. */
export function coerceAndValidate(columns: Columns, given: Values): Values {
  const broken: BrokenRule[] = [];
  // Columns without a given value are left out, so a partial update passes without its missing
  // columns.
  const own = Object.fromEntries(Object.entries(columns).filter(([name]) => given[name] !== undefined));
  const values = mapColumns(own, (column, name) => {
    const value = unwrapped(given[name]);
    const converted = value === null ? null : convertFor(column, value);
    const messages = errorsOf(column, converted).map(message => message.replace('{column}', name));
    // Collects the errors of all columns before throwing, each with the unwrapped input instead of
    // the converted value.
    broken.push(...messages.map(message => ({ field: name, message, value })));
    return converted;
  });
  if (broken.length > 0) throw new ModelValidationError(broken);
  return values;
}

function convertFor({ type, details }: Column, value: unknown): unknown {
  const converted = coerceTo(type, value);
  // Shortens before `errorsOf` checks the length.
  return details.isTruncated && typeof converted === 'string' ? truncateToFit(type, converted) : converted;
}

const TYPE_NAMES: { [kind: string]: string } = {
  integer: 'number',
  decimal: 'number',
  longText: 'text',
  enumeration: 'text',
};

function errorsOf(column: Column, value: unknown): string[] {
  const { type, details } = column;
  if (value === null) return details.isNullable ? [] : ['{column} cannot be null'];
  // Undefined here means that `coerceTo` found no conversion: an `integer` column then reports
  // "must be a number".
  if (value === undefined) return [`{column} must be a ${TYPE_NAMES[type.kind] ?? type.kind}`];
  // The length comes first: a rule may scan the whole text.
  if (isTooLong(column, value)) return [details.tooLong];
  const broken = details.rules.filter(rule => !rule.test(value as never)).map(rule => rule.message);
  if (broken.length > 0) return broken;
  const misfit = numberErrorOf(column, value);
  return misfit ? [`{column} ${misfit}`] : [];
}

/** The given values that differ from those of the record. */
export function changesOf(columns: Columns, record: Values, given: Values): Values {
  const isChange = ([name, value]: [string, unknown]) => {
    const column = columns[name];
    if (!column || value === undefined) return false;
    const converted = value === null ? null : coerceTo(column.type, unwrapped(value));
    // Compares as JSON, so that objects with equal content count as unchanged. A failed conversion
    // gives undefined, which differs from any stored value and so reaches validation.
    return JSON.stringify(converted) !== JSON.stringify(record[name]);
  };
  return Object.fromEntries(Object.entries(given).filter(isChange));
}

/** Runs the `beforeSave` hooks, except for values wrapped in `PreparedValue`. */
export async function runBeforeSave(columns: Columns, values: Values, given: Values): Promise<Values> {
  const changed = { ...values };
  for (const [name, value] of Object.entries(values)) {
    const change = columns[name]?.details.beforeSave;
    if (change && value !== null && !(given[name] instanceof PreparedValue))
      changed[name] = await change(value as never);
  }
  return changed;
}

const unwrapped = (value: unknown) => (value instanceof PreparedValue ? value.value : value);

function mapColumns(columns: Columns, choose: (column: Column, name: string) => unknown): Values {
  return Object.fromEntries(Object.entries(columns).map(([name, column]) => [name, choose(column, name)]));
}
