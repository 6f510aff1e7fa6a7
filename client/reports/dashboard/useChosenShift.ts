import { useState } from 'react';
import type { DashboardStats, Shift } from './stats.ts';

/** Selected day and register session. By default, the current day and its open session. */
export function useChosenShift(stats: DashboardStats | undefined) {
  // `session: null` selects the whole period instead of a session.
  const [choice, choose] = useState<{ day?: string; session?: number | null }>({});
  const day = stats && dayOf(stats, choice.day);
  const ofDay = stats?.shiftTimeline.filter(
    ({ opened_at, closed_at }) =>
      day && opened_at.slice(0, 10) <= day && (closed_at ?? stats.now).slice(0, 10) >= day,
  );
  const shift =
    choice.session === null && choice.day === day
      ? undefined
      : (ofDay?.find(({ session_id }) => session_id === choice.session) ??
        ofDay?.find(({ status }) => status === 'OPEN') ??
        ofDay?.[0]);
  const choosePeriod = () => choose({ ...(day && { day }), session: null });
  return {
    day,
    shift,
    choosePeriod,
    chooseDay: (next: string) => choose({ day: next }),
    /** Selecting the same session again deselects it, and shows the whole period. */
    chooseShift: ({ session_id, opened_at }: Shift) =>
      session_id === shift?.session_id
        ? choosePeriod()
        : choose({ day: opened_at.slice(0, 10), session: session_id }),
  };
}

function dayOf({ period, now, shiftTimeline }: DashboardStats, chosen: string | undefined) {
  const { startDate, endDate } = period;
  const wanted = [chosen, now.slice(0, 10), shiftTimeline.at(-1)?.opened_at.slice(0, 10)];
  return wanted.find(day => day && day >= startDate && day <= endDate) ?? endDate;
}
