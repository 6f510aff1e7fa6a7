import { useForm } from 'react-hook-form';
import { request } from '../shell/api.ts';
import { useChange, useRecord } from '../shell/lists.ts';
import type { PaymentMethod, PaymentMethodType } from '../shell/records.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Switch } from '../shell/ui/Choices.tsx';
import { SelectField, TextField } from '../shell/ui/Field.tsx';
import { FormDialog } from '../shell/ui/FormDialog.tsx';

const PATH = '/payment-methods';
export const PAYMENT_METHOD_TYPES: readonly PaymentMethodType[] = ['CASH', 'CARD', 'UPI', 'GPAY', 'OTHER'];

type Values = Pick<PaymentMethod, 'name' | 'type' | 'is_active'>;
const NEW: Values = { name: '', type: 'CASH', is_active: true };

interface PaymentMethodDialogProps {
  /** The method to change; none for a new one. */
  id?: number | undefined;
  onSaved?: (method: PaymentMethod) => void;
  onClose: () => void;
}

export function PaymentMethodDialog({ id, onSaved, onClose }: PaymentMethodDialogProps) {
  const { t } = useTexts();
  const record = useRecord<PaymentMethod>(PATH, id);
  const form = useForm({ defaultValues: NEW, ...(record.data && { values: valuesOf(record.data) }) });
  const saving = useChange<Values, PaymentMethod>({
    change: body =>
      id ? request(`${PATH}/${id}`, { method: 'PUT', body }) : request(PATH, { method: 'POST', body }),
    refreshes: [PATH],
    done: t(id ? 'modals.paymentMethod.updateSuccessDesc' : 'modals.paymentMethod.createSuccessDesc'),
    onDone: method => {
      onSaved?.(method);
      onClose();
    },
  });

  return (
    <FormDialog
      title={t(id ? 'modals.paymentMethod.titleEdit' : 'modals.paymentMethod.titleAdd')}
      submit={t(id ? 'modals.paymentMethod.updateButton' : 'modals.paymentMethod.createButton')}
      record={id ? record : undefined}
      isBusy={saving.isPending}
      onSubmit={form.handleSubmit(values => saving.mutate(values))}
      onClose={onClose}
    >
      <TextField
        isWhole
        label={t('modals.paymentMethod.name')}
        placeholder={t('modals.paymentMethod.namePlaceholder')}
        maxLength={100}
        error={form.formState.errors.name?.message}
        {...form.register('name', { validate: name => name.trim() !== '' || t('controls.required') })}
      />
      <SelectField isWhole label={t('modals.paymentMethod.type')} {...form.register('type')}>
        {PAYMENT_METHOD_TYPES.map(type => (
          <option key={type} value={type}>
            {t(`paymentMethods.types.${type}`)}
          </option>
        ))}
      </SelectField>
      <Switch label={t('modals.paymentMethod.isActive')} {...form.register('is_active')} />
    </FormDialog>
  );
}

const valuesOf = ({ name, type, is_active }: PaymentMethod): Values => ({ name, type, is_active });
