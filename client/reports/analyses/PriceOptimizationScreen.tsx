import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Badge } from '../../shell/ui/Signs.tsx';
import { AnalysisScreen } from './AnalysisScreen.tsx';
import { productColumn, productSearch } from './cells.tsx';
import { writeNumber, writeShare, writeWhole } from './numbers.ts';
import type { PriceAdvice, Recommendation } from './records.ts';

export default function PriceOptimizationScreen() {
  const { t } = useTexts();
  const money = useMoney();
  return (
    <AnalysisScreen<PriceAdvice, Recommendation>
      path="/price-optimization"
      texts={{
        title: t('ai.priceOptimization.title'),
        preparing: t('ai.priceOptimization.splashSubtext'),
        search: t('ai.common.searchPlaceholder'),
        noun: 'products',
        empty: t('ai.priceOptimization.empty'),
      }}
      figuresOf={({ recommendations, summary: { avg_change_pct, underpriced_count } }) => [
        {
          label: t('ai.priceOptimization.metrics.recommendations'),
          value: writeWhole(recommendations.length),
        },
        {
          label: t('ai.priceOptimization.metrics.avgRevenueChange'),
          value: writeShare(avg_change_pct || null),
          tone: (avg_change_pct ?? 0) > 0 ? 'good' : 'bad',
        },
        {
          label: t('ai.priceOptimization.metrics.underpriced'),
          value: writeWhole(underpriced_count ?? 0),
          tone: 'warn',
        },
      ]}
      rowsOf={({ recommendations }) => recommendations}
      keyOf={({ product_id }) => product_id}
      searchedIn={productSearch}
      columns={[
        productColumn(t('ai.priceOptimization.headers.product'), {
          onPhone: ({ current_price, note }) => (
            <>
              {t('ai.priceOptimization.headers.currentPrice')}: {money(current_price)}
              {note && <p>{note}</p>}
            </>
          ),
        }),
        {
          title: t('ai.priceOptimization.headers.currentPrice'),
          isAmount: true,
          cell: ({ current_price }) => money(current_price),
        },
        {
          title: t('ai.priceOptimization.headers.recommended'),
          place: 'figure',
          isAmount: true,
          cell: ({ recommended_price }) => (
            <span className="strong advised">{money(recommended_price ?? undefined)}</span>
          ),
        },
        {
          title: t('ai.priceOptimization.headers.revenueChange'),
          place: 'detail',
          cell: ({ expected_revenue_change_pct }) => <Change percent={expected_revenue_change_pct ?? 0} />,
        },
        {
          title: t('ai.priceOptimization.headers.elasticity'),
          isAmount: true,
          cell: ({ elasticity_estimate }) => writeNumber(elasticity_estimate, 2),
        },
        { title: t('ai.priceOptimization.headers.note'), cell: ({ note }) => note ?? '-' },
      ]}
    />
  );
}

function Change({ percent }: { percent: number }) {
  if (percent === 0) return <Badge>{writeShare(0)}</Badge>;
  const isMore = percent > 0;
  return (
    <Badge tone={isMore ? 'good' : 'bad'}>
      {isMore && '+'}
      {writeShare(percent)}
    </Badge>
  );
}
