import { type Language, LOCALES } from '../texts/language.ts';

// The shop's dates and times are stored as its clock showed them, without a time zone, and are never converted.

interface Moment {
  year: number;
  month: number;
  day: number;
  hour?: number;
  minute?: number;
}

const pad = (number: number) => String(number).padStart(2, '0');
const MONTHS = 'January February March April May June July August September October November December'.split(
  ' ',
);

function formatMoment({ year, month, day }: Moment, format: string): string {
  switch (format) {
    case 'YYYY-MM-DD':
      return `${year}-${pad(month)}-${pad(day)}`;
    case 'DD/MM/YYYY':
      return `${pad(day)}/${pad(month)}/${year}`;
    case 'MM/DD/YYYY':
      return `${pad(month)}/${pad(day)}/${year}`;
    case 'DD-MM-YYYY':
      return `${pad(day)}-${pad(month)}-${year}`;
    case 'MMMM DD, YYYY':
      return `${MONTHS[month - 1]} ${day}, ${year}`;
    case 'DD MMMM YYYY':
      return `${day} ${MONTHS[month - 1]} ${year}`;
    default:
      return `${month}/${day}/${year}`;
  }
}

const SHOP_ZONE = 'America/Bogota';

export type DateValue = string | number | Date | null | undefined;

/** A local time of the shop, without a time zone. */
const LOCAL_TIME = /^(\d{4})-(\d\d)-(\d\d)(?:[ T](\d\d):(\d\d)(?::\d\d)?)?$/;

const CLOCK_FIELDS = {
  year: 'numeric',
  month: 'numeric',
  day: 'numeric',
  hour: 'numeric',
  minute: 'numeric',
  hourCycle: 'h23',
} as const;
const formats = new Map<string, Intl.DateTimeFormat>();

/** Cached, because creating a formatter takes far longer than using it, and long tables have many cells. */
function formatterOf(locale: string, options: Intl.DateTimeFormatOptions): Intl.DateTimeFormat {
  const key = JSON.stringify([locale, options]);
  const format = formats.get(key) ?? new Intl.DateTimeFormat(locale, options);
  formats.set(key, format);
  return format;
}

/** Formatter for the clock in a time zone. If the device does not know the zone, Colombia's is used. */
function clockFormatterOf(timeZone: string): Intl.DateTimeFormat {
  try {
    return formatterOf('en-US', { ...CLOCK_FIELDS, timeZone });
  } catch {
    return clockFormatterOf(SHOP_ZONE);
  }
}

function readMoment(value: NonNullable<DateValue>, timeZone: string): Moment | undefined {
  const plain = LOCAL_TIME.exec(String(value).trim());
  if (plain) {
    const [year, month, day, hour, minute] = plain.slice(1).map(part => (part ? Number(part) : undefined));
    return { year, month, day, hour, minute } as Moment;
  }
  const instant = new Date(value);
  if (Number.isNaN(instant.getTime())) return undefined;
  const parts = clockFormatterOf(timeZone).formatToParts(instant);
  return Object.fromEntries(parts.map(({ type, value }) => [type, Number(value)])) as unknown as Moment;
}

export function formatDisplayDate(value: DateValue, format = 'DD/MM/YYYY', timeZone = SHOP_ZONE) {
  if (!value) return 'N/A';
  const moment = readMoment(value, timeZone);
  return moment ? formatMoment(moment, format) : 'Invalid Date';
}

/** Formats a date, with its time if it has one. */
export function formatDisplayDateTime(value: DateValue, format?: string, timeZone = SHOP_ZONE) {
  const day = formatDisplayDate(value, format, timeZone);
  const { hour, minute = 0 }: Partial<Moment> = (value && readMoment(value, timeZone)) || {};
  if (hour === undefined) return day;
  return `${day} at ${pad(hour % 12 || 12)}:${pad(minute)} ${hour < 12 ? 'AM' : 'PM'}`;
}

/** Fixed formats, independent of the company's settings. */
const STYLES = {
  date: { day: '2-digit', month: 'short', year: 'numeric' },
  day: { weekday: 'short', day: 'numeric', month: 'short' },
  weekday: { weekday: 'long' },
  month: { month: 'long', year: 'numeric' },
  time: { hour: '2-digit', minute: '2-digit', hour12: true },
  receipt: {
    year: 'numeric',
    month: 'short',
    day: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
    hourCycle: 'h23',
  },
  short: { dateStyle: 'short', timeStyle: 'short' },
  exact: { dateStyle: 'medium', timeStyle: 'medium' },
} as const satisfies Record<string, Intl.DateTimeFormatOptions>;

/** Milliseconds of a local time of the shop, to compare and subtract such times. Time zones are ignored. */
export const parseShopTime = (text: string) =>
  Date.parse(text.length > 10 ? `${text.replace(' ', 'T')}Z` : text);

type Style = keyof typeof STYLES;

/** Formats a local time of the shop. Returns other texts unchanged. */
export function formatShopTime(text: string, style: Style, language: Language = 'es'): string {
  const time = parseShopTime(text);
  if (Number.isNaN(time)) return text;
  return formatterOf(LOCALES[language], { ...STYLES[style], timeZone: 'UTC' }).format(time);
}

/** Formats a moment in the time zone of this device. Returns other texts unchanged. */
export function formatDeviceTime(text: string, style: Style): string {
  const time = Date.parse(text.replace(' ', 'T'));
  return Number.isNaN(time) ? text : formatterOf(LOCALES.es, STYLES[style]).format(time);
}

/** The current date, in the format of this device. */
export const formatToday = () => new Date().toLocaleDateString();
