import { type RecordModalProps, useRecordForm } from '../shell/records/recordForm.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { asked } from '../shell/ui/asked.ts';
import { TextArea, TextField } from '../shell/ui/Field.tsx';
import { FormDialog } from '../shell/ui/FormDialog.tsx';
import type { Category } from './catalog.ts';

export function CategoryModal(props: RecordModalProps<Category>) {
  const { t } = useTexts();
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
        {...asked(t, 'modals.category.categoryName', '*')}
        maxLength={100}
        {...field('name', required)}
      />
      <TextArea
        {...asked(t, 'modals.category.description')}
        rows={4}
        maxLength={1000}
        {...form.register('description')}
      />
    </FormDialog>
  );
}
