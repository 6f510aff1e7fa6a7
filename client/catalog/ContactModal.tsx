/*
 * Adds or edits a client or a supplier in one form dialog. The kind selects the path and the text
 * keys, while useRecordForm supplies the form, the dialog's props and the rules for the name and
 * the email.
 */
import { type RecordModalProps, useRecordForm } from '../shell/records/useRecordForm.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { TextArea, TextField } from '../shell/ui/Field.tsx';
import { FormDialog } from '../shell/ui/FormDialog.tsx';
import { fieldTexts } from '../shell/ui/fieldTexts.ts';
import type { Contact } from './catalogTypes.ts';

/** Clients and suppliers have the same fields, so they share the dialog and the list. */
export type ContactKind = 'client' | 'supplier';

interface ContactModalProps extends RecordModalProps<Contact> {
  kind: ContactKind;
}

export function ContactModal(props: ContactModalProps) {
  const { kind } = props;
  const { t } = useTexts();
  // The kind reaches the hook through the spread, so only the path and the blank values are added:
  // 'supplier' gives '/suppliers'.
  const { form, field, dialog, required, email } = useRecordForm({
    ...props,
    path: `/${kind}s`,
    empty: { name: '', contact_name: '', email: '', phone: '', address: '' },
  });
  // This key ends differently for each kind, so it cannot be built from a template as the other
  // labels are.
  const nameText = kind === 'client' ? 'modals.client.clientName' : 'modals.supplier.supplierName';
  return (
    <FormDialog {...dialog}>
      <TextField isWhole {...fieldTexts(t, nameText, '*')} maxLength={200} {...field('name', required)} />
      <TextField
        {...fieldTexts(t, `modals.${kind}.contactPerson`)}
        maxLength={100}
        {...form.register('contact_name')}
      />
      <TextField
        type="tel"
        {...fieldTexts(t, `modals.${kind}.phone`)}
        maxLength={20}
        {...form.register('phone')}
      />
      <TextField isWhole type="email" {...fieldTexts(t, `modals.${kind}.email`)} {...field('email', email)} />
      <TextArea {...fieldTexts(t, `modals.${kind}.address`)} maxLength={1000} {...form.register('address')} />
    </FormDialog>
  );
}
