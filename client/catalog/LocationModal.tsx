import { type RecordModalProps, useRecordForm } from '../shell/records/useRecordForm.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { TextArea, TextField } from '../shell/ui/Field.tsx';
import { FormDialog } from '../shell/ui/FormDialog.tsx';
import { fieldTexts } from '../shell/ui/fieldTexts.ts';
import type { Location } from './catalogTypes.ts';

export function LocationModal(props: RecordModalProps<Location>) {
  const { t } = useTexts();
  const { form, field, dialog, required } = useRecordForm({
    ...props,
    kind: 'location',
    path: '/locations',
    empty: { name: '', address: '', phone: '' },
  });
  return (
    <FormDialog
      {...dialog}
      title={props.id ? dialog.title : t('modals.location.point.title')}
      note={t('modals.location.point.note')}
    >
      <TextField
        isWhole
        {...fieldTexts(t, 'modals.location.point.name', '*')}
        maxLength={100}
        {...field('name', required)}
      />
      <TextArea
        {...fieldTexts(t, 'modals.location.point.address')}
        rows={2}
        maxLength={1000}
        {...form.register('address')}
      />
      <TextField
        isWhole
        type="tel"
        {...fieldTexts(t, 'modals.location.point.phone')}
        maxLength={20}
        {...form.register('phone')}
      />
    </FormDialog>
  );
}
