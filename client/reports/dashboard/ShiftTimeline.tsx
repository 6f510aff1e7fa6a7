import { CalendarDays } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { classes } from '../../shell/ui/classes.ts';
import { Empty } from '../../shell/ui/Signs.tsx';
import type { DashboardStats, Shift } from './stats.ts';
import { hourMarks, layOutTimeline } from './timeline.ts';
import { useClock } from './useClock.ts';

interface ShiftTimelineProps {
  stats: DashboardStats;
  selectedDay: string | undefined;
  selectedShift: Shift | undefined;
  onSelectDay: (day: string) => void;
  onSelectShift: (shift: Shift) => void;
}

/** Who had a register open when: a row for each cashier on a strip of days. */
export function ShiftTimeline({ stats, selectedDay, onSelectDay, ...more }: ShiftTimelineProps) {
  const { t } = useTexts();
  const { writeDay } = useClock();
  const { strip, setStrip, room } = useRoom();
  const { shiftTimeline, period, now } = stats;
  const sight = { day: selectedDay, room };
  const { days, rows, width, height, start } = layOutTimeline(shiftTimeline, period, now, sight);
  const selected = days.find(({ key }) => key === selectedDay);
  const row = rows.find(({ user_id }) => user_id === more.selectedShift?.user_id);
  // biome-ignore lint/correctness/useExhaustiveDependencies: nothing moves under the finger that presses a session
  useEffect(() => {
    strip?.scrollTo({ left: start, top: (row?.top ?? 0) - strip.clientHeight / 2 });
  }, [strip, start, selectedDay]);

  if (rows.length === 0) return <Empty icon={CalendarDays} title={t('dashboard.noShifts')} />;
  return (
    <section className="time-strip" ref={setStrip} aria-label={t('dashboard.timeline')}>
      <div className="cashiers">
        <span className="note">{t('dashboard.cashier')}</span>
        {rows.map(row => (
          <strong key={row.user_id} title={row.name} style={{ top: row.top, height: row.height }}>
            <span className="two-lines">{row.name}</span>
          </strong>
        ))}
      </div>
      <div style={{ width }}>
        <div className="days">
          {days.map(day => (
            <button
              key={day.key}
              type="button"
              aria-current={day === selected ? 'date' : undefined}
              style={{ width: day.width }}
              onClick={() => onSelectDay(day.key)}
            >
              {writeDay(day.key)}
              {hourMarks(day).map(({ hour, left }) => (
                <small key={hour} aria-hidden style={{ left }}>
                  {String(hour).padStart(2, '0')}:00
                </small>
              ))}
            </button>
          ))}
        </div>
        <div className="track" style={{ height }}>
          {days.map(day => (
            // Keys and screen readers have the heading of the day for this.
            <button
              key={day.key}
              type="button"
              tabIndex={-1}
              aria-hidden
              className={classes('day', day === selected && 'selected', !day.isKnown && 'unknown')}
              style={{ left: day.left, width: day.width }}
              onClick={() => onSelectDay(day.key)}
            />
          ))}
          {rows.flatMap(row =>
            row.bars.map(({ shift, left, top, width }) => (
              <ShiftBar
                key={shift.session_id}
                shift={shift}
                place={{ left, top: row.top + top, width }}
                {...more}
              />
            )),
          )}
        </div>
      </div>
    </section>
  );
}

interface ShiftBarProps extends Pick<ShiftTimelineProps, 'selectedShift' | 'onSelectShift'> {
  shift: Shift;
  place: { left: number; top: number; width: number };
}

function ShiftBar({ shift, place, selectedShift, onSelectShift }: ShiftBarProps) {
  const { t } = useTexts();
  const money = useMoney();
  const { writeTime } = useClock();
  const { opened_at, closed_at } = shift;
  const times = `${writeTime(opened_at)} - ${closed_at ? writeTime(closed_at) : t('dashboard.ongoing')}`;
  return (
    <button
      type="button"
      className={classes('shift', shift.status === 'OPEN' && 'good')}
      aria-pressed={shift.session_id === selectedShift?.session_id}
      title={`${shift.user_name}, ${times}`}
      style={place}
      onClick={() => onSelectShift(shift)}
    >
      <span className="one-line">{times}</span>
      <span className="one-line strong">{money(shift.total_profit)}</span>
    </button>
  );
}

/** How much of the strip shows at once, beside the names that stay. */
function useRoom() {
  const [strip, setStrip] = useState<HTMLElement | null>(null);
  const [room, setRoom] = useState(0);
  useEffect(() => {
    if (!strip) return;
    const names = strip.firstElementChild;
    const observer = new ResizeObserver(() => setRoom(strip.clientWidth - (names?.clientWidth ?? 0)));
    observer.observe(strip);
    return () => observer.disconnect();
  }, [strip]);
  return { strip, setStrip, room };
}
