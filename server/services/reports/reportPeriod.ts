import { HttpError } from '../../lib/errors.ts';
import { businessDay } from '../../utils/businessTime.ts';

/** Range of business days, both ends included. */
export interface Period {
  type: 'day' | 'range' | 'month';
  startDate: string;
  endDate: string;
  /** The day whose register sessions are shown as those of the day. */
  selectedDate: string;
}

type Query = Record<string, unknown>;

/** Formats a date. A day beyond the end of the month continues in the next one. */
const dayOf = (year: number, month: number, day: number) =>
  new Date(Date.UTC(year, month - 1, day)).toISOString().slice(0, 10);

/** Reads a date such as "2026-02-28". "2026-02-30" becomes the second of March. */
function readDay(value: unknown): string | undefined {
  const [, year, month, day] = (typeof value === 'string' && /^(\d{4})-(\d\d)-(\d\d)$/.exec(value)) || [];
  return year === undefined ? undefined : dayOf(Number(year), Number(month), Number(day));
}

/** Reads the period of a report. A date that is missing or unreadable means today. */
export function parsePeriod(query: Query): Period {
  const type = query.type || query.mode;
  if (type === 'range') return readRange(query);
  if (type === 'month') return readMonth(query);
  const day = readDay(query.date) ?? businessDay();
  return { type: 'day', startDate: day, endDate: day, selectedDate: day };
}

function readRange({ date, ...query }: Query): Period {
  const startDate = readDay(query.startDate) ?? readDay(date) ?? businessDay();
  const wanted = readDay(query.endDate) ?? readDay(date) ?? startDate;
  const isInOrder = startDate <= wanted;
  const endDate = isInOrder ? wanted : startDate;
  return { type: 'range', startDate, endDate, selectedDate: endDate };
}

function readMonth({ month, date }: Query): Period {
  const text = String(month || businessDay().slice(0, 7));
  if (!/^\d{4}-\d\d$/.test(text)) throw new HttpError(400, 'Invalid month');
  const [year = 0, number = 0] = text.split('-').map(Number);
  const endDate = dayOf(year, number + 1, 0);
  const selectedDate = readDay(date) ? String(date) : endDate;
  return { type: 'month', startDate: dayOf(year, number, 1), endDate, selectedDate };
}
