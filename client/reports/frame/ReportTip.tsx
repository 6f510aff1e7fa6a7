import { useTexts } from '../../shell/texts/useTexts.ts';

interface ReportTipProps {
  name: string;
  facts: readonly (readonly [label: string, value: string | number | undefined])[];
  /** Names that belong to the entry, of which the first few are told. */
  list?: { label: string; names: readonly string[]; most: number };
}

/** What there is to know about a bar. */
export function ReportTip({ name, facts, list }: ReportTipProps) {
  const { t } = useTexts();
  return (
    <>
      <strong>{name}</strong>
      <dl>
        {facts.map(
          ([label, value]) =>
            value !== undefined && (
              <div key={label}>
                <dt>{label}:</dt>
                <dd>{value}</dd>
              </div>
            ),
        )}
      </dl>
      {list && list.names.length > 0 && (
        <div>
          {list.label}:
          <ul>
            {list.names.slice(0, list.most).map(each => (
              <li key={each}>• {each}</li>
            ))}
          </ul>
          {list.names.length > list.most && t('reports.andMore', { count: list.names.length - list.most })}
        </div>
      )}
    </>
  );
}
