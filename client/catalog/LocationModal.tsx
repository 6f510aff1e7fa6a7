import { useRecordForm } from '../shell/recordForm.ts';
import type { Location } from '../shell/records.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { TextArea, TextField } from '../shell/ui/Field.tsx';
import { FormDialog } from '../shell/ui/FormDialog.tsx';

interface LocationModalProps {
  id?: number | undefined;
  onSaved?: (location: Location) => void;
  onClose: () => void;
}

export function LocationModal({ id, onSaved, onClose }: LocationModalProps) {
  const { t } = useTexts();
  const { form, dialog, required } = useRecordForm({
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
    <FormDialog {...dialog} note={t('modals.location.note')}>
      <TextField
        isWhole
        label={t('modals.location.locationName')}
        placeholder={t('modals.location.locationNamePlaceholder')}
        maxLength={100}
        error={form.formState.errors.name?.message}
        {...form.register('name', required)}
      />
      <TextArea
        label={t('modals.location.address')}
        placeholder={t('modals.location.addressPlaceholder')}
        {...form.register('address')}
      />
      <TextField
        isWhole
        type="tel"
        label={t('modals.location.phone')}
        maxLength={20}
        {...form.register('phone')}
      />
    </FormDialog>
  );
}
