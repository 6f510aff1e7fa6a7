import { Truck, Users } from 'lucide-react';
import { RecordsScreen } from '../shell/RecordsScreen.tsx';
import type { Contact } from '../shell/records.ts';
import { useRights } from '../shell/rights.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import type { Column } from '../shell/ui/DataTable.tsx';
import { DetailsDialog } from '../shell/ui/DetailsDialog.tsx';
import { type ContactKind, ContactModal } from './ContactModal.tsx';

export const ClientsScreen = () => <ContactsScreen kind="client" />;
export const SuppliersScreen = () => <ContactsScreen kind="supplier" />;

function ContactsScreen({ kind }: { kind: ContactKind }) {
  const { t } = useTexts();
  const key = `${kind}_id` as const;
  const idOf = (contact: Contact) => contact[key] ?? 0;
  const textOf = (text: string | null) => text || t('common.notAvailable');
  const columns: Column<Contact>[] = [
    { title: t(`modals.${kind}.name`), place: 'item-cell', cell: ({ name }) => <strong>{name}</strong> },
    { title: t('contacts.contactPerson'), isSpare: true, cell: row => textOf(row.contact_name) },
    { title: t('contacts.email'), cell: row => textOf(row.email) },
    { title: t('contacts.phone'), place: 'detail', cell: row => textOf(row.phone) },
  ];
  return (
    <RecordsScreen<Contact>
      key={kind}
      path={`/${kind}s`}
      idOf={idOf}
      sortBy={key}
      icon={kind === 'client' ? Users : Truck}
      rights={useRights(`${kind}s`)}
      columns={columns}
      texts={{
        title: t(`${kind}s.title`),
        noun: t(`navigation.${kind}s`),
        search: t(`${kind}s.searchPlaceholder`),
        add: t(`modals.${kind}.titleAdd`),
        empty: t(`${kind}s.none`),
        emptyNote: t(`${kind}s.emptyNote`),
        remove: t(`${kind}s.deleteConfirmTitle`),
        removeNote: name => t('products.deleteConfirmDesc', { name }),
        removed: t(`${kind}s.deleteSuccess`),
      }}
      editor={(contact, close) => <ContactModal kind={kind} id={contact && idOf(contact)} onClose={close} />}
      viewer={(contact, close) => (
        <DetailsDialog
          title={contact.name}
          onClose={close}
          details={[
            [t('contacts.contactPerson'), textOf(contact.contact_name)],
            [t('contacts.email'), textOf(contact.email)],
            [t('contacts.phone'), textOf(contact.phone)],
            [t('contacts.address'), textOf(contact.address)],
          ]}
        />
      )}
    />
  );
}
