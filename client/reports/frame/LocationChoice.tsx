import { useTexts } from '../../shell/texts/useTexts.ts';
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
      {report.locations.map(({ location_id, name }) => (
        <option key={location_id} value={location_id}>
          {name}
        </option>
      ))}
    </select>
  );
}
