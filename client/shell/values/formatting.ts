const quantityFormat = new Intl.NumberFormat('es-CO', { maximumFractionDigits: 6 });

/** "1.200,5", as the shop writes what it counts and measures. */
export const formatQuantity = (quantity: number): string => quantityFormat.format(quantity);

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
const clocks = new Map<string, Intl.DateTimeFormat>();

/** What a clock shows in a time zone. Where this device does not know the zone, it shows the shop's usual one. */
function clockIn(timeZone: string): Intl.DateTimeFormat {
  const known = clocks.get(timeZone);
  if (known) return known;
  try {
    const clock = new Intl.DateTimeFormat('en-US', { ...CLOCK, timeZone });
    clocks.set(timeZone, clock);
    return clock;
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
export function formatDisplayDateTime(
  value: DateValue,
  format = 'DD/MM/YYYY',
  timeZone = SHOP_ZONE,
  at = ' at ',
) {
  if (!value) return 'N/A';
  const moment = readMoment(value, timeZone);
  if (!moment) return 'Invalid Date';
  const { hour, minute = 0 } = moment;
  if (hour === undefined) return inFormat(moment, format);
  return `${inFormat(moment, format)}${at}${pad(hour % 12 || 12)}:${pad(minute)} ${hour < 12 ? 'AM' : 'PM'}`;
}
