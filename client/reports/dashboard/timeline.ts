import { readClock } from '../../shell/values/times.ts';
import type { Shift, StatsPeriod } from './stats.ts';

/** Where the register sessions of a period lie on a strip of time. Lengths are in pixels. */

const HOUR = 3_600_000;
const DAY = 24 * HOUR;

const HOUR_WIDTH = 12;
const DAY_WIDTH = 170;
/** Of which only the name shows. */
const UNKNOWN_DAY_WIDTH = 120;
/** An amount of hundreds of millions fits in. */
const BAR_WIDTH = 108;
const BAR_HEIGHT = 34;
const GAP = 10;
const ROW_GAP = 22;
/** How many days stand on both sides of a single one. */
const NEIGHBOURS = 3;
/** More days than anybody moves through would only make the page heavy. */
const MOST_DAYS = 366;

export function buildTimelineDays({ type, startDate, endDate }: StatsPeriod): string[] {
  const around = type === 'day' ? NEIGHBOURS * DAY : 0;
  const last = Date.parse(endDate) + around;
  const count = Math.min((last - Date.parse(startDate) + around) / DAY + 1, MOST_DAYS);
  return Array.from({ length: count }, (_, index) =>
    new Date(last - (count - 1 - index) * DAY).toISOString().slice(0, 10),
  );
}

/** A part of a day in which registers were open, in hours, and how many hours of the day are drawn before it. */
interface HourWindow {
  from: number;
  to: number;
  before: number;
}

interface Stay {
  shift: Shift;
  start: number;
  end: number;
}

/** The hours of a day that hold sessions, with one more on each side. */
function computeHourWindows(stays: readonly Pick<Stay, 'start' | 'end'>[], day: number) {
  const windows: HourWindow[] = [];
  const present = stays.filter(({ start, end }) => end >= day && start < day + DAY);
  for (const { start, end } of present.toSorted((a, b) => a.start - b.start)) {
    const from = Math.max((start - day) / HOUR - 1, 0);
    const to = Math.min((end - day) / HOUR + 1, 24);
    const last = windows.at(-1);
    if (last && from <= last.to) last.to = Math.max(last.to, to);
    else windows.push({ from, to, before: last ? last.before + last.to - last.from : 0 });
  }
  return windows;
}

const WHOLE_DAY: HourWindow = { from: 0, to: 24, before: 0 };

/** What shows of the strip at once: the days around one of them, and how wide they may be together. */
interface Sight {
  day: string | undefined;
  room: number;
}

function layOutDays(period: StatsPeriod, stays: readonly Stay[], sight: Sight) {
  const days = buildTimelineDays(period).map(key => {
    const found = computeHourWindows(stays, Date.parse(key));
    /** Nothing is known of the days beside a single one. */
    const isKnown = key >= period.startDate && key <= period.endDate;
    const windows = found.length === 0 && isKnown ? [WHOLE_DAY] : found;
    const hours = windows.reduce((sum, { from, to }) => sum + to - from, 0);
    const width = Math.max(hours * HOUR_WIDTH, isKnown ? DAY_WIDTH : UNKNOWN_DAY_WIDTH);
    return { key, isKnown, windows, left: 0, width };
  });
  const shown = fillSight(days, sight);
  let left = 0;
  for (const day of days) {
    day.left = left;
    left += day.width;
  }
  return { days, start: shown?.left };
}

/** Widens the days that fit into sight until they fill it, so that each of them shows whole. Gives the first one. */
function fillSight<Day extends { key: string; width: number }>(days: readonly Day[], { day, room }: Sight) {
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
  // Beside a day that shows alone, a part of the next one says that there are more.
  if (shown.length > 1) for (const each of shown) each.width += spare / shown.length;
  return shown[0];
}

type TimelineDay = ReturnType<typeof layOutDays>['days'][number];

/** The labels of a day's hours: every sixth, where there is room for it. */
export const hourMarks = ({ windows }: TimelineDay) =>
  windows.flatMap(({ from, to, before }) =>
    [0, 6, 12, 18]
      .filter(hour => hour >= from && hour + 3 <= to)
      .map(hour => ({ hour, left: (before + hour - from) * HOUR_WIDTH })),
  );

/** A time between two windows lies where the next one begins. */
function placeIn({ key, windows, left }: TimelineDay, time: number) {
  const hour = (time - Date.parse(key)) / HOUR;
  const window = windows.find(({ to }) => hour <= to) ?? windows.at(-1);
  if (!window) return left;
  const { from, to, before } = window;
  return left + (before + Math.min(Math.max(hour - from, 0), to - from)) * HOUR_WIDTH;
}

/**
 * The strip of a period: its days, and a row for each cashier, with as many lanes as sessions lie side by side. Moved
 * to its start, it shows whole days.
 */
export function layOutTimeline(
  shifts: readonly Shift[],
  period: StatsPeriod,
  now: string,
  sight: Sight = { day: undefined, room: 0 },
) {
  const keys = buildTimelineDays(period);
  const first = Date.parse(keys[0] ?? period.startDate);
  const last = first + keys.length * DAY - 1;
  const stays = shifts
    .map(shift => ({
      shift,
      start: Math.max(readClock(shift.opened_at), first),
      end: Math.min(readClock(shift.closed_at ?? now), last),
    }))
    .filter(({ start, end }) => start <= end)
    .toSorted((a, b) => a.start - b.start);
  const { days, start } = layOutDays(period, stays, sight);
  const placeOf = (time: number) => {
    const day = days[Math.floor((time - first) / DAY)];
    return day ? placeIn(day, time) : 0;
  };
  let top = 12;
  const rows = [...Map.groupBy(stays, ({ shift }) => shift.user_id)].map(([user_id, own]) => {
    const bars = layOutBars(own, placeOf);
    const height = Math.max(...bars.map(bar => bar.top)) + BAR_HEIGHT;
    const row = { user_id, name: own[0]?.shift.user_name, top, height, bars };
    top += height + ROW_GAP;
    return row;
  });
  const width = days.reduce((sum, day) => sum + day.width, 0);
  return { days, rows, width, height: top - ROW_GAP + 14, start };
}

/** Each bar takes the first lane that is free by then. */
function layOutBars(stays: readonly Stay[], placeOf: (time: number) => number) {
  const freeFrom: number[] = [];
  return stays.map(({ shift, start, end }) => {
    const left = Math.max(placeOf(start), 4);
    const width = Math.max(placeOf(end) - left, BAR_WIDTH);
    const free = freeFrom.findIndex(from => from <= left);
    const lane = free < 0 ? freeFrom.length : free;
    freeFrom[lane] = left + width + GAP;
    return { shift, left, width, top: lane * (BAR_HEIGHT + GAP) };
  });
}
