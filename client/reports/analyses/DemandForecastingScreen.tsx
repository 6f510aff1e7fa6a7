import { useTexts } from '../../shell/texts/useTexts.ts';
import { Badge } from '../../shell/ui/Signs.tsx';
import { formatNumber, formatUngrouped } from '../../shell/values/formatNumber.ts';
import { AnalysisScreen } from './AnalysisScreen.tsx';
import { formatDecimal, formatInteger } from './numbers.ts';
import { ProductCell, productAnalysisProps } from './ProductCell.tsx';
import type { AnalysisRows } from './results.ts';

const CONFIDENCE_TONES = { HIGH: 'good', MEDIUM: 'warn', LOW: undefined } as const;
const RISK_TONES = { STOCKOUT_RISK: 'bad', OVERSTOCK_RISK: 'warn', OK: 'good' } as const;

export default function DemandForecastingScreen() {
  const { t } = useTexts();
  return (
    <AnalysisScreen
      {...productAnalysisProps}
      name="demandForecasting"
      path="/forecast"
      figuresOf={({ summary }) => [
        ['productsAnalyzed', String(summary.total_products_analyzed)],
        ['stockoutRisk', String(summary.products_with_stockout_risk), 'bad'],
        ['overstockRisk', String(summary.products_with_overstock_risk), 'warn'],
      ]}
      rowsOf={({ forecasts }) => forecasts}
      columns={[
        {
          title: 'product',
          place: 'item-cell',
          cell: forecast => (
            <ProductCell product={forecast}>
              <ForecastPeriods forecast={forecast} />
            </ProductCell>
          ),
        },
        {
          title: 'current',
          isAmount: true,
          isSpare: true,
          cell: row => formatInteger(row.current_inventory),
        },
        { title: 'available', isAmount: true, cell: row => formatInteger(row.available_inventory) },
        { title: 'forecastPeriods', cell: forecast => <ForecastPeriods forecast={forecast} /> },
        {
          title: 'confidence',
          cell: ({ confidence }) =>
            confidence && (
              <Badge tone={CONFIDENCE_TONES[confidence]}>
                {t(`ai.demandForecasting.confidence.${confidence}`)}
              </Badge>
            ),
        },
        {
          title: 'risk',
          place: 'detail',
          cell: ({ risk_indicators }) => {
            const risk = risk_indicators[0] ?? 'OK';
            return <Badge tone={RISK_TONES[risk]}>{t(`ai.demandForecasting.risks.${risk}`)}</Badge>;
          },
        },
        { title: 'daysInventory', isAmount: true, cell: row => formatInteger(row.days_of_inventory) },
        {
          title: 'reorderQty',
          place: 'figure',
          isAmount: true,
          // Not rounded: of a measured product, less than one unit may be missing.
          cell: ({ recommended_reorder_quantity: quantity }) =>
            quantity === null ? '-' : formatNumber(quantity),
        },
        {
          title: 'reorderPoint',
          isAmount: true,
          isSpare: true,
          cell: row => formatInteger(row.reorder_point),
        },
        {
          title: 'avgMonthly',
          isAmount: true,
          isSpare: true,
          cell: row => formatUngrouped(Math.round(row.historical_avg_monthly_sales)),
        },
      ]}
    />
  );
}

/** Predicted quantities for the next 30, 60 and 90 days, with daily averages. */
function ForecastPeriods({ forecast }: { forecast: AnalysisRows['demandForecasting'] }) {
  const { t } = useTexts();
  const periods = [
    [t('ai.demandForecasting.forecastDays.short30'), forecast.forecast_30_days],
    [t('ai.demandForecasting.forecastDays.short60'), forecast.forecast_60_days],
    [t('ai.demandForecasting.forecastDays.short90'), forecast.forecast_90_days],
  ] as const;
  return (
    <dl className="periods">
      {periods.map(([name, { daily_average, predicted_quantity }]) => (
        <div key={name}>
          <dt>
            <Badge>{name}</Badge>
          </dt>
          <dd className="note not-phone spare">
            {t('ai.demandForecasting.avgPerDay')}: {formatDecimal(daily_average, 2)}
          </dd>
          <dd>{formatInteger(predicted_quantity)}</dd>
        </div>
      ))}
    </dl>
  );
}
