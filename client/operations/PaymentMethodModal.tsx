import { useRecordForm } from '../shell/records/recordForm.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { asked } from '../shell/ui/asked.ts';
import { Switch } from '../shell/ui/Choices.tsx';
import { Options, SelectField, TextField } from '../shell/ui/Field.tsx';
import { FormDialog } from '../shell/ui/FormDialog.tsx';
import { PAYMENT_METHOD_TYPES, paymentMethodTypeLabel } from './paymentMethodTypes.ts';
import type { PaymentMethod } from './records.ts';

interface PaymentMethodModalProps {
  /** The method to change; none for a new one. */
  id?: number | undefined;
  onSaved?: (method: PaymentMethod) => void;
  onClose: () => void;
}

export function PaymentMethodModal({ id, onSaved, onClose }: PaymentMethodModalProps) {
  const { t } = useTexts();
  const { form, field, dialog } = useRecordForm({
    kind: 'paymentMethod',
    path: '/payment-methods',
    id,
    empty: { name: '', type: 'CASH', is_active: true },
    valuesOf: ({ name, type, is_active }: PaymentMethod) => ({ name, type, is_active }),
    onSaved,
    onClose,
  });
  return (
    <FormDialog {...dialog} note={t(`modals.paymentMethod.${id ? 'descriptionEdit' : 'descriptionAdd'}`)}>
      <TextField
        isWhole
        {...asked(t, 'modals.paymentMethod.name')}
        maxLength={100}
        {...field('name', {
          validate: name => name.trim() !== '' || t('modals.paymentMethod.nameRequired'),
        })}
      />
      <SelectField isWhole label={t('modals.paymentMethod.type')} {...form.register('type')}>
        <Options of={PAYMENT_METHOD_TYPES.map(type => [type, paymentMethodTypeLabel(t, type)])} />
      </SelectField>
      <Switch
        label={t('modals.paymentMethod.isActive')}
        note={t('modals.paymentMethod.isActiveDescription')}
        {...form.register('is_active')}
      />
    </FormDialog>
  );
}
