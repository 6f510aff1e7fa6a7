import { useRecordForm } from '../shell/recordForm.ts';
import type { Contact } from '../shell/records.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { TextArea, TextField } from '../shell/ui/Field.tsx';
import { FormDialog } from '../shell/ui/FormDialog.tsx';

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
  const { form, dialog, required } = useRecordForm({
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
  const { errors } = form.formState;
  return (
    <FormDialog {...dialog}>
      <TextField
        isWhole
        label={t(`modals.${kind}.name`)}
        maxLength={200}
        error={errors.name?.message}
        {...form.register('name', required)}
      />
      <TextField label={t('contacts.contactPerson')} maxLength={100} {...form.register('contact_name')} />
      <TextField label={t('contacts.phone')} type="tel" maxLength={20} {...form.register('phone')} />
      <TextField
        isWhole
        label={t('contacts.email')}
        type="email"
        error={errors.email?.message}
        {...form.register('email', {
          pattern: { value: /^\s*[^\s@]+@[^\s@]+\.[^\s@]+\s*$/, message: t('validation.emailInvalid') },
        })}
      />
      <TextArea label={t('contacts.address')} {...form.register('address')} />
    </FormDialog>
  );
}
