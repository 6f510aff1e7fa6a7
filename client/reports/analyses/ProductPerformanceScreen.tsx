import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Badge } from '../../shell/ui/Signs.tsx';
import { formatQuantity } from '../../shell/values/formatting.ts';
import { AnalysisScreen } from './AnalysisScreen.tsx';
import { productColumn, productSearch } from './cells.tsx';
import { writeNumber, writeWhole } from './numbers.ts';
import type { Performance, RatedProduct } from './records.ts';

const RATING_TONES = { STAR: 'good', WINNER: 'brand', AVERAGE: 'warn', DUD: undefined } as const;

export default function ProductPerformanceScreen() {
  const { t } = useTexts();
  const money = useMoney();
  const sum = (products: readonly RatedProduct[], name: 'revenue' | 'profit') =>
    products.reduce((total, product) => total + product[name], 0);
  return (
    <AnalysisScreen<Performance, RatedProduct>
      path="/product-performance"
      texts={{
        title: t('ai.productPerformance.title'),
        preparing: t('ai.productPerformance.splashSubtext'),
        search: t('ai.common.searchPlaceholder'),
        noun: 'products',
        empty: t('ai.productPerformance.empty'),
      }}
      figuresOf={({ products, insights }) => [
        { label: t('ai.productPerformance.metrics.productsAnalyzed'), value: writeWhole(products.length) },
        {
          label: t('ai.productPerformance.metrics.totalRevenue'),
          value: money(sum(products, 'revenue')),
          tone: 'good',
        },
        {
          label: t('ai.productPerformance.metrics.totalProfit'),
          value: money(sum(products, 'profit')),
          tone: 'good',
        },
        {
          label: t('ai.productPerformance.metrics.starsDuds'),
          value: `${writeWhole(insights?.star_count ?? 0)} / ${writeWhole(insights?.dud_count ?? 0)}`,
        },
      ]}
      rowsOf={({ products }) => products}
      keyOf={({ product_id }) => product_id}
      searchedIn={productSearch}
      columns={[
        productColumn(t('ai.productPerformance.headers.product'), {
          markOf: ({ star_rating }) => (
            <Badge tone={RATING_TONES[star_rating]}>
              {t(`ai.productPerformance.ratings.${star_rating}`)}
            </Badge>
          ),
          adviceOf: ({ recommendation }) => recommendation,
        }),
        {
          title: t('ai.productPerformance.headers.revenue'),
          place: 'figure',
          isAmount: true,
          cell: ({ revenue }) => money(revenue),
        },
        {
          title: t('ai.productPerformance.headers.profit'),
          isAmount: true,
          cell: ({ profit }) => money(profit),
        },
        {
          title: t('ai.productPerformance.headers.margin'),
          place: 'detail',
          isAmount: true,
          cell: ({ margin }) => (
            <>
              <span className="phone-only">{t('ai.productPerformance.headers.margin')} </span>
              {writeNumber(margin, 2)}%
            </>
          ),
        },
        {
          title: t('ai.productPerformance.headers.qty'),
          isAmount: true,
          cell: ({ quantity }) => formatQuantity(quantity),
        },
        {
          title: t('ai.productPerformance.headers.orders'),
          isAmount: true,
          cell: ({ order_count }) => formatQuantity(order_count),
        },
        {
          title: t('ai.productPerformance.headers.revenuePct'),
          isAmount: true,
          cell: ({ revenue_pct }) => `${writeNumber(revenue_pct, 2)}%`,
        },
        {
          title: t('ai.productPerformance.headers.velocity'),
          isAmount: true,
          cell: ({ velocity }) => writeNumber(velocity, 2),
        },
      ]}
    />
  );
}
