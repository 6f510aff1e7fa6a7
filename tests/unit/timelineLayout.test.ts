import { expect, test } from 'vitest';
import type { Shift } from '../../client/reports/dashboard/stats.ts';
import { gapMarks, layOutTimeline } from '../../client/reports/dashboard/timelineLayout.ts';

const aShift = (opened: string, closed: string | null, more?: Partial<Shift>) =>
  ({
    ...{ user_id: 1, user_name: 'Rosa', opened_at: `2026-03-${opened}:00` },
    ...{ closed_at: closed && `2026-03-${closed}:00`, ...more },
  }) as Shift;
const period = { type: 'range', startDate: '2026-03-10', endDate: '2026-03-11' } as const;

test.each([
  [
    'no hours are drawn in which no register was open',
    [aShift('10 05:00', '10 09:00'), aShift('10 14:00', '10 17:00')],
    [
      [4, 10],
      [13, 18],
    ],
    [6 * 12],
  ],
  [
    'hours that touch are one stretch',
    [aShift('10 08:00', '10 10:00'), aShift('10 11:00', '10 12:00')],
    [[7, 13]],
    [],
  ],
  ['a day without sessions has all its hours', [aShift('11 08:00', '11 10:00')], [[0, 24]], []],
  ['an open session lasts until now', [aShift('10 08:00', null)], [[7, 21]], []],
])('%s', (_, shifts, windows, gaps) => {
  const [day] = layOutTimeline(shifts, period, '2026-03-10 20:00:00').days;
  expect(day?.windows.map(({ from, to }) => [from, to])).toEqual(windows);
  expect(day && gapMarks(day)).toEqual(gaps);
});

test('sessions of one cashier never overlap in the timeline, and one that passes midnight continues on the next day', () => {
  const shifts = [
    aShift('10 22:00', '11 02:00'),
    aShift('10 22:05', '10 22:10'),
    aShift('10 22:00', '10 23:00', { user_id: 2 }),
  ];
  const { days, rows } = layOutTimeline(shifts, period, '2026-03-12 09:00:00');
  expect(rows.map(({ bars }) => bars.map(({ top }) => top))).toEqual([[0, 44], [0]]);
  const night = rows[0]?.bars[0];
  expect((night?.left ?? 0) + (night?.width ?? 0)).toBe((days[1]?.left ?? 0) + 2 * 12);
});

test.each([
  [['10'], { type: 'day', startDate: '2026-03-10', endDate: '2026-03-10' }, 3],
  [['09', '10', '11'], { type: 'range', startDate: '2026-03-08', endDate: '2026-03-12' }, 2],
] as const)('with sessions on %j the days that show are whole', (opened, period, count) => {
  const room = 440;
  const shifts = opened.map(day => aShift(`${day} 08:00`, `${day} 20:00`));
  const sight = { day: '2026-03-10', room };
  const { days, start = 0 } = layOutTimeline(shifts, period, '2026-03-12 09:00:00', sight);
  const shown = days.filter(({ left, width }) => left < start + room - 1 && left + width > start + 1);
  expect(shown).toHaveLength(count);
  expect(shown.map(({ key }) => key)).toContain('2026-03-10');
  expect(shown.reduce((sum, { width }) => sum + width, 0)).toBeCloseTo(room);
});
