import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Badge } from '../../shell/ui/Signs.tsx';
import { AnalysisScreen } from './AnalysisScreen.tsx';
import { productColumn, productSearch } from './cells.tsx';
import { writeShare, writeWhole } from './numbers.ts';
import type { Impact, StockoutImpact } from './records.ts';

const IMPACT_TONES = { HIGH: 'bad', MEDIUM: 'warn', LOW: 'good' } as const;

export default function StockOutImpactScreen() {
  const { t } = useTexts();
  const money = useMoney();
  return (
    <AnalysisScreen<StockoutImpact, Impact>
      path="/stockout-impact"
      texts={{
        title: t('ai.stockOutImpact.title'),
        preparing: t('ai.stockOutImpact.splashSubtext'),
        search: t('ai.common.searchPlaceholder'),
        noun: 'products',
        empty: t('ai.stockOutImpact.empty'),
      }}
      figuresOf={({ summary }) => [
        {
          label: t('ai.stockOutImpact.metrics.productsAffected'),
          value: writeWhole(summary.total_products_affected),
        },
        {
          label: t('ai.stockOutImpact.metrics.totalLostRevenue'),
          value: money(summary.total_lost_revenue),
          tone: 'bad',
        },
        {
          label: t('ai.stockOutImpact.metrics.criticalProducts'),
          value: writeWhole(summary.critical_products_count),
          tone: 'bad',
        },
        {
          label: t('ai.stockOutImpact.metrics.highUrgency'),
          value: writeWhole(summary.high_urgency_count),
          tone: 'warn',
        },
      ]}
      rowsOf={({ impacts }) => impacts}
      keyOf={({ product_id }) => product_id}
      searchedIn={productSearch}
      columns={[
        productColumn(t('ai.stockOutImpact.headers.product'), {
          onPhone: impact => impact.recovery_actions.length > 0 && <Actions of={impact} />,
        }),
        {
          title: t('ai.stockOutImpact.headers.lostRevenue'),
          place: 'figure',
          isAmount: true,
          cell: ({ lost_revenue }) => <span className="strong">{money(lost_revenue ?? undefined)}</span>,
        },
        {
          title: t('ai.stockOutImpact.headers.frequency'),
          isAmount: true,
          cell: ({ stockout_frequency }) => writeWhole(stockout_frequency),
        },
        {
          title: t('ai.stockOutImpact.headers.days'),
          isAmount: true,
          cell: ({ stockout_days }) => writeWhole(stockout_days),
        },
        {
          title: t('ai.stockOutImpact.headers.impact'),
          place: 'detail',
          cell: ({ customer_impact_score: impact }) =>
            impact && <Badge tone={IMPACT_TONES[impact]}>{t(`ai.stockOutImpact.impacts.${impact}`)}</Badge>,
        },
        {
          title: t('ai.stockOutImpact.headers.recoveryPotential'),
          isAmount: true,
          cell: ({ recovery_potential_percentage }) =>
            writeShare(recovery_potential_percentage, decimalsOfPotential),
        },
        {
          title: t('ai.stockOutImpact.headers.recoveryActions'),
          cell: impact => <Actions of={impact} />,
        },
      ]}
    />
  );
}

function decimalsOfPotential(percent: number) {
  if (percent < 1) return 3;
  return percent < 10 ? 2 : 1;
}

const Actions = ({ of: { recovery_actions } }: { of: Impact }) => (
  <span className="advice">
    {recovery_actions.map(action => (
      <Badge key={action} tone="brand">
        {action}
      </Badge>
    ))}
    {recovery_actions.length === 0 && '-'}
  </span>
);
