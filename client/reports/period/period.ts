export type PeriodMode = 'day' | 'range' | 'month';

/** Selected period. Dates that are not set follow the current date of the shop. */
export interface PeriodFilter {
  mode: PeriodMode;
  day?: string;
  rangeStart?: string;
  rangeEnd?: string;
  month?: string;
}

/** Query parameters for a period. The server replaces a missing day or month with the current one. */
export function periodParameters({ mode, day, rangeStart, rangeEnd, month }: PeriodFilter, today?: string) {
  if (mode === 'day') return { type: mode, date: day };
  if (mode === 'month') return { type: mode, month };
  return { type: mode, startDate: rangeStart ?? today, endDate: rangeEnd ?? today };
}
