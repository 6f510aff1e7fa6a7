/*
 * Shows clients or suppliers through one component, which the two exported screens call with their
 * kind. The kind selects the icon and texts from a table, and it also forms the path, the id
 * field, the rights and many text keys. RecordsScreen does the rest with the props it gets.
 */
import { Truck, Users } from 'lucide-react';
import { useList } from '../shell/records/lists.ts';
import { RecordsScreen, recordTexts } from '../shell/records/RecordsScreen.tsx';
import { useTimestampDetails } from '../shell/records/useTimestampDetails.ts';
import { useRights } from '../shell/session/rights.ts';
import type { Translate } from '../shell/texts/translator.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { type ContactKind, ContactModal } from './ContactModal.tsx';
import type { Contact } from './catalogTypes.ts';

export const ClientsScreen = () => <ContactsScreen key="client" kind="client" />;
export const SuppliersScreen = () => <ContactsScreen key="supplier" kind="supplier" />;

const KINDS = {
  client: {
    icon: Users,
    // Takes `t` as an argument because the table is built once, at module load, where no hook can
    // be called.
    textsOf: (t: Translate) => ({
      name: t('clients.clientName'),
      add: t('clients.addClient'),
      view: t('clients.viewClient'),
      empty: t('clients.noClients'),
      emptySearch: t('clients.noClientsSearch'),
      notFound: t('errorMessages.clientNotFound'),
    }),
  },
  supplier: {
    icon: Truck,
    textsOf: (t: Translate) => ({
      name: t('suppliers.supplierName'),
      add: t('suppliers.addSupplier'),
      view: t('suppliers.viewSupplier'),
      empty: t('suppliers.noSuppliers'),
      emptySearch: t('suppliers.noSuppliersSearch'),
      notFound: t('errorMessages.supplierNotFound'),
    }),
  },
};

function ContactsScreen({ kind }: { kind: ContactKind }) {
  const { t } = useTexts();
  const timesOf = useTimestampDetails();
  // `as const` keeps the type at 'client_id' or 'supplier_id' instead of a plain string, so it can
  // index a Contact.
  const key = `${kind}_id` as const;
  const { icon, textsOf } = KINDS[kind];
  // The texts of the kind come last and so replace general ones of the same name.
  const texts = { ...recordTexts(t, `${kind}s`), ...textsOf(t) };
  // The id field may be undefined by its type, and 0 keeps the result a number.
  const idOf = (contact: Contact) => contact[key] ?? 0;
  // An empty string counts as missing here and in the two helpers below, so the columns and the
  // details show the same fallback.
  const personOf = ({ contact_name }: Contact) => contact_name || t('fallback.noContactName');
  const emailOf = ({ email }: Contact) => email || t('fallback.noEmail');
  const phoneOf = ({ phone }: Contact) => phone || t('fallback.noPhone');
  return (
    <RecordsScreen<Contact>
      list={useList(`/${kind}s`, { parameters: { sortBy: key } })}
      idOf={idOf}
      icon={icon}
      rights={useRights(`${kind}s`, { withCashiers: true })}
      texts={texts}
      columns={[
        { title: t(`${kind}s.contact`), isSpare: true, cell: personOf },
        { title: t(`${kind}s.email`), cell: emailOf },
        { title: t(`${kind}s.phone`), place: 'detail', text: 'code', cell: phoneOf },
      ]}
      detailsOf={contact => [
        [texts.name, contact.name],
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
