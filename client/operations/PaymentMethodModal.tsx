import { useRecordForm } from '../shell/recordForm.ts';
import type { PaymentMethod, PaymentMethodType } from '../shell/records.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Switch } from '../shell/ui/Choices.tsx';
import { SelectField, TextField } from '../shell/ui/Field.tsx';
import { FormDialog } from '../shell/ui/FormDialog.tsx';

export const PAYMENT_METHOD_TYPES: readonly PaymentMethodType[] = ['CASH', 'CARD', 'UPI', 'GPAY', 'OTHER'];

interface PaymentMethodModalProps {
  /** The method to change; none for a new one. */
  id?: number | undefined;
  onSaved?: (method: PaymentMethod) => void;
  onClose: () => void;
}

export function PaymentMethodModal({ id, onSaved, onClose }: PaymentMethodModalProps) {
  const { t } = useTexts();
  const { form, dialog, required } = useRecordForm({
    kind: 'paymentMethod',
    path: '/payment-methods',
    id,
    empty: { name: '', type: 'CASH', is_active: true },
    valuesOf: ({ name, type, is_active }: PaymentMethod) => ({ name, type, is_active }),
    onSaved,
    onClose,
  });
  return (
    <FormDialog {...dialog}>
      <TextField
        isWhole
        label={t('modals.paymentMethod.name')}
        placeholder={t('modals.paymentMethod.namePlaceholder')}
        maxLength={100}
        error={form.formState.errors.name?.message}
        {...form.register('name', required)}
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
