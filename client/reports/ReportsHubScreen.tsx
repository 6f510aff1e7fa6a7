import { ChartColumn, type LucideIcon, Table2 } from 'lucide-react';
import { Link } from 'react-router';
import { useTexts } from '../shell/texts/useTexts.ts';
import { CardHead } from '../shell/ui/CardHead.tsx';
import { REPORTS } from './frame/reports.ts';
import './reports.css';

/** The way to each report, as a table and as a chart. */
export default function ReportsHubScreen() {
  const { t } = useTexts();
  return (
    <section className="card">
      <CardHead title={t('reports.title')} />
      <ul className="parted report-doors">
        {Object.entries(REPORTS).map(([path, { icon: Icon, title, promise }]) => {
          const way = (to: string, label: string, Sign: LucideIcon) => (
            <Link className="button only-icon" to={to} title={label} aria-label={`${t(title)}: ${label}`}>
              <Sign aria-hidden />
            </Link>
          );
          return (
            <li key={path}>
              <span className="picture brand">
                <Icon aria-hidden />
              </span>
              <div>
                <h2>{t(title)}</h2>
                <p className="note">{t(promise)}</p>
              </div>
              <div className="row">
                {way(`/reports/${path}`, t('reports.viewTable'), Table2)}
                {way(`/reports/${path}/chart`, t('reports.viewChart'), ChartColumn)}
              </div>
            </li>
          );
        })}
      </ul>
    </section>
  );
}
