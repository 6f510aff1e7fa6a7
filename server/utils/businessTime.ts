import { settings } from '../config/settings.ts';
import type { Dialect } from '../lib/dialects.ts';

// A business moment is what the clock of the shop shows, as a text without a zone: "2026-03-10 22:30:00".

const FIELDS = {
  year: 'numeric',
  month: '2-digit',
  day: '2-digit',
  hour: '2-digit',
  minute: '2-digit',
  second: '2-digit',
} as const;

type Time = Date | string;

/** Making a formatter costs forty times what using it does. */
const formatters = new Map<string, Intl.DateTimeFormat>();

export function formatBusinessDateTime(moment = new Date(), timeZone = settings.businessTimeZone): string {
  // Some phones know no time zones.
  if (typeof Intl === 'undefined') return shiftedClock(moment);
  const options = { ...FIELDS, hourCycle: 'h23', timeZone } as const;
  const formatter = formatters.get(timeZone) ?? new Intl.DateTimeFormat('en-US', options);
  formatters.set(timeZone, formatter);
  // "03/10/2026, 22:30:00"
  const [month, day, year, ...time] = formatter.format(moment).match(/\d+/g) ?? [];
  return `${year}-${month}-${day} ${time.join(':')}`;
}

/** The clock as far from UTC as the SQLite setting says in hours, or else five hours behind. */
function shiftedClock(moment: Date): string {
  const hours = /^([+-]?\d+(?:\.\d+)?)\s+hours?$/i.exec(settings.sqliteTimeModifier.trim())?.[1] ?? -5;
  const shifted = new Date(moment.getTime() + Number(hours) * 3_600_000);
  return shifted.toISOString().slice(0, 19).replace('T', ' ');
}

/** The day of a business moment: today, unless another one is given. */
export const businessDay = (moment = formatBusinessDateTime()) => moment.slice(0, 10);

/** A given time as it is stored and compared. A date alone means its first second, and no value means now. */
export const normalizeBusinessDateTime = (value?: Time | null) => normalize(value, '00:00:00');

/** The same for the end of a range, where a date alone means its last second. */
export const normalizeBusinessDateEnd = (value?: Time | null) => normalize(value, '23:59:59');

function normalize(value: Time | null | undefined, timeOfDate: string): string {
  const given = typeof value === 'string' ? value.trim() : value;
  if (!given) return formatBusinessDateTime();
  return /^\d{4}-\d\d-\d\d$/.test(String(given)) ? `${given} ${timeOfDate}` : readTime(given);
}

/** The same for an answer, which may have none. */
export function formatBusinessDateTimeForApi(value: Time): string;
export function formatBusinessDateTimeForApi(value?: Time | null): string | null | undefined;
export function formatBusinessDateTimeForApi(value?: Time | null) {
  return value ? readTime(value) : value;
}

const WALL_CLOCK = /^(\d{4}-\d\d-\d\d)[ T](\d\d:\d\d)(:\d\d)?(?:\.\d+)?$/;
const WITH_ZONE = /^\d{4}-\d\d-\d\d[ T]\d\d:\d\d.*(?:Z|[+-]\d\d:?\d\d)$/;

/** Reads every form in which times were ever stored: the shop's own, UTC instants and texts with an offset. */
function readTime(value: Time): string {
  if (value instanceof Date) return formatBusinessDateTime(value);
  const text = value.trim();
  const [, date, time, seconds = ':00'] = WALL_CLOCK.exec(text) ?? [];
  if (date) return `${date} ${time}${seconds}`;
  const isMoment = WITH_ZONE.test(text) && !Number.isNaN(Date.parse(text));
  return isMoment ? formatBusinessDateTime(new Date(text)) : text;
}

/** The instant that a stored business time means, as JSON writes instants. */
export function businessInstant(value: Time): string {
  const asUtc = (text: string) => Date.parse(`${text.replace(' ', 'T')}Z`);
  const shown = asUtc(readTime(value));
  // What the clock of the shop shows at that moment of UTC tells how far the two are apart.
  return new Date(2 * shown - asUtc(formatBusinessDateTime(new Date(shown)))).toISOString();
}

export function currentTimestampSql({ dialect }: { dialect: Dialect['name'] }): string {
  return dialect === 'sqlite' ? `datetime('now', ${timeModifier()})` : 'NOW()';
}

/** A stored time as business time, whatever its form. MySQL holds no other. */
export function businessDateTimeSql(column: string, dialect: Dialect['name']): string {
  if (dialect === 'mysql') return column;
  return `CASE WHEN ${column} GLOB '????-??-?? ??:??:??' THEN ${column}
    WHEN ${column} GLOB '*:*[-+Z]*' THEN datetime(${column}, ${timeModifier()})
    ELSE datetime(${column}) END`;
}

/**
 * Whether a stored time lies between the business times :from and :to. On SQLite the column is also compared as
 * it is, with two days to spare for other zones, so that its index finds the rows.
 */
export function businessPeriodSql(column: string, dialect: Dialect['name']): string {
  const isInside = `${businessDateTimeSql(column, dialect)} BETWEEN :from AND :to`;
  if (dialect === 'mysql') return isInside;
  return `(${column} BETWEEN datetime(:from, '-2 days') AND datetime(:to, '+2 days') AND ${isInside})`;
}

/** The setting becomes part of SQL texts, so it has to be a shift of time and nothing else. */
function timeModifier(): string {
  const modifier = settings.sqliteTimeModifier;
  if (/^([+-]?\d+(\.\d+)? +(hour|minute)s?|[+-]\d\d:\d\d|localtime)$/i.test(modifier)) return `'${modifier}'`;
  throw new Error(`LUMIDORA_SQLITE_TIME_MODIFIER must read like "-5 hours", not "${modifier}"`);
}
