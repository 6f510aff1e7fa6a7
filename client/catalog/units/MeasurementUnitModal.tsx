import { useRecordForm } from '../../shell/records/recordForm.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Switch } from '../../shell/ui/Choices.tsx';
import { NumberField, SelectField, TextField } from '../../shell/ui/Field.tsx';
import { FormDialog } from '../../shell/ui/FormDialog.tsx';
import { readQuantity } from '../../shell/values/amounts.ts';
import { familyLabel, UNIT_FAMILIES } from './unitFamilies.ts';
import { NEW_UNIT, unitOf, valuesOf, withDecimals } from './unitForm.ts';

export function MeasurementUnitModal({ id, onClose }: { id?: number | undefined; onClose: () => void }) {
  const { t } = useTexts();
  const { form, dialog, required } = useRecordForm({
    kind: 'unit',
    path: '/measurement-units',
    id,
    empty: NEW_UNIT,
    valuesOf,
    bodyOf: unitOf,
    shownIn: ['/products', '/product-presentations'],
    onClose,
  });
  const { errors } = form.formState;
  const followDecimals = (areAllowed: boolean) => {
    const { precision, quantity_step } = withDecimals(form.getValues(), areAllowed);
    form.setValue('precision', precision, { shouldValidate: true });
    form.setValue('quantity_step', quantity_step, { shouldValidate: true });
  };

  return (
    <FormDialog {...dialog} note={t('modals.unit.note')}>
      <TextField
        isWhole
        label={`${t('modals.unit.name')} *`}
        placeholder={t('modals.unit.namePlaceholder')}
        maxLength={120}
        error={errors.name?.message}
        {...form.register('name', required)}
      />
      <TextField
        label={`${t('modals.unit.symbol')} *`}
        placeholder={t('modals.unit.symbolPlaceholder')}
        maxLength={20}
        error={errors.symbol?.message}
        {...form.register('symbol', required)}
      />
      <TextField
        label={t('modals.unit.code')}
        placeholder={t('modals.unit.codePlaceholder')}
        maxLength={60}
        {...form.register('code')}
      />
      <SelectField isWhole label={t('modals.unit.family')} {...form.register('family')}>
        {UNIT_FAMILIES.map(family => (
          <option key={family} value={family}>
            {familyLabel(family, t)}
          </option>
        ))}
      </SelectField>
      <div className="whole">
        <Switch
          label={t('modals.unit.decimals')}
          {...form.register('allows_decimals', { onChange: ({ target }) => followDecimals(target.checked) })}
        />
      </div>
      <NumberField
        label={t('modals.unit.step')}
        error={errors.quantity_step?.message}
        {...form.register('quantity_step', {
          validate: text =>
            text.trim() === '' || readQuantity(text) !== undefined || t('controls.badQuantity'),
        })}
      />
      <NumberField
        label={t('modals.unit.precision')}
        disabled={!form.watch('allows_decimals')}
        error={errors.precision?.message}
        {...form.register('precision', {
          validate: text => /^[0-6]?$/.test(text.trim()) || t('modals.unit.badPrecision'),
        })}
      />
      <Switch label={t('modals.unit.base')} {...form.register('is_base')} />
      <Switch label={t('modals.unit.active')} {...form.register('is_active')} />
    </FormDialog>
  );
}
