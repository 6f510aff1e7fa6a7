import { useRecordForm } from '../shell/recordForm.ts';
import type { Category } from '../shell/records.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { TextArea, TextField } from '../shell/ui/Field.tsx';
import { FormDialog } from '../shell/ui/FormDialog.tsx';

export function CategoryModal({ id, onClose }: { id?: number | undefined; onClose: () => void }) {
  const { t } = useTexts();
  const { form, dialog, required } = useRecordForm({
    kind: 'category',
    path: '/categories',
    id,
    empty: { name: '', description: '' },
    valuesOf: ({ name, description }: Category) => ({ name, description: description ?? '' }),
    shownIn: ['/products'],
    onClose,
  });
  return (
    <FormDialog {...dialog}>
      <TextField
        isWhole
        label={t('modals.category.categoryName')}
        maxLength={100}
        error={form.formState.errors.name?.message}
        {...form.register('name', required)}
      />
      <TextArea label={t('products.description')} {...form.register('description')} />
    </FormDialog>
  );
}
