import { useForm } from 'react-hook-form';
import { request } from '../shell/api.ts';
import { useChange, useRecord } from '../shell/lists.ts';
import type { Location } from '../shell/records.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { TextArea, TextField } from '../shell/ui/Field.tsx';
import { FormDialog } from '../shell/ui/FormDialog.tsx';

const PATH = '/locations';
const NEW = { name: '', address: '', phone: '' };

interface LocationDialogProps {
  id?: number | undefined;
  onSaved?: (location: Location) => void;
  onClose: () => void;
}

export function LocationDialog({ id, onSaved, onClose }: LocationDialogProps) {
  const { t } = useTexts();
  const record = useRecord<Location>(PATH, id);
  const { name, address, phone } = record.data ?? {};
  const form = useForm({
    defaultValues: NEW,
    ...(name && { values: { name, address: address ?? '', phone: phone ?? '' } }),
  });
  const saving = useChange<typeof NEW, Location>({
    change: values => {
      const body = { name: values.name, address: values.address || null, phone: values.phone || null };
      return id ? request(`${PATH}/${id}`, { method: 'PUT', body }) : request(PATH, { method: 'POST', body });
    },
    refreshes: [PATH],
    done: t(id ? 'modals.location.updateSuccess' : 'modals.location.createSuccess'),
    onDone: location => {
      onSaved?.(location);
      onClose();
    },
  });

  return (
    <FormDialog
      title={t(id ? 'modals.location.titleEdit' : 'modals.location.titleAdd')}
      note={t('modals.location.note')}
      submit={t(id ? 'modals.location.updateButton' : 'modals.location.createButton')}
      record={id ? record : undefined}
      isBusy={saving.isPending}
      onSubmit={form.handleSubmit(values => saving.mutate(values))}
      onClose={onClose}
    >
      <TextField
        isWhole
        label={t('modals.location.locationName')}
        placeholder={t('modals.location.locationNamePlaceholder')}
        maxLength={100}
        error={form.formState.errors.name?.message}
        {...form.register('name', { validate: text => text.trim() !== '' || t('controls.required') })}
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
