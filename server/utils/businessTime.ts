import { settings } from '../config/settings.ts';
import type { Dialect } from '../lib/dialects.ts';

// Business time: local time of the shop, as a text without a time zone, such as "2026-03-10 22:30:00".

const FIELDS = {
  year: 'numeric',
  month: '2-digit',
  day: '2-digit',
  hour: '2-digit',
  minute: '2-digit',
  second: '2-digit',
} as const;

type Time = Date | string;

/** Cache, because creating a formatter takes forty times as long as using it. */
const formatters = new Map<string, Intl.DateTimeFormat>();

export function formatBusinessDateTime(moment = new Date(), timeZone = settings.businessTimeZone): string {
  // Node.js on some phones has no `Intl`.
  if (typeof Intl === 'undefined') return formatWithFixedOffset(moment);
  const options = { ...FIELDS, hourCycle: 'h23', timeZone } as const;
  const formatter = formatters.get(timeZone) ?? new Intl.DateTimeFormat('en-US', options);
  formatters.set(timeZone, formatter);
  // "03/10/2026, 22:30:00"
  const [month, day, year, ...time] = formatter.format(moment).match(/\d+/g) ?? [];
  return `${year}-${month}-${day} ${time.join(':')}`;
}

/** Business time with the UTC offset of the SQLite setting, or -5 hours if that is not in hours. */
function formatWithFixedOffset(moment: Date): string {
  const hours = /^([+-]?\d+(?:\.\d+)?)\s+hours?$/i.exec(settings.sqliteTimeModifier.trim())?.[1] ?? -5;
  const shifted = new Date(moment.getTime() + Number(hours) * 3_600_000);
  return shifted.toISOString().slice(0, 19).replace('T', ' ');
}

/** Date of a business time; today by default. */
export const businessDay = (moment = formatBusinessDateTime()) => moment.slice(0, 10);

/** Converts a time to business time. A date alone means its first second, and no value means now. */
export const normalizeBusinessDateTime = (value?: Time | null) => normalize(value, '00:00:00');

/** Like `normalizeBusinessDateTime`, for the end of a range: a date alone means its last second. */
export const normalizeBusinessDateEnd = (value?: Time | null) => normalize(value, '23:59:59');

function normalize(value: Time | null | undefined, timeOfDate: string): string {
  const given = typeof value === 'string' ? value.trim() : value;
  if (!given) return formatBusinessDateTime();
  return /^\d{4}-\d\d-\d\d$/.test(String(given)) ? `${given} ${timeOfDate}` : toBusinessTime(given);
}

/** Converts a stored time to business time for a response. A missing value stays missing. */
export function formatBusinessDateTimeForApi(value: Time): string;
export function formatBusinessDateTimeForApi(value?: Time | null): string | null | undefined;
export function formatBusinessDateTimeForApi(value?: Time | null) {
  return value ? toBusinessTime(value) : value;
}

const WITHOUT_ZONE = /^(\d{4}-\d\d-\d\d)[ T](\d\d:\d\d)(:\d\d)?(?:\.\d+)?$/;
const WITH_ZONE = /^\d{4}-\d\d-\d\d[ T]\d\d:\d\d.*(?:Z|[+-]\d\d:?\d\d)$/;

/** Parses every format in which times have been stored: business time, UTC instants and texts with an offset. */
function toBusinessTime(value: Time): string {
  if (value instanceof Date) return formatBusinessDateTime(value);
  const text = value.trim();
  const [, date, time, seconds = ':00'] = WITHOUT_ZONE.exec(text) ?? [];
  if (date) return `${date} ${time}${seconds}`;
  const isMoment = WITH_ZONE.test(text) && !Number.isNaN(Date.parse(text));
  return isMoment ? formatBusinessDateTime(new Date(text)) : text;
}

/** Converts a stored time to a UTC instant in ISO format. */
export function businessInstant(value: Time): string {
  const asUtc = (text: string) => Date.parse(`${text.replace(' ', 'T')}Z`);
  const shown = asUtc(toBusinessTime(value));
  // The business time of the same text read as UTC gives the offset between the two.
  return new Date(2 * shown - asUtc(formatBusinessDateTime(new Date(shown)))).toISOString();
}

export function currentTimestampSql({ dialect }: { dialect: Dialect['name'] }): string {
  return dialect === 'sqlite' ? `datetime('now', '${settings.sqliteTimeModifier}')` : 'NOW()';
}

/** SQL expression for a stored time of any format as business time. MySQL stores business times only. */
export function businessDateTimeSql(column: string, dialect: Dialect['name']): string {
  if (dialect === 'mysql') return column;
  return `CASE WHEN ${column} GLOB '????-??-?? ??:??:??' THEN ${column}
    WHEN ${column} GLOB '*:*[-+Z]*' THEN datetime(${column}, '${settings.sqliteTimeModifier}')
    ELSE datetime(${column}) END`;
}

/**
 * SQL condition for a stored time between the business times :from and :to. On SQLite, the plain column is compared
 * too, with two days of tolerance for other time zones, so that its index is used.
 */
export function businessPeriodSql(column: string, dialect: Dialect['name']): string {
  const isInPeriodSql = `${businessDateTimeSql(column, dialect)} BETWEEN :from AND :to`;
  if (dialect === 'mysql') return isInPeriodSql;
  return `(${column} BETWEEN datetime(:from, '-2 days') AND datetime(:to, '+2 days') AND ${isInPeriodSql})`;
}
