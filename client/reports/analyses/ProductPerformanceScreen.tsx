import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Badge } from '../../shell/ui/Signs.tsx';
import { formatUngrouped } from '../../shell/values/formatNumber.ts';
import { sumBy } from '../frame/reportRows.ts';
import { AnalysisScreen } from './AnalysisScreen.tsx';
import { formatDecimal, formatInteger } from './numbers.ts';
import { ProductCell, productAnalysisProps } from './ProductCell.tsx';

const RATING_TONES = { STAR: 'good', WINNER: 'brand', AVERAGE: 'warn', DUD: undefined } as const;

export default function ProductPerformanceScreen() {
  const { t } = useTexts();
  const money = useMoney();
  return (
    <AnalysisScreen
      {...productAnalysisProps}
      name="productPerformance"
      path="/product-performance"
      figuresOf={({ products, insights }) => [
        ['productsAnalyzed', formatInteger(products.length)],
        ['totalRevenue', money(sumBy(products, ({ revenue }) => revenue)), 'good'],
        ['totalProfit', money(sumBy(products, ({ profit }) => profit)), 'good'],
        [
          'starsDuds',
          `${formatInteger(insights?.star_count ?? 0)} / ${formatInteger(insights?.dud_count ?? 0)}`,
        ],
      ]}
      rowsOf={({ products }) => products}
      columns={[
        {
          title: 'product',
          place: 'item-cell',
          cell: product => (
            <ProductCell
              product={product}
              mark={
                <Badge tone={RATING_TONES[product.star_rating]}>
                  {t(`ai.productPerformance.ratings.${product.star_rating}`)}
                </Badge>
              }
              advice={product.recommendation}
            />
          ),
        },
        { title: 'revenue', place: 'figure', isAmount: true, cell: ({ revenue }) => money(revenue) },
        { title: 'profit', isAmount: true, cell: ({ profit }) => money(profit) },
        {
          title: 'margin',
          place: 'detail',
          isAmount: true,
          cell: ({ margin }) => (
            <>
              <span className="phone-only">{t('ai.productPerformance.headers.margin')} </span>
              {formatDecimal(margin, 2)}%
            </>
          ),
        },
        { title: 'qty', isAmount: true, cell: ({ quantity }) => formatUngrouped(quantity) },
        { title: 'orders', isAmount: true, cell: ({ order_count }) => formatUngrouped(order_count) },
        { title: 'revenuePct', isAmount: true, cell: row => `${formatDecimal(row.revenue_pct, 2)}%` },
        { title: 'velocity', isAmount: true, cell: ({ velocity }) => formatDecimal(velocity, 2) },
      ]}
    />
  );
}
