import { roundTo } from '../../../shared/amounts.ts';
import { readNumber } from '../../utils/input.ts';
import { firstBytes, firstCharacters, isLonger } from '../../utils/text.ts';
import type { Dialect } from '../dialects.ts';
import type { SqlValue } from '../driver.ts';
import { type Column, type ColumnType, MAX_TEXT_BYTES } from './column.ts';

/**
 * Converts a value to the type of its column: services may pass on request input, such as "12" for a number.
 * Returns undefined if that is not possible.
 */
export function coerceTo(type: ColumnType, value: unknown): unknown {
  switch (type.kind) {
    case 'integer':
    case 'decimal':
      return readNumber(value);
    case 'boolean':
      return TRUE_VALUES.includes(value) || (FALSE_VALUES.includes(value) ? false : undefined);
    case 'json':
      return value;
    case 'dateTime':
      return value instanceof Date || isTime(String(value)) ? value : undefined;
    case 'date':
      return isDay(String(value)) ? value : undefined;
    default:
      return typeof value === 'object' ? undefined : String(value);
  }
}

const TRUE_VALUES: unknown[] = [true, 1, '1', 'true'];
const FALSE_VALUES: unknown[] = [false, 0, '0', 'false'];

const TIME =
  /^(\d{4}-\d\d-\d\d)(?:[ T](?:[01]\d|2[0-3]):[0-5]\d(?::[0-5]\d(?:\.\d+)?)?(?:Z|[+-]\d\d:?\d\d)?)?$/;

const isTime = (text: string) => isDay(TIME.exec(text)?.[1] ?? '');

/** True for an existing calendar date. `Date` alone would accept February 30 as a day in March. */
const isDay = (text: string) => text.length === 10 && new Date(text).toJSON()?.slice(0, 10) === text;

/** True if a value exceeds the column's length. SQLite would store it anyway, and MySQL would fail. */
export function isTooLong({ type, details }: Column, value: unknown): boolean {
  if (exceedsType(type, value)) return true;
  return details.stored !== undefined && exceedsType(type, details.stored.write(value as never));
}

function exceedsType(type: ColumnType, value: unknown): boolean {
  switch (type.kind) {
    case 'text':
      return isLonger(String(value), type.length);
    case 'longText':
      return Buffer.byteLength(String(value)) > MAX_TEXT_BYTES;
    case 'json':
      return JSON.stringify(value).length > type.length;
    default:
      return false;
  }
}

/** Truncates a text to the length of the column. */
export function truncateToFit(type: ColumnType, text: string): string {
  return type.kind === 'text'
    ? firstCharacters(text, type.length).join('')
    : firstBytes(text, MAX_TEXT_BYTES);
}

/** Error message for a number that the column cannot hold. */
export function numberErrorOf({ type }: Column, value: unknown): string | undefined {
  switch (type.kind) {
    case 'integer':
      if (!Number.isInteger(value)) return 'must be a whole number';
      return Math.abs(value as number) < 2 ** 31 ? undefined : 'is too large';
    case 'decimal': {
      const limit = 10 ** (type.precision - type.scale);
      return Math.abs(roundTo(value as number, type.scale)) < limit ? undefined : 'is too large';
    }
  }
}

/** Converts a value to the form in which the database stores it. */
export function toStored({ type, details }: Column, value: unknown, dialect: Dialect['name']): SqlValue {
  if (value === null || value === undefined) return null;
  if (details.stored) return details.stored.write(value as never);
  if (value instanceof Date) return formatTimestamp(dialect, value);
  if (type.kind === 'json') return JSON.stringify(value);
  if (type.kind === 'boolean') return value ? 1 : 0;
  if (type.kind === 'decimal') return roundTo(value as number, type.scale);
  return value as SqlValue;
}

/** Formats an instant for `created_at` and `updated_at`: in UTC on SQLite, in the time zone -05:00 on MySQL. */
export function formatTimestamp(dialect: Dialect['name'], instant = new Date()): string {
  if (dialect === 'sqlite') return instant.toISOString();
  const atOffset = new Date(instant.getTime() - 5 * 3_600_000);
  return atOffset.toISOString().slice(0, 19).replace('T', ' ');
}
