export type PeriodMode = 'day' | 'range' | 'month';

/** The days that somebody wants to see. What was never chosen follows the calendar of the shop. */
export interface PeriodFilter {
  mode: PeriodMode;
  day?: string;
  rangeStart?: string;
  rangeEnd?: string;
  month?: string;
}

/** A period in the words of the server, for which a missing day or month is the current one. */
export function periodParameters({ mode, day, rangeStart, rangeEnd, month }: PeriodFilter, today?: string) {
  if (mode === 'day') return { type: mode, date: day };
  if (mode === 'month') return { type: mode, month };
  return { type: mode, startDate: rangeStart ?? today, endDate: rangeEnd ?? today };
}
