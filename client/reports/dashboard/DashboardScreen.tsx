import { useState } from 'react';
import type { Translate } from '../../shell/texts/translator.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Badge } from '../../shell/ui/Signs.tsx';
import { SectionHead } from '../frame/SectionHead.tsx';
import { PeriodCard } from '../period/PeriodCard.tsx';
import { type PeriodFilter, periodParameters } from '../period/period.ts';
import { useScope } from '../scope/useScope.ts';
import { ChosenShift } from './ChosenShift.tsx';
import { DashboardPlaceholder, OutdatedFiguresNotice } from './DashboardPlaceholder.tsx';
import { DashboardKpiCards, Overview } from './Overview.tsx';
import { Rankings, TopProducts } from './Rankings.tsx';
import { ShiftTimeline } from './ShiftTimeline.tsx';
import { StartGuide } from './StartGuide.tsx';
import { type DashboardStats, type StatsPeriod, useShiftStats, useStats } from './stats.ts';
import { useChosenShift } from './useChosenShift.ts';
import './dashboard.css';

/** Sales and profit of a period, by place and by register session. */
export default function DashboardScreen() {
  const { t } = useTexts();
  const scope = useScope('dashboard:scope');
  const [filter, setFilter] = useState<PeriodFilter>({ mode: 'day' });
  // Keeps the previous figures until new ones arrive. `stats.period` is the period that they cover.
  const [stats, setStats] = useState<DashboardStats>();
  const today = stats?.now.slice(0, 10);
  const asked = { ...periodParameters(filter, today), ...scope.parameters };
  const reading = useStats(asked, scope.isReady);
  if (reading.data && reading.data !== stats) setStats(reading.data);
  const { day, shift, chooseDay, chooseShift, choosePeriod } = useChosenShift(stats);
  const sessionId = shift?.session_id;
  const isCurrent = reading.data === stats;
  const shiftReading = useShiftStats({ ...asked, sessionId }, Boolean(shift) && isCurrent);
  const ofShift = shift && shiftReading.data;

  if (!stats) return <DashboardPlaceholder reading={scope.isReady ? reading : scope.lists} />;
  const caption = captionOf(stats.period, t);
  const { locations, terminals } = scope.places;
  // A stored selection is shown even if the places could not be read.
  const hasPlaces = scope.count > 0 || locations.length > 1 || terminals.length > 1;
  // With a single day as the period, the adjacent days have no data yet and become the new period.
  const openDay = (next: string) =>
    stats.period.type === 'day' ? setFilter({ ...filter, mode: 'day', day: next }) : chooseDay(next);
  return (
    <div className="dashboard" aria-busy={!isCurrent && !reading.error}>
      {stats.totalOrders === 0 && <StartGuide />}
      <Overview stats={stats} caption={caption} scope={hasPlaces ? scope : undefined} />
      <PeriodCard filter={filter} today={stats.now.slice(0, 10)} onChange={setFilter} />
      {reading.error && <OutdatedFiguresNotice reading={reading} since={stats.now} />}
      <DashboardKpiCards stats={stats} />
      <section className="card timeline">
        <SectionHead title={t('dashboard.timeline')} note={t(`dashboard.timelineOf.${stats.period.type}`)}>
          <Badge>{caption}</Badge>
        </SectionHead>
        <ShiftTimeline
          stats={stats}
          selectedDay={day}
          selectedShift={shift}
          onSelectDay={openDay}
          onSelectShift={chooseShift}
        />
      </section>
      <TopProducts products={stats.topProducts} />
      {shift && <ChosenShift shift={shift} onShowPeriod={choosePeriod} />}
      <Rankings
        methods={ofShift?.shiftSalesByPaymentMethod ?? stats.salesByPaymentMethod}
        cashiers={ofShift?.shiftSalesByCashier ?? stats.salesByCashier}
        caption={ofShift ? t('dashboard.shift', { session: sessionId }) : caption}
        isOfShift={ofShift !== undefined}
      />
    </div>
  );
}

function captionOf({ type, startDate, endDate }: StatsPeriod, t: Translate) {
  if (type === 'month') return startDate.slice(0, 7);
  return type === 'day' ? startDate : t('period.fromTo', { from: startDate, to: endDate });
}
