import { useRecordForm } from '../shell/records/recordForm.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { TextArea, TextField } from '../shell/ui/Field.tsx';
import { FormDialog } from '../shell/ui/FormDialog.tsx';
import type { Location } from './records.ts';

interface LocationModalProps {
  id?: number | undefined;
  onSaved?: (location: Location) => void;
  onClose: () => void;
}

export function LocationModal({ id, onSaved, onClose }: LocationModalProps) {
  const { t } = useTexts();
  const { form, field, dialog, required } = useRecordForm({
    kind: 'location',
    path: '/locations',
    id,
    empty: { name: '', address: '', phone: '' },
    valuesOf: ({ name, address, phone }: Location) => ({
      name,
      address: address ?? '',
      phone: phone ?? '',
    }),
    onSaved,
    onClose,
  });
  return (
    <FormDialog
      {...dialog}
      title={id ? dialog.title : t('modals.location.point.title')}
      note={t('modals.location.point.note')}
    >
      <TextField
        isWhole
        label={`${t('modals.location.point.name')} *`}
        placeholder={t('modals.location.point.namePlaceholder')}
        maxLength={100}
        {...field('name', required)}
      />
      <TextArea
        label={t('modals.location.point.address')}
        placeholder={t('modals.location.point.addressPlaceholder')}
        rows={2}
        maxLength={1000}
        {...form.register('address')}
      />
      <TextField
        isWhole
        type="tel"
        label={t('modals.location.point.phone')}
        placeholder={t('modals.location.point.phonePlaceholder')}
        maxLength={20}
        {...form.register('phone')}
      />
    </FormDialog>
  );
}
