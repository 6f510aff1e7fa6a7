import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Badge } from '../../shell/ui/Signs.tsx';
import { AnalysisScreen } from './AnalysisScreen.tsx';
import { namedFigure, productColumn, productSearch } from './cells.tsx';
import { writeWhole } from './numbers.ts';
import type { SlowProduct, SlowStock } from './records.ts';

export default function SlowMovingInventoryScreen() {
  const { t, wordFor } = useTexts();
  const money = useMoney();
  return (
    <AnalysisScreen<SlowStock, SlowProduct>
      path="/slow-moving"
      texts={{
        title: t('ai.slowMoving.title'),
        preparing: t('ai.slowMoving.splashSubtext'),
        search: t('ai.common.searchPlaceholder'),
        noun: 'products',
        empty: t('ai.slowMoving.empty'),
      }}
      figuresOf={({ summary, analysis_days }) => [
        { label: t('ai.slowMoving.metrics.alerts'), value: writeWhole(summary.count) },
        {
          label: t('ai.slowMoving.metrics.capitalLocked'),
          value: money(summary.capital_locked),
          tone: 'warn',
        },
        {
          label: t('ai.slowMoving.metrics.analysisPeriod'),
          value: t('ai.slowMoving.days', { count: writeWhole(analysis_days) }),
        },
      ]}
      rowsOf={({ alerts }) => alerts}
      keyOf={({ product_id }) => product_id}
      searchedIn={productSearch}
      columns={[
        productColumn(t('ai.slowMoving.headers.product'), { onPhone: ({ action }) => wordFor(action) }),
        {
          title: t('ai.slowMoving.headers.available'),
          place: 'figure',
          isAmount: true,
          cell: ({ available }) => namedFigure(t('ai.slowMoving.headers.available'), writeWhole(available)),
        },
        {
          title: t('ai.slowMoving.headers.daysInventory'),
          isAmount: true,
          cell: ({ days_of_inventory }) => writeWhole(days_of_inventory),
        },
        {
          title: t('ai.slowMoving.headers.daysSinceSale'),
          isAmount: true,
          cell: ({ days_since_last_sale }) => writeWhole(days_since_last_sale),
        },
        {
          title: t('ai.slowMoving.headers.risk'),
          place: 'detail',
          cell: ({ risk }) => (
            <Badge tone={risk === 'DEAD' ? 'bad' : 'warn'}>{t(`ai.slowMoving.risks.${risk}`)}</Badge>
          ),
        },
        { title: t('ai.slowMoving.headers.action'), cell: ({ action }) => wordFor(action) },
      ]}
    />
  );
}
