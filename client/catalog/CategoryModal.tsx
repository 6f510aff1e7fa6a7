/*
 * Adds or edits a category in a form dialog. useRecordForm takes the path and the blank values and
 * returns what the dialog and its fields need.
 */
import { type RecordModalProps, useRecordForm } from '../shell/records/useRecordForm.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { TextArea, TextField } from '../shell/ui/Field.tsx';
import { FormDialog } from '../shell/ui/FormDialog.tsx';
import { fieldTexts } from '../shell/ui/fieldTexts.ts';
import type { Category } from './catalogTypes.ts';

export function CategoryModal(props: RecordModalProps<Category>) {
  const { t } = useTexts();
  // The props are spread first, so the kind, path and blank values given here win over properties
  // of the same name.
  const { form, field, dialog, required } = useRecordForm({
    ...props,
    kind: 'category',
    path: '/categories',
    empty: { name: '', description: '' },
  });
  return (
    <FormDialog {...dialog}>
      <TextField
        isWhole
        {...fieldTexts(t, 'modals.category.categoryName', '*')}
        maxLength={100}
        {...field('name', required)}
      />
      <TextArea
        {...fieldTexts(t, 'modals.category.description')}
        rows={4}
        maxLength={1000}
        {...form.register('description')}
      />
    </FormDialog>
  );
}
