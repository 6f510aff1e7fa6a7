import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Badge } from '../../shell/ui/Signs.tsx';
import { AnalysisScreen } from './AnalysisScreen.tsx';
import { formatInteger } from './numbers.ts';
import { ProductCell, productAnalysisProps } from './ProductCell.tsx';

export default function SlowMovingInventoryScreen() {
  const { t, wordFor } = useTexts();
  const money = useMoney();
  return (
    <AnalysisScreen
      {...productAnalysisProps}
      name="slowMoving"
      path="/slow-moving"
      figuresOf={({ summary, analysis_days }) => [
        ['alerts', formatInteger(summary.count)],
        ['capitalLocked', money(summary.capital_locked), 'warn'],
        ['analysisPeriod', t('ai.slowMoving.days', { count: formatInteger(analysis_days) })],
      ]}
      rowsOf={({ alerts }) => alerts}
      columns={[
        {
          title: 'product',
          place: 'item-cell',
          cell: product => <ProductCell product={product}>{wordFor(product.action)}</ProductCell>,
        },
        { title: 'available', place: 'figure', isAmount: true, cell: row => formatInteger(row.available) },
        { title: 'daysInventory', isAmount: true, cell: row => formatInteger(row.days_of_inventory) },
        { title: 'daysSinceSale', isAmount: true, cell: row => formatInteger(row.days_since_last_sale) },
        {
          title: 'risk',
          place: 'detail',
          cell: ({ risk }) => (
            <Badge tone={risk === 'DEAD' ? 'bad' : 'warn'}>{t(`ai.slowMoving.risks.${risk}`)}</Badge>
          ),
        },
        { title: 'action', cell: ({ action }) => wordFor(action) },
      ]}
    />
  );
}
