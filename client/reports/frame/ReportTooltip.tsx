import type { TextKey } from '../../shell/texts/translator.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { DetailsList } from '../../shell/ui/DetailsList.tsx';

export interface TooltipContents {
  facts: readonly (readonly [label: TextKey, value: string | number | undefined])[];
  /** Names that belong to the entry. At most `maxShown` of them are listed. */
  list?: { label: TextKey; names: readonly string[]; maxShown: number };
}

/** Contents of the tooltip of a bar. */
export function ReportTooltip({ name, facts, list }: TooltipContents & { name: string }) {
  const { t } = useTexts();
  return (
    <>
      <strong>{name}</strong>
      <DetailsList className="facts" details={facts.map(([label, value]) => [`${t(label)}:`, value])} />
      {list && list.names.length > 0 && (
        <div>
          {t(list.label)}:
          <ul>
            {list.names.slice(0, list.maxShown).map(each => (
              <li key={each}>• {each}</li>
            ))}
          </ul>
          {list.names.length > list.maxShown &&
            t('reports.andMore', { count: list.names.length - list.maxShown })}
        </div>
      )}
    </>
  );
}
