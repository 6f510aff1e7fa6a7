import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Badge } from '../../shell/ui/Signs.tsx';
import { AnalysisScreen } from './AnalysisScreen.tsx';
import { formatInteger, formatPercentage } from './numbers.ts';
import { ProductCell, productAnalysisProps } from './ProductCell.tsx';
import type { AnalysisRows } from './results.ts';

const IMPACT_TONES = { HIGH: 'bad', MEDIUM: 'warn', LOW: 'good' } as const;

export default function StockOutImpactScreen() {
  const { t } = useTexts();
  const money = useMoney();
  return (
    <AnalysisScreen
      {...productAnalysisProps}
      name="stockOutImpact"
      path="/stockout-impact"
      figuresOf={({ summary }) => [
        ['productsAffected', formatInteger(summary.total_products_affected)],
        ['totalLostRevenue', money(summary.total_lost_revenue), 'bad'],
        ['criticalProducts', formatInteger(summary.critical_products_count), 'bad'],
        ['highUrgency', formatInteger(summary.high_urgency_count), 'warn'],
      ]}
      rowsOf={({ impacts }) => impacts}
      columns={[
        {
          title: 'product',
          place: 'item-cell',
          cell: impact => (
            <ProductCell product={impact}>
              {impact.recovery_actions.length > 0 && <RecoveryActions of={impact} />}
            </ProductCell>
          ),
        },
        {
          title: 'lostRevenue',
          place: 'figure',
          isAmount: true,
          cell: ({ lost_revenue }) => money(lost_revenue ?? undefined),
        },
        { title: 'frequency', isAmount: true, cell: row => formatInteger(row.stockout_frequency) },
        { title: 'days', isAmount: true, cell: row => formatInteger(row.stockout_days) },
        {
          title: 'impact',
          place: 'detail',
          cell: ({ customer_impact_score: impact }) =>
            impact && <Badge tone={IMPACT_TONES[impact]}>{t(`ai.stockOutImpact.impacts.${impact}`)}</Badge>,
        },
        {
          title: 'recoveryPotential',
          isAmount: true,
          cell: row => formatPercentage(row.recovery_potential_percentage, decimalsOfPotential),
        },
        { title: 'recoveryActions', cell: impact => <RecoveryActions of={impact} /> },
      ]}
    />
  );
}

function decimalsOfPotential(percent: number) {
  if (percent < 1) return 3;
  return percent < 10 ? 2 : 1;
}

const RecoveryActions = ({ of: { recovery_actions } }: { of: AnalysisRows['stockOutImpact'] }) => (
  <span className="advice">
    {recovery_actions.map(action => (
      <Badge key={action} tone="brand">
        {action}
      </Badge>
    ))}
    {recovery_actions.length === 0 && '-'}
  </span>
);
