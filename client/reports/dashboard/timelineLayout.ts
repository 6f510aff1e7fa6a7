import { parseShopTime } from '../../shell/values/times.ts';
import type { Shift, StatsPeriod } from './stats.ts';

/** Timeline layout: positions of the register sessions of a period. Lengths are in pixels. */

const HOUR_MS = 3_600_000;
const DAY_MS = 24 * HOUR_MS;

const HOUR_WIDTH = 12;
const DAY_WIDTH = 170;
/** Days without data show only their date. */
const UNKNOWN_DAY_WIDTH = 120;
/** Wide enough for two times, and for a profit of hundreds of millions with its label. */
const MIN_BAR_WIDTH = 160;
const BAR_HEIGHT = 34;
const BAR_GAP = 10;
const ROW_GAP = 22;
/** Number of days that are shown before and after a single one. */
const ADJACENT_DAYS = 3;
/** Limits the number of elements on the page. */
const MAX_DAYS = 366;

function buildTimelineDays({ type, startDate, endDate }: StatsPeriod): string[] {
  const around = type === 'day' ? ADJACENT_DAYS * DAY_MS : 0;
  const last = Date.parse(endDate) + around;
  const count = Math.min((last - Date.parse(startDate) + around) / DAY_MS + 1, MAX_DAYS);
  return Array.from({ length: count }, (_, index) =>
    new Date(last - (count - 1 - index) * DAY_MS).toISOString().slice(0, 10),
  );
}

/** Part of a day with open registers, in hours. `hoursBefore` is the number of hours that are drawn before it. */
interface HourWindow {
  from: number;
  to: number;
  hoursBefore: number;
}

interface ShiftSpan {
  shift: Shift;
  start: number;
  end: number;
}

/** Hours of a day with register sessions, with a margin of one hour on each side. */
function computeHourWindows(spans: readonly Pick<ShiftSpan, 'start' | 'end'>[], day: number) {
  const windows: HourWindow[] = [];
  const present = spans.filter(({ start, end }) => end >= day && start < day + DAY_MS);
  for (const { start, end } of present.toSorted((a, b) => a.start - b.start)) {
    const from = Math.max((start - day) / HOUR_MS - 1, 0);
    const to = Math.min((end - day) / HOUR_MS + 1, 24);
    const last = windows.at(-1);
    if (last && from <= last.to) last.to = Math.max(last.to, to);
    else windows.push({ from, to, hoursBefore: last ? last.hoursBefore + last.to - last.from : 0 });
  }
  return windows;
}

const WHOLE_DAY: HourWindow = { from: 0, to: 24, hoursBefore: 0 };

/** Visible part of the timeline: its width, and the day that it has to show. */
interface Viewport {
  day: string | undefined;
  room: number;
}

function layOutDays(period: StatsPeriod, spans: readonly ShiftSpan[], viewport: Viewport) {
  const days = buildTimelineDays(period).map(key => {
    const found = computeHourWindows(spans, Date.parse(key));
    /** False for the days before and after a single one, which have no data. */
    const isKnown = key >= period.startDate && key <= period.endDate;
    const windows = found.length === 0 && isKnown ? [WHOLE_DAY] : found;
    const hours = windows.reduce((sum, { from, to }) => sum + to - from, 0);
    const width = Math.max(hours * HOUR_WIDTH, isKnown ? DAY_WIDTH : UNKNOWN_DAY_WIDTH);
    return { key, isKnown, windows, left: 0, width };
  });
  const shown = fitDaysToViewport(days, viewport);
  let left = 0;
  for (const day of days) {
    day.left = left;
    left += day.width;
  }
  return { days, start: shown?.left };
}

/** Widens the days that fit into the viewport, so that it shows only complete days. Returns the first of them. */
function fitDaysToViewport<Day extends { key: string; width: number }>(
  days: readonly Day[],
  { day, room }: Viewport,
) {
  const chosen = days.findIndex(({ key }) => key === day);
  const widthAt = (index: number) => days[index]?.width ?? Number.POSITIVE_INFINITY;
  let spare = room - widthAt(chosen);
  let [first, last] = [chosen, chosen];
  for (;;) {
    const sides = chosen - first > last - chosen ? [last + 1, first - 1] : [first - 1, last + 1];
    const next = sides.find(index => widthAt(index) <= spare);
    if (next === undefined) break;
    spare -= widthAt(next);
    [first, last] = [Math.min(first, next), Math.max(last, next)];
  }
  const shown = days.slice(first, last + 1);
  // If only one day fits, it is not widened: the visible part of the next one shows that there are more.
  if (shown.length > 1) for (const each of shown) each.width += spare / shown.length;
  return shown[0];
}

type TimelineDay = ReturnType<typeof layOutDays>['days'][number];

/** Labels for every sixth hour of a day, if they fit. */
export const hourMarks = ({ windows }: TimelineDay) =>
  windows.flatMap(({ from, to, hoursBefore }) =>
    [0, 6, 12, 18]
      .filter(hour => hour >= from && hour + 3 <= to)
      .map(hour => ({ hour, left: (hoursBefore + hour - from) * HOUR_WIDTH })),
  );

/** Positions in a day where hours without sessions are left out. */
export const gapMarks = ({ windows }: TimelineDay) =>
  windows.slice(1).map(({ hoursBefore }) => hoursBefore * HOUR_WIDTH);

/** Horizontal position of a time. A time between two windows has the position where the next one begins. */
function positionInDay({ key, windows, left }: TimelineDay, time: number) {
  const hour = (time - Date.parse(key)) / HOUR_MS;
  const window = windows.find(({ to }) => hour <= to) ?? windows.at(-1);
  if (!window) return left;
  const { from, to, hoursBefore } = window;
  return left + (hoursBefore + Math.min(Math.max(hour - from, 0), to - from)) * HOUR_WIDTH;
}

/**
 * Lays out the days of a period and a row for each cashier, with a lane for each simultaneous session. Scrolled to
 * `start`, the timeline shows complete days.
 */
export function layOutTimeline(
  shifts: readonly Shift[],
  period: StatsPeriod,
  now: string,
  viewport: Viewport = { day: undefined, room: 0 },
) {
  const keys = buildTimelineDays(period);
  const first = Date.parse(keys[0] ?? period.startDate);
  const last = first + keys.length * DAY_MS - 1;
  const spans = shifts
    .map(shift => ({
      shift,
      start: Math.max(parseShopTime(shift.opened_at), first),
      end: Math.min(parseShopTime(shift.closed_at ?? now), last),
    }))
    .filter(({ start, end }) => start <= end)
    .toSorted((a, b) => a.start - b.start);
  const { days, start } = layOutDays(period, spans, viewport);
  const positionOf = (time: number) => {
    const day = days[Math.floor((time - first) / DAY_MS)];
    return day ? positionInDay(day, time) : 0;
  };
  let top = 12;
  const rows = [...Map.groupBy(spans, ({ shift }) => shift.user_id)].map(([user_id, own]) => {
    const bars = layOutBars(own, positionOf);
    const height = Math.max(...bars.map(bar => bar.top)) + BAR_HEIGHT;
    const row = { user_id, name: own[0]?.shift.user_name, top, height, bars };
    top += height + ROW_GAP;
    return row;
  });
  const width = days.reduce((sum, day) => sum + day.width, 0);
  return { days, rows, width, height: top - ROW_GAP + 14, start };
}

/** Places each session in the first free lane. */
function layOutBars(spans: readonly ShiftSpan[], positionOf: (time: number) => number) {
  const laneEnds: number[] = [];
  return spans.map(({ shift, start, end }) => {
    const left = Math.max(positionOf(start), 4);
    const width = Math.max(positionOf(end) - left, MIN_BAR_WIDTH);
    const freeLane = laneEnds.findIndex(end => end <= left);
    const lane = freeLane < 0 ? laneEnds.length : freeLane;
    laneEnds[lane] = left + width + BAR_GAP;
    return { shift, left, width, top: lane * (BAR_HEIGHT + BAR_GAP) };
  });
}
