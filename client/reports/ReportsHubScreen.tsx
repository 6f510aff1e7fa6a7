import { ChartColumn, type LucideIcon, Table2 } from 'lucide-react';
import { Link } from 'react-router';
import { useTexts } from '../shell/texts/useTexts.ts';
import { CardHead } from '../shell/ui/CardHead.tsx';
import { REPORTS } from './frame/reports.ts';
import './reports.css';

/** Links to each report, as a table and as a chart. */
export default function ReportsHubScreen() {
  const { t } = useTexts();
  return (
    <section className="card">
      <CardHead title={t('reports.title')} />
      <ul className="parted report-doors">
        {Object.entries(REPORTS).map(([path, { icon: Icon, title, hubNote }]) => {
          const reportLink = (to: string, label: string, LinkIcon: LucideIcon) => (
            <Link className="button only-icon" to={to} title={label} aria-label={`${t(title)}: ${label}`}>
              <LinkIcon aria-hidden />
            </Link>
          );
          return (
            <li key={path}>
              <span className="picture brand">
                <Icon aria-hidden />
              </span>
              <div>
                <h2>{t(title)}</h2>
                <p className="note">{t(hubNote)}</p>
              </div>
              <div className="row">
                {reportLink(`/reports/${path}`, t('reports.viewTable'), Table2)}
                {reportLink(`/reports/${path}/chart`, t('reports.viewChart'), ChartColumn)}
              </div>
            </li>
          );
        })}
      </ul>
    </section>
  );
}
