/*
 * Adds a category, or edits the one whose id is given. The loaded record fills the form, a valid
 * submit passes its values to the mutation, and that sends a PUT to the record's path or a POST to
 * the collection.
 */
import { useForm } from 'react-hook-form';
import { request } from '../shell/api.ts';
import { useChange, useRecord } from '../shell/lists.ts';
import type { Category } from '../shell/records.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { TextArea, TextField } from '../shell/ui/Field.tsx';
import { FormDialog } from '../shell/ui/FormDialog.tsx';

const PATH = '/categories';
const NEW = { name: '', description: '' };

export function CategoryDialog({ id, onClose }: { id?: number | undefined; onClose: () => void }) {
  const { t } = useTexts();
  const record = useRecord<Category>(PATH, id);
  // Until the record is there, name is undefined and the form keeps the blank defaults. Afterwards
  // `values` makes react-hook-form fill the fields, with '' for a null description, since a text
  // area needs a string.
  const { name, description } = record.data ?? {};
  const form = useForm({
    defaultValues: NEW,
    ...(name && { values: { name, description: description ?? '' } }),
  });
  const saving = useChange<typeof NEW>({
    change: values => {
      // A description of nothing but spaces trims to '' and is sent as null.
      const body = { ...values, description: values.description.trim() || null };
      return id ? request(`${PATH}/${id}`, { method: 'PUT', body }) : request(PATH, { method: 'POST', body });
    },
    refreshes: [PATH, '/products'],
    done: t(id ? 'modals.category.updateSuccess' : 'modals.category.createSuccess'),
    onDone: onClose,
  });
  return (
    <FormDialog
      title={t(id ? 'modals.category.titleEdit' : 'modals.category.titleAdd')}
      submit={t(id ? 'modals.category.updateButton' : 'modals.category.createButton')}
      record={id ? record : undefined}
      isBusy={saving.isPending}
      onSubmit={form.handleSubmit(values => saving.mutate(values))}
      onClose={onClose}
    >
      <TextField
        isWhole
        label={t('modals.category.categoryName')}
        maxLength={100}
        error={form.formState.errors.name?.message}
        {...form.register('name', { validate: text => text.trim() !== '' || t('controls.required') })}
      />
      <TextArea label={t('products.description')} {...form.register('description')} />
    </FormDialog>
  );
}
