import type { Language } from '../texts/language.ts';

// A shop keeps its days and times as its own clock showed them. They belong to no time zone, and no device shifts them.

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

function inFormat({ year, month, day }: Moment, format: string): string {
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

/** What the clock of the shop showed. It belongs to no time zone and is never shifted. */
const PLAIN = /^(\d{4})-(\d\d)-(\d\d)(?:[ T](\d\d):(\d\d)(?::\d\d)?)?$/;

const CLOCK = {
  year: 'numeric',
  month: 'numeric',
  day: 'numeric',
  hour: 'numeric',
  minute: 'numeric',
  hourCycle: 'h23',
} as const;
const formats = new Map<string, Intl.DateTimeFormat>();

/** Making a formatter costs far more than using it, and a long table has many cells. */
function formatOf(locale: string, options: Intl.DateTimeFormatOptions): Intl.DateTimeFormat {
  const key = JSON.stringify([locale, options]);
  const format = formats.get(key) ?? new Intl.DateTimeFormat(locale, options);
  formats.set(key, format);
  return format;
}

/** What a clock shows in a time zone. Where this device does not know the zone, it shows the shop's usual one. */
function clockIn(timeZone: string): Intl.DateTimeFormat {
  try {
    return formatOf('en-US', { ...CLOCK, timeZone });
  } catch {
    return clockIn(SHOP_ZONE);
  }
}

function readMoment(value: NonNullable<DateValue>, timeZone: string): Moment | undefined {
  const plain = PLAIN.exec(String(value).trim());
  if (plain) {
    const [year, month, day, hour, minute] = plain.slice(1).map(part => (part ? Number(part) : undefined));
    return { year, month, day, hour, minute } as Moment;
  }
  const instant = new Date(value);
  if (Number.isNaN(instant.getTime())) return undefined;
  const parts = clockIn(timeZone).formatToParts(instant);
  return Object.fromEntries(parts.map(({ type, value }) => [type, Number(value)])) as unknown as Moment;
}

export function formatDisplayDate(value: DateValue, format = 'DD/MM/YYYY', timeZone = SHOP_ZONE) {
  if (!value) return 'N/A';
  const moment = readMoment(value, timeZone);
  return moment ? inFormat(moment, format) : 'Invalid Date';
}

/** A date without a time shows none. */
export function formatDisplayDateTime(value: DateValue, format?: string, timeZone = SHOP_ZONE) {
  const day = formatDisplayDate(value, format, timeZone);
  const { hour, minute = 0 }: Partial<Moment> = (value && readMoment(value, timeZone)) || {};
  if (hour === undefined) return day;
  return `${day} at ${pad(hour % 12 || 12)}:${pad(minute)} ${hour < 12 ? 'AM' : 'PM'}`;
}

const LOCALES: Record<Language, string> = { es: 'es-CO', en: 'en-US' };

/** In which ways a time is written, apart from that of the company. */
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

/** What a clock showed, as a point on a scale that knows no time zones. */
export const readClock = (text: string) => Date.parse(text.length > 10 ? `${text.replace(' ', 'T')}Z` : text);

type Style = keyof typeof STYLES;

/** Writes what the clock of the shop showed. What is no time stays as it came. */
export function writeClock(text: string, style: Style, language: Language = 'es'): string {
  const time = readClock(text);
  if (Number.isNaN(time)) return text;
  return formatOf(LOCALES[language], { ...STYLES[style], timeZone: 'UTC' }).format(time);
}

/** Writes a moment as the clock of this device shows it. What is no time stays as it came. */
export function writeHere(text: string, style: Style): string {
  const time = Date.parse(text.replace(' ', 'T'));
  return Number.isNaN(time) ? text : formatOf(LOCALES.es, STYLES[style]).format(time);
}

/** The day on this device, as its owner writes it. */
export const writeToday = () => new Date().toLocaleDateString();
