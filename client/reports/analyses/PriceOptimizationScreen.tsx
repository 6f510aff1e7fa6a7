import { useUnitPrice } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Badge } from '../../shell/ui/Signs.tsx';
import { AnalysisScreen } from './AnalysisScreen.tsx';
import { formatDecimal, formatInteger, formatPercentage } from './numbers.ts';
import { ProductCell, productAnalysisProps } from './ProductCell.tsx';

export default function PriceOptimizationScreen() {
  const { t } = useTexts();
  const writePrice = useUnitPrice();
  return (
    <AnalysisScreen
      {...productAnalysisProps}
      name="priceOptimization"
      path="/price-optimization"
      figuresOf={({ recommendations, summary: { avg_change_pct, underpriced_count } }) => [
        ['recommendations', formatInteger(recommendations.length)],
        [
          'avgRevenueChange',
          formatPercentage(avg_change_pct || null),
          (avg_change_pct ?? 0) > 0 ? 'good' : 'bad',
        ],
        ['underpriced', formatInteger(underpriced_count ?? 0), 'warn'],
      ]}
      rowsOf={({ recommendations }) => recommendations}
      columns={[
        {
          title: 'product',
          place: 'item-cell',
          cell: product => (
            <ProductCell product={product}>
              {t('ai.priceOptimization.headers.currentPrice')}: {writePrice(product.current_price)}
              {product.note && <p>{product.note}</p>}
            </ProductCell>
          ),
        },
        { title: 'currentPrice', isAmount: true, cell: row => writePrice(row.current_price) },
        {
          title: 'recommended',
          place: 'figure',
          isAmount: true,
          cell: ({ recommended_price }) => (
            <span className="advised">{writePrice(recommended_price ?? undefined)}</span>
          ),
        },
        {
          title: 'revenueChange',
          place: 'detail',
          cell: ({ expected_revenue_change_pct }) => (
            <RevenueChangeBadge percent={expected_revenue_change_pct ?? 0} />
          ),
        },
        { title: 'elasticity', isAmount: true, cell: row => formatDecimal(row.elasticity_estimate, 2) },
        { title: 'note', cell: ({ note }) => note ?? '-' },
      ]}
    />
  );
}

function RevenueChangeBadge({ percent }: { percent: number }) {
  if (percent === 0) return <Badge>{formatPercentage(0)}</Badge>;
  const isMore = percent > 0;
  return (
    <Badge tone={isMore ? 'good' : 'bad'}>
      {isMore && '+'}
      {formatPercentage(percent)}
    </Badge>
  );
}
