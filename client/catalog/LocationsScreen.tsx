import { MapPin } from 'lucide-react';
import { useList } from '../shell/records/lists.ts';
import { RecordsScreen, recordTexts } from '../shell/records/RecordsScreen.tsx';
import { useTimestampDetails } from '../shell/records/useTimestampDetails.ts';
import { useRights } from '../shell/session/rights.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import type { Location } from './catalogTypes.ts';
import { LocationModal } from './LocationModal.tsx';

export default function LocationsScreen() {
  const { t } = useTexts();
  const timesOf = useTimestampDetails();
  const addressOf = ({ address }: Location) => address || t('fallback.noAddress');
  const phoneOf = ({ phone }: Location) => phone || t('fallback.noPhone');
  return (
    <RecordsScreen<Location>
      list={useList('/locations', { parameters: { sortBy: 'location_id' } })}
      idOf={location => location.location_id}
      icon={MapPin}
      rights={useRights('locations')}
      texts={{
        ...recordTexts(t, 'locations'),
        name: t('locations.locationName'),
        add: t('locations.addLocation'),
        view: t('locations.viewLocation'),
        empty: t('locations.noLocations'),
        emptySearch: t('locations.noLocationsSearch'),
        notFound: t('errorMessages.locationNotFound'),
      }}
      columns={[
        { title: t('locations.address'), cell: addressOf },
        { title: t('common.phone'), place: 'detail', text: 'code', cell: phoneOf },
      ]}
      detailsOf={location => [
        [t('fallback.locationName'), location.name],
        [t('locations.address'), addressOf(location)],
        [t('common.phone'), phoneOf(location)],
        [t('fallback.company'), location.company?.name],
        ...timesOf(location),
      ]}
      editor={(location, close) => <LocationModal id={location?.location_id} onClose={close} />}
    />
  );
}
