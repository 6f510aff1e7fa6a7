import { useTexts } from '../../shell/texts/useTexts.ts';
import { Options } from '../../shell/ui/Field.tsx';
import type { LocationReport } from './useLocationReport.ts';

export function LocationChoice({ report }: { report: Omit<LocationReport<never>, 'rows'> }) {
  const { t } = useTexts();
  return (
    <select
      className="input"
      aria-label={t('reports.location')}
      value={report.location}
      onChange={({ target }) => report.choose(target.value)}
    >
      <option value="all">{t('reports.allLocations')}</option>
      <Options of={report.locations.map(({ location_id, name }) => [location_id, name])} />
    </select>
  );
}
