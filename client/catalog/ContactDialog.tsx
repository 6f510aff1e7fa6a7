/*
 * Adds or edits a client or a supplier with one form. The kind selects the path and the text keys,
 * and an id means editing. A loaded record becomes form values, and a valid submit turns the
 * values into a request body.
 */
import { useForm } from 'react-hook-form';
import { request } from '../shell/api.ts';
import { useChange, useRecord } from '../shell/lists.ts';
import type { Contact } from '../shell/records.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { TextArea, TextField } from '../shell/ui/Field.tsx';
import { FormDialog } from '../shell/ui/FormDialog.tsx';

/** Who buys from the shop, and who sells to it: both are people with a name and ways to reach them. */
export type ContactKind = 'client' | 'supplier';

const NEW = { name: '', contact_name: '', email: '', phone: '', address: '' };
type Values = typeof NEW;

/**
 * The inputs need strings, so a null field becomes ''. Naming the fields one by one also keeps the
 * rest of the record, such as its company, out of the form and thus out of the request body.
 */
const valuesOf = ({ name, contact_name, email, phone, address }: Contact): Values => ({
  name,
  contact_name: contact_name ?? '',
  email: email ?? '',
  phone: phone ?? '',
  address: address ?? '',
});

interface ContactDialogProps {
  kind: ContactKind;
  id?: number | undefined;
  onSaved?: (contact: Contact) => void;
  onClose: () => void;
}

export function ContactDialog({ kind, id, onSaved, onClose }: ContactDialogProps) {
  const { t } = useTexts();
  // Built by adding an s, so 'client' gives '/clients'. Reading, saving and refreshing all use
  // this path.
  const path = `/${kind}s`;
  const record = useRecord<Contact>(path, id);
  const form = useForm({ defaultValues: NEW, ...(record.data && { values: valuesOf(record.data) }) });
  const { errors } = form.formState;
  const saving = useChange<Values, Contact>({
    // Each value is trimmed: a phone of ' 555 ' is sent as '555', and one of only spaces as null.
    // The name cannot end up null, because its validation refuses blank text before the mutation
    // starts.
    change: values => {
      // A field that was emptied loses its value.
      const body = Object.fromEntries(
        Object.entries(values).map(([name, text]) => [name, text.trim() || null]),
      );
      return id ? request(`${path}/${id}`, { method: 'PUT', body }) : request(path, { method: 'POST', body });
    },
    refreshes: [path],
    done: t(`modals.${kind}.${id ? 'updateSuccess' : 'createSuccess'}`),
    // The caller gets the saved contact first, before onClose can take the dialog away.
    onDone: contact => {
      onSaved?.(contact);
      onClose();
    },
  });

  return (
    <FormDialog
      title={t(`modals.${kind}.${id ? 'titleEdit' : 'titleAdd'}`)}
      submit={t(`modals.${kind}.${id ? 'updateButton' : 'createButton'}`)}
      record={id ? record : undefined}
      isBusy={saving.isPending}
      onSubmit={form.handleSubmit(values => saving.mutate(values))}
      onClose={onClose}
    >
      <TextField
        isWhole
        label={t(`modals.${kind}.name`)}
        maxLength={200}
        error={errors.name?.message}
        {...form.register('name', { validate: name => name.trim() !== '' || t('controls.required') })}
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
