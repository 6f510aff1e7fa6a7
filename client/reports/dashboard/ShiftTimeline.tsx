import { CalendarDays } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { classes } from '../../shell/ui/classes.ts';
import { Empty } from '../../shell/ui/Signs.tsx';
import type { DashboardStats, Shift } from './stats.ts';
import { gapMarks, hourMarks, layOutTimeline } from './timelineLayout.ts';
import { useShopTimeFormat } from './useShopTimeFormat.ts';

interface ShiftTimelineProps {
  stats: DashboardStats;
  selectedDay: string | undefined;
  selectedShift: Shift | undefined;
  onSelectDay: (day: string) => void;
  onSelectShift: (shift: Shift) => void;
}

/** Timeline of the register sessions, with a row for each cashier. */
export function ShiftTimeline({ stats, selectedDay, onSelectDay, ...more }: ShiftTimelineProps) {
  const { t } = useTexts();
  const { writeDay } = useShopTimeFormat();
  const { timeline, setTimeline, visibleWidth } = useVisibleWidth();
  const { shiftTimeline, period, now } = stats;
  const viewport = { day: selectedDay, room: visibleWidth };
  const { days, rows, width, height, start } = layOutTimeline(shiftTimeline, period, now, viewport);
  const selected = days.find(({ key }) => key === selectedDay);
  const row = rows.find(({ user_id }) => user_id === more.selectedShift?.user_id);
  // biome-ignore lint/correctness/useExhaustiveDependencies: selecting a session must not scroll the timeline
  useEffect(() => {
    timeline?.scrollTo({ left: start, top: (row?.top ?? 0) - timeline.clientHeight / 2 });
  }, [timeline, start, selectedDay]);

  if (rows.length === 0) return <Empty icon={CalendarDays} title={t('dashboard.noShifts')} />;
  return (
    <section className="time-strip" ref={setTimeline} aria-label={t('dashboard.timeline')}>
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
              <GapLines day={day} />
            </button>
          ))}
        </div>
        <div className="track" style={{ height }}>
          {days.map(day => (
            // For keyboards and screen readers, the heading of the day does the same.
            <button
              key={day.key}
              type="button"
              tabIndex={-1}
              aria-hidden
              className={classes('day', day === selected && 'selected', !day.isKnown && 'unknown')}
              style={{ left: day.left, width: day.width }}
              onClick={() => onSelectDay(day.key)}
            >
              <GapLines day={day} />
            </button>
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

/** Dashed lines where the timeline leaves out hours. */
const GapLines = ({ day }: { day: Parameters<typeof gapMarks>[0] }) =>
  gapMarks(day).map(left => <span key={left} className="gap" style={{ left }} />);

interface ShiftBarProps extends Pick<ShiftTimelineProps, 'selectedShift' | 'onSelectShift'> {
  shift: Shift;
  place: { left: number; top: number; width: number };
}

function ShiftBar({ shift, place, selectedShift, onSelectShift }: ShiftBarProps) {
  const { t } = useTexts();
  const money = useMoney();
  const { writeTime } = useShopTimeFormat();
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
      {/* The amount comes first: at the edge of the screen, only the label is cut off. */}
      <span className="one-line">
        <strong>{money(shift.total_profit)}</strong> {t('dashboard.profit')}
      </span>
    </button>
  );
}

/** Visible width of the timeline, without the fixed column of names. */
function useVisibleWidth() {
  const [timeline, setTimeline] = useState<HTMLElement | null>(null);
  const [visibleWidth, setVisibleWidth] = useState(0);
  useEffect(() => {
    if (!timeline) return;
    const names = timeline.firstElementChild;
    const observer = new ResizeObserver(() =>
      setVisibleWidth(timeline.clientWidth - (names?.clientWidth ?? 0)),
    );
    observer.observe(timeline);
    return () => observer.disconnect();
  }, [timeline]);
  return { timeline, setTimeline, visibleWidth };
}
