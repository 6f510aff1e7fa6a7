import type { TextKey } from '../../shell/texts/translator.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { DetailsList } from '../../shell/ui/DetailsList.tsx';

export interface TooltipContents {
  facts: readonly (readonly [label: TextKey, value: string | number | undefined])[];
  /** Names that belong to the entry. At most `maxShown` are listed; `count` is their number if some are not given. */
  list?: { label: TextKey; names: readonly string[]; maxShown: number; count?: number };
}

/** Contents of the tooltip of a bar. */
export function ReportTooltip({ name, facts, list }: TooltipContents & { name: string }) {
  const { t } = useTexts();
  const { names = [], maxShown = 0, count = names.length } = list ?? {};
  return (
    <>
      <strong>{name}</strong>
      <DetailsList className="facts" details={facts.map(([label, value]) => [`${t(label)}:`, value])} />
      {list && names.length > 0 && (
        <div>
          {t(list.label)}:
          <ul>
            {names.slice(0, maxShown).map((each, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: two clients can have the same name
              <li key={index}>• {each}</li>
            ))}
          </ul>
          {count > maxShown && t('reports.andMore', { count: count - maxShown })}
        </div>
      )}
    </>
  );
}
