import {
  ChartColumn,
  CircleDollarSign,
  type LucideIcon,
  Package,
  ShoppingCart,
  TrendingUp,
  TriangleAlert,
} from 'lucide-react';
import { Link } from 'react-router';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { CardHead } from '../../shell/ui/CardHead.tsx';
import './analyses.css';

const ANALYSES = [
  ['demand-forecasting', 'demandForecasting', TrendingUp],
  ['stock-out-impact', 'stockOutImpact', TriangleAlert],
  ['price-optimization', 'priceOptimization', CircleDollarSign],
  ['product-performance', 'productPerformance', ChartColumn],
  ['slow-moving-inventory', 'slowMoving', Package],
  ['cross-sell-bundles', 'crossSell', ShoppingCart],
] as const satisfies [path: string, texts: string, icon: LucideIcon][];

/** Links to the analyses of sales and stock by the language model. */
export default function AiReportsHubScreen() {
  const { t } = useTexts();
  return (
    <section className="card">
      <CardHead title={t('ai.chat.title')} />
      <ul className="parted analyses">
        {ANALYSES.map(([path, texts, Icon]) => (
          <li key={path}>
            <Link to={`/ai-reports/${path}`}>
              <span className="picture brand">
                <Icon aria-hidden />
              </span>
              <strong>{t(`ai.chat.cards.${texts}.title`)}</strong>
              <span className="note">
                <b>{t('ai.chat.expectedBenefits')}</b> {t(`ai.chat.cards.${texts}.benefits`)}
              </span>
            </Link>
          </li>
        ))}
      </ul>
    </section>
  );
}
