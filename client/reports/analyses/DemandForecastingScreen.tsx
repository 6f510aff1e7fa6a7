import { useTexts } from '../../shell/texts/useTexts.ts';
import type { Tone } from '../../shell/ui/classes.ts';
import { Badge } from '../../shell/ui/Signs.tsx';
import { AnalysisScreen } from './AnalysisScreen.tsx';
import { namedFigure, productColumn, productSearch } from './cells.tsx';
import { writeNumber, writeWhole } from './numbers.ts';
import type { DemandForecast, Forecast } from './records.ts';

const CONFIDENCE_TONES = { HIGH: 'good', MEDIUM: 'warn', LOW: undefined } as const;
const RISK_TONES = { STOCKOUT_RISK: 'bad', OVERSTOCK_RISK: 'warn', OK: 'good' } satisfies Record<
  string,
  Tone
>;

export default function DemandForecastingScreen() {
  const { t } = useTexts();
  const riskOf = ({ risk_indicators }: Forecast) => {
    const risk = risk_indicators[0] ?? 'OK';
    return <Badge tone={RISK_TONES[risk]}>{t(`ai.demandForecasting.risks.${risk}`)}</Badge>;
  };
  return (
    <AnalysisScreen<DemandForecast, Forecast>
      path="/forecast"
      texts={{
        title: t('ai.demandForecasting.title'),
        preparing: t('ai.demandForecasting.splashSubtext'),
        search: t('ai.common.searchPlaceholder'),
        noun: 'products',
        empty: t('ai.demandForecasting.empty'),
      }}
      figuresOf={({ summary }) => [
        {
          label: t('ai.demandForecasting.metrics.productsAnalyzed'),
          value: String(summary.total_products_analyzed),
        },
        {
          label: t('ai.demandForecasting.metrics.stockoutRisk'),
          value: String(summary.products_with_stockout_risk),
          tone: 'bad',
        },
        {
          label: t('ai.demandForecasting.metrics.overstockRisk'),
          value: String(summary.products_with_overstock_risk),
          tone: 'warn',
        },
      ]}
      rowsOf={({ forecasts }) => forecasts}
      keyOf={({ product_id }) => product_id}
      searchedIn={productSearch}
      columns={[
        productColumn(t('ai.demandForecasting.headers.product'), {
          onPhone: forecast => <Periods forecast={forecast} />,
        }),
        {
          title: t('ai.demandForecasting.headers.current'),
          isAmount: true,
          isSpare: true,
          cell: ({ current_inventory }) => writeWhole(current_inventory),
        },
        {
          title: t('ai.demandForecasting.headers.available'),
          isAmount: true,
          cell: ({ available_inventory }) => writeWhole(available_inventory),
        },
        {
          title: t('ai.demandForecasting.headers.forecastPeriods'),
          cell: forecast => <Periods forecast={forecast} />,
        },
        {
          title: t('ai.demandForecasting.headers.confidence'),
          cell: ({ confidence }) =>
            confidence && (
              <Badge tone={CONFIDENCE_TONES[confidence]}>
                {t(`ai.demandForecasting.confidence.${confidence}`)}
              </Badge>
            ),
        },
        { title: t('ai.demandForecasting.headers.risk'), place: 'detail', cell: riskOf },
        {
          title: t('ai.demandForecasting.headers.daysInventory'),
          isAmount: true,
          cell: ({ days_of_inventory }) => writeWhole(days_of_inventory),
        },
        {
          title: t('ai.demandForecasting.headers.reorderQty'),
          place: 'figure',
          isAmount: true,
          cell: ({ recommended_reorder_quantity }) =>
            namedFigure(
              t('ai.demandForecasting.headers.reorderQty'),
              writeWhole(recommended_reorder_quantity),
            ),
        },
        {
          title: t('ai.demandForecasting.headers.reorderPoint'),
          isAmount: true,
          isSpare: true,
          cell: ({ reorder_point }) => writeWhole(reorder_point),
        },
        {
          title: t('ai.demandForecasting.headers.avgMonthly'),
          isAmount: true,
          isSpare: true,
          cell: ({ historical_avg_monthly_sales }) => writeWhole(historical_avg_monthly_sales),
        },
      ]}
    />
  );
}

/** How much will be sold in one, two and three months, and on each day of them. */
function Periods({ forecast }: { forecast: Forecast }) {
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
          <dd className="note not-phone">
            {t('ai.demandForecasting.avgPerDay')}: {writeNumber(daily_average, 2)}
          </dd>
          <dd>{writeWhole(predicted_quantity)}</dd>
        </div>
      ))}
    </dl>
  );
}
