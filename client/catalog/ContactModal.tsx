import { useRecordForm } from '../shell/records/recordForm.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { TextArea, TextField } from '../shell/ui/Field.tsx';
import { FormDialog } from '../shell/ui/FormDialog.tsx';
import type { Contact } from './records.ts';

/** Who buys from the shop, and who sells to it: both are people with a name and ways to reach them. */
export type ContactKind = 'client' | 'supplier';

interface ContactModalProps {
  kind: ContactKind;
  id?: number | undefined;
  onSaved?: (contact: Contact) => void;
  onClose: () => void;
}

export function ContactModal({ kind, id, onSaved, onClose }: ContactModalProps) {
  const { t } = useTexts();
  const { form, field, dialog, required, email } = useRecordForm({
    kind,
    path: `/${kind}s`,
    id,
    empty: { name: '', contact_name: '', email: '', phone: '', address: '' },
    valuesOf: ({ name, contact_name, email, phone, address }: Contact) => ({
      name,
      contact_name: contact_name ?? '',
      email: email ?? '',
      phone: phone ?? '',
      address: address ?? '',
    }),
    onSaved,
    onClose,
  });
  const nameText = kind === 'client' ? 'modals.client.clientName' : 'modals.supplier.supplierName';
  return (
    <FormDialog {...dialog}>
      <TextField
        isWhole
        label={`${t(nameText)} *`}
        placeholder={t(`${nameText}Placeholder`)}
        maxLength={200}
        {...field('name', required)}
      />
      <TextField
        label={t(`modals.${kind}.contactPerson`)}
        placeholder={t(`modals.${kind}.contactPersonPlaceholder`)}
        maxLength={100}
        {...form.register('contact_name')}
      />
      <TextField
        type="tel"
        label={t(`modals.${kind}.phone`)}
        placeholder={t(`modals.${kind}.phonePlaceholder`)}
        maxLength={20}
        {...form.register('phone')}
      />
      <TextField
        isWhole
        type="email"
        label={t(`modals.${kind}.email`)}
        placeholder={t(`modals.${kind}.emailPlaceholder`)}
        {...field('email', email)}
      />
      <TextArea
        label={t(`modals.${kind}.address`)}
        placeholder={t(`modals.${kind}.addressPlaceholder`)}
        maxLength={1000}
        {...form.register('address')}
      />
    </FormDialog>
  );
}
