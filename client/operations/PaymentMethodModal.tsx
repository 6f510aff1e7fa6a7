import { type RecordModalProps, useRecordForm } from '../shell/records/useRecordForm.ts';
import { requireText } from '../shell/records/validationRules.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Switch } from '../shell/ui/Choices.tsx';
import { Options, SelectField, TextField } from '../shell/ui/Field.tsx';
import { FormDialog } from '../shell/ui/FormDialog.tsx';
import { fieldTexts } from '../shell/ui/fieldTexts.ts';
import { PAYMENT_METHOD_TYPES, paymentMethodTypeLabel } from './paymentMethodTypes.ts';
import type { PaymentMethod } from './terminalTypes.ts';

export function PaymentMethodModal(props: RecordModalProps<PaymentMethod>) {
  const { t } = useTexts();
  const { form, field, dialog } = useRecordForm({
    ...props,
    kind: 'paymentMethod',
    path: '/payment-methods',
    empty: { name: '', type: 'CASH', is_active: true },
  });
  return (
    <FormDialog
      {...dialog}
      note={t(`modals.paymentMethod.${props.id ? 'descriptionEdit' : 'descriptionAdd'}`)}
    >
      <TextField
        isWhole
        {...fieldTexts(t, 'modals.paymentMethod.name')}
        maxLength={100}
        {...field('name', { validate: requireText(t('modals.paymentMethod.nameRequired')) })}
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
