import { keepPreviousData } from '@tanstack/react-query';
import { useChoices } from '../../shell/records/choices.ts';
import { withQuery } from '../../shell/records/lists.ts';
import { useApiQuery } from '../../shell/records/useApiQuery.ts';
import { usePermissions } from '../../shell/session/permissions.ts';
import { useSession } from '../../shell/session/session.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Options } from '../../shell/ui/Field.tsx';
import { usePersistentState } from '../../shell/usePersistentState.ts';
import type { ReportName } from './reports.ts';

const ALL_LOCATIONS = 'all';

/** Complete report on all locations or on one. The device stores the selected location per screen. */
export function useLocationReport<Entry, Row>(
  name: ReportName,
  rowsOf: (entries: Entry[]) => Row[],
  screen: string = name,
) {
  const { t } = useTexts();
  const { hasPermission } = usePermissions();
  const company_id = useSession()?.user.company_id;
  const mayChoose = hasPermission('locations', 'read');
  const locations = useChoices<{ location_id: number; name: string }>('/locations', { enabled: mayChoose });
  const [storedLocation, choose] = usePersistentState(`reports:${screen}:location`, ALL_LOCATIONS);
  // Only a location that the user can select filters the report. Until the list is read, the stored one has no name.
  const unnamed = { location_id: Number(storedLocation), name: t('scope.points', { count: 1 }) };
  const places = locations.data ?? (mayChoose && storedLocation !== ALL_LOCATIONS ? [unnamed] : []);
  const chosen = places.find(({ location_id }) => String(location_id) === storedLocation);
  const location_id = chosen?.location_id;
  const path = `/reports/${name}`;
  const query = useApiQuery(withQuery(path, { company_id, location_id }), {
    select: rowsOf,
    placeholderData: keepPreviousData,
  });
  return {
    name,
    query,
    location_id,
    /** Name of the selected location. */
    place: chosen?.name,
    tools: (
      <select
        className="input"
        aria-label={t('reports.location')}
        value={location_id ?? ALL_LOCATIONS}
        onChange={({ target }) => choose(target.value)}
      >
        <option value={ALL_LOCATIONS}>{t('reports.allLocations')}</option>
        <Options of={places.map(({ location_id, name }) => [location_id, name])} />
      </select>
    ),
  };
}

export type LocationReport<Row> = ReturnType<typeof useLocationReport<never, Row>>;
