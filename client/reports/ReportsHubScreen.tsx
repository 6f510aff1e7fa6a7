import {
  ArrowLeftRight,
  ChartColumn,
  type LucideIcon,
  Package,
  ShoppingCart,
  Table2,
  TriangleAlert,
} from 'lucide-react';
import { Link } from 'react-router';
import type { TextKey } from '../shell/texts/translator.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import '../shell/ui/lists.css';
import './reports.css';

const REPORTS: readonly [path: string, icon: LucideIcon, title: TextKey, note: TextKey][] = [
  ['selling-report', ShoppingCart, 'reports.sellingReport', 'reports.sellingReportDesc'],
  ['critical-stock-levels', Package, 'reports.criticalStockLevels', 'reports.criticalStockItemsDesc'],
  ['zero-quantity-alerts', TriangleAlert, 'reports.zeroQuantityAlerts', 'reports.zeroQuantityItemsDesc'],
  [
    'supplier-supply-analysis',
    ArrowLeftRight,
    'reports.supplierSupplyAnalysis',
    'reports.supplierDetailsDesc',
  ],
];

/** The way to each report, as a table and as a chart. */
export default function ReportsHubScreen() {
  const { t } = useTexts();
  return (
    <section className="card">
      <div className="list-head">
        <h1 className="title">{t('reports.title')}</h1>
      </div>
      <ul className="parted report-doors">
        {REPORTS.map(([path, Icon, title, note]) => {
          const way = (to: string, label: string, Sign: LucideIcon) => (
            <Link className="button only-icon" to={to} title={label} aria-label={`${t(title)}: ${label}`}>
              <Sign aria-hidden />
            </Link>
          );
          return (
            <li key={path}>
              <span className="picture">
                <Icon aria-hidden />
              </span>
              <div>
                <h2>{t(title)}</h2>
                <p className="note">{t(note)}</p>
              </div>
              <div className="ways">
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
