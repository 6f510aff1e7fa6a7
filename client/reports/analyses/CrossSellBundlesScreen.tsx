import { useDate } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Badge } from '../../shell/ui/Signs.tsx';
import { AnalysisScreen } from './AnalysisScreen.tsx';
import { namedFigure } from './cells.tsx';
import { writeShare, writeWhole } from './numbers.ts';
import { type Offer, offersOf } from './offers.ts';
import type { CrossSell } from './records.ts';

export default function CrossSellBundlesScreen() {
  const { t } = useTexts();
  const writeDate = useDate();
  return (
    <AnalysisScreen<CrossSell, Offer>
      path="/cross-sell"
      texts={{
        title: t('ai.crossSell.title'),
        preparing: t('ai.crossSell.splashSubtext'),
        search: t('ai.crossSell.searchPlaceholder'),
        noun: 'bundles',
        empty: t('ai.crossSell.empty'),
      }}
      figuresOf={({ suggestions, bundles, generated_at }) => [
        { label: t('ai.crossSell.metrics.suggestions'), value: writeWhole(suggestions.length) },
        { label: t('ai.crossSell.metrics.bundles'), value: writeWhole(bundles.length) },
        {
          label: t('ai.crossSell.metrics.generatedAt'),
          value: writeDate(generated_at),
        },
      ]}
      rowsOf={offersOf}
      keyOf={({ key }) => key}
      searchedIn={({ label }) => [label]}
      columns={[
        {
          title: t('ai.crossSell.headers.suggestionOrBundle'),
          place: 'item-cell',
          cell: ({ isBundle, label, products }) => (
            <>
              <Badge tone={isBundle ? 'brand' : undefined}>
                {t(isBundle ? 'ai.crossSell.labels.bundle' : 'ai.crossSell.labels.xsell')}
              </Badge>
              <p>{label || '-'}</p>
              <p className="note phone-only">{products}</p>
            </>
          ),
        },
        { title: t('ai.crossSell.headers.products'), cell: ({ products }) => products },
        {
          title: t('ai.crossSell.headers.affinity'),
          isAmount: true,
          cell: ({ affinity }) => writeShare(affinity),
        },
        {
          title: t('ai.crossSell.headers.aovLift'),
          place: 'figure',
          isAmount: true,
          cell: ({ lift }) => namedFigure(t('ai.crossSell.headers.aovLift'), writeShare(lift)),
        },
      ]}
    />
  );
}
