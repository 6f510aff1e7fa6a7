import { useDate } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Badge } from '../../shell/ui/Signs.tsx';
import { AnalysisScreen } from './AnalysisScreen.tsx';
import { crossSellOffersOf } from './crossSellOffers.ts';
import { formatInteger, formatPercentage } from './numbers.ts';

export default function CrossSellBundlesScreen() {
  const { t } = useTexts();
  const writeDate = useDate();
  return (
    <AnalysisScreen
      name="crossSell"
      path="/cross-sell"
      figuresOf={({ suggestions, bundles, generated_at }) => [
        ['suggestions', formatInteger(suggestions.length)],
        ['bundles', formatInteger(bundles.length)],
        ['generatedAt', writeDate(generated_at)],
      ]}
      rowsOf={crossSellOffersOf}
      keyOf={({ key }) => key}
      search="ai.crossSell.searchPlaceholder"
      searchedIn={({ label }) => [label]}
      noun="bundles"
      columns={[
        {
          title: 'suggestionOrBundle',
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
        { title: 'products', cell: ({ products }) => products },
        { title: 'affinity', isAmount: true, cell: ({ affinity }) => formatPercentage(affinity) },
        { title: 'aovLift', place: 'figure', isAmount: true, cell: ({ lift }) => formatPercentage(lift) },
      ]}
    />
  );
}
