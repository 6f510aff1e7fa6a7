import { useRecordForm } from '../shell/records/recordForm.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { TextArea, TextField } from '../shell/ui/Field.tsx';
import { FormDialog } from '../shell/ui/FormDialog.tsx';
import type { Category } from './records.ts';

export function CategoryModal({ id, onClose }: { id?: number | undefined; onClose: () => void }) {
  const { t } = useTexts();
  const { form, field, dialog, required } = useRecordForm({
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
        label={`${t('modals.category.categoryName')} *`}
        placeholder={t('modals.category.categoryNamePlaceholder')}
        maxLength={100}
        {...field('name', required)}
      />
      <TextArea
        label={t('modals.category.description')}
        placeholder={t('modals.category.descriptionPlaceholder')}
        rows={4}
        maxLength={1000}
        {...form.register('description')}
      />
    </FormDialog>
  );
}
