import { MapPin } from 'lucide-react';
import { RecordsScreen } from '../shell/RecordsScreen.tsx';
import type { Location } from '../shell/records.ts';
import { useRights } from '../shell/rights.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { DetailsDialog } from '../shell/ui/DetailsDialog.tsx';
import { LocationModal } from './LocationModal.tsx';

export default function LocationsScreen() {
  const { t } = useTexts();
  const textOf = (text: string | null | undefined) => text || t('common.notAvailable');
  return (
    <RecordsScreen<Location>
      path="/locations"
      idOf={location => location.location_id}
      sortBy="location_id"
      icon={MapPin}
      rights={useRights('locations')}
      columns={[
        {
          title: t('stockMovements.location'),
          place: 'item-cell',
          cell: ({ name }) => <strong>{name}</strong>,
        },
        { title: t('contacts.address'), cell: ({ address }) => textOf(address) },
        { title: t('contacts.phone'), place: 'detail', cell: ({ phone }) => textOf(phone) },
      ]}
      texts={{
        title: t('locations.title'),
        noun: t('navigation.locations'),
        search: t('locations.searchPlaceholder'),
        add: t('modals.location.titleAdd'),
        empty: t('locations.none'),
        emptyNote: t('locations.emptyNote'),
        remove: t('locations.deleteConfirmTitle'),
        removeNote: name => t('products.deleteConfirmDesc', { name }),
        removed: t('locations.deleteSuccess'),
      }}
      editor={(location, close) => <LocationModal id={location?.location_id} onClose={close} />}
      viewer={(location, close) => (
        <DetailsDialog
          title={location.name}
          onClose={close}
          details={[
            [t('contacts.address'), textOf(location.address)],
            [t('contacts.phone'), textOf(location.phone)],
          ]}
        />
      )}
    />
  );
}
