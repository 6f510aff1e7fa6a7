import { Truck, Users } from 'lucide-react';
import { useList } from '../shell/records/lists.ts';
import { RecordsScreen, recordTexts } from '../shell/records/RecordsScreen.tsx';
import { useTimes } from '../shell/records/useTimes.ts';
import { useRights } from '../shell/session/rights.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { type ContactKind, ContactModal } from './ContactModal.tsx';
import type { Contact } from './records.ts';

export const ClientsScreen = () => <ContactsScreen key="client" kind="client" />;
export const SuppliersScreen = () => <ContactsScreen key="supplier" kind="supplier" />;

const WORDS = {
  client: {
    icon: Users,
    name: 'clients.clientName',
    add: 'clients.addClient',
    view: 'clients.viewClient',
    empty: 'clients.noClients',
    emptySearch: 'clients.noClientsSearch',
    notFound: 'errorMessages.clientNotFound',
  },
  supplier: {
    icon: Truck,
    name: 'suppliers.supplierName',
    add: 'suppliers.addSupplier',
    view: 'suppliers.viewSupplier',
    empty: 'suppliers.noSuppliers',
    emptySearch: 'suppliers.noSuppliersSearch',
    notFound: 'errorMessages.supplierNotFound',
  },
} as const;

function ContactsScreen({ kind }: { kind: ContactKind }) {
  const { t } = useTexts();
  const timesOf = useTimes();
  const path = `/${kind}s`;
  const key = `${kind}_id` as const;
  const words = WORDS[kind];
  const idOf = (contact: Contact) => contact[key] ?? 0;
  const personOf = ({ contact_name }: Contact) => contact_name || t('fallback.noContactName');
  const emailOf = ({ email }: Contact) => email || t('fallback.noEmail');
  const phoneOf = ({ phone }: Contact) => phone || t('fallback.noPhone');
  return (
    <RecordsScreen<Contact>
      path={path}
      list={useList(path, { parameters: { sortBy: key } })}
      idOf={idOf}
      icon={words.icon}
      rights={useRights(`${kind}s`, { withCashiers: true })}
      texts={{
        ...recordTexts(t, `${kind}s`),
        name: t(words.name),
        add: t(words.add),
        view: t(words.view),
        empty: t(words.empty),
        emptySearch: t(words.emptySearch),
        notFound: t(words.notFound),
      }}
      columns={[
        { title: t(`${kind}s.contact`), isSpare: true, cell: personOf },
        { title: t(`${kind}s.email`), cell: emailOf },
        {
          title: t(`${kind}s.phone`),
          place: 'detail',
          cell: contact => <span className="code">{phoneOf(contact)}</span>,
        },
      ]}
      detailsOf={contact => [
        [t(words.name), contact.name],
        [t('fallback.contactName'), personOf(contact)],
        [t(`${kind}s.email`), emailOf(contact)],
        [t(`${kind}s.phone`), phoneOf(contact)],
        [t('locations.address'), contact.address || t('fallback.noAddress')],
        [t('fallback.company'), contact.company?.name],
        ...(kind === 'supplier' ? timesOf(contact) : []),
      ]}
      editor={(contact, close) => <ContactModal kind={kind} id={contact && idOf(contact)} onClose={close} />}
    />
  );
}
