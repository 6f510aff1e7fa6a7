import { type LucideIcon, PiggyBank, TrendingUp, Wallet } from 'lucide-react';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Badge } from '../../shell/ui/Signs.tsx';
import { ScopeButton } from '../scope/ScopeButton.tsx';
import type { Scope } from '../scope/useScope.ts';
import type { DashboardStats } from './stats.ts';

interface OverviewProps {
  stats: DashboardStats;
  caption: string;
  /** Places that the figures cover; undefined if the shop has only one. */
  scope: Scope | undefined;
}

export function Overview({ stats, caption, scope }: OverviewProps) {
  const { t } = useTexts();
  const money = useMoney();
  const figures = [
    [t('dashboard.sold'), money(stats.salesAmount)],
    [t('dashboard.profit'), money(stats.profitAmount)],
    [t('dashboard.openRegisters'), stats.openShiftsCount],
  ];
  return (
    <section className="card overview">
      <header className="card-head">
        <div>
          <p className="note">{caption}</p>
          <h1 className="title">{t('dashboard.title')}</h1>
          {scope && <p className="note">{scope.text}</p>}
        </div>
        <div className="beside row">
          {scope && <ScopeButton scope={scope} />}
          <Badge>{t(`dashboard.analysis.${stats.period.type}`)}</Badge>
          {scope && scope.count > 0 && <Badge>{t('scope.filters', { count: scope.count })}</Badge>}
        </div>
      </header>
      <dl className="card-body facts">
        {figures.map(([label, value]) => (
          <div key={label}>
            <dt className="note">{label}</dt>
            <dd className="strong">{value}</dd>
          </div>
        ))}
      </dl>
    </section>
  );
}

export function DashboardKpiCards({ stats }: { stats: DashboardStats }) {
  const { t } = useTexts();
  const money = useMoney();
  const { period, openShiftsCount } = stats;
  const hasOpen = openShiftsCount > 0;
  return (
    <>
      <KpiCard
        icon={TrendingUp}
        title={t(`dashboard.soldIn.${period.type}`)}
        value={money(stats.salesAmount)}
        note={t('dashboard.soldNote')}
      />
      <KpiCard
        icon={PiggyBank}
        title={t(`dashboard.profitIn.${period.type}`)}
        value={money(stats.profitAmount)}
        note={t('dashboard.profitNote')}
      />
      <KpiCard
        icon={Wallet}
        tone={hasOpen ? 'good' : 'brand'}
        title={t('dashboard.openRegisters')}
        value={String(openShiftsCount)}
        note={t(hasOpen ? 'dashboard.someOpen' : 'dashboard.noneOpen')}
      />
    </>
  );
}

interface KpiCardProps {
  icon: LucideIcon;
  tone?: 'brand' | 'good';
  title: string;
  value: string;
  note: string;
}

const KpiCard = ({ icon: Icon, tone = 'brand', title, value, note }: KpiCardProps) => (
  <section className={`card kpi ${tone}`}>
    <h2 className="note">{title}</h2>
    <Icon aria-hidden />
    <p className="value">{value}</p>
    <p className="note">{note}</p>
  </section>
);
