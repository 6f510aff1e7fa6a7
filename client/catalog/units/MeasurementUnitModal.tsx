import { type RecordModalProps, useRecordForm } from '../../shell/records/recordForm.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { asked } from '../../shell/ui/asked.ts';
import { Switch } from '../../shell/ui/Choices.tsx';
import { Options, SelectField, TextField } from '../../shell/ui/Field.tsx';
import { FormDialog } from '../../shell/ui/FormDialog.tsx';
import { NumberField } from '../../shell/ui/NumberField.tsx';
import { doubtAbout, readQuantity } from '../../shell/values/amounts.ts';
import type { CompanyUnit } from '../catalog.ts';
import { familyLabel, UNIT_FAMILIES } from './unitFamilies.ts';
import { NEW_UNIT, UNIT_GROUPS, unitOf, valuesOf, withDecimals } from './unitForm.ts';

export function MeasurementUnitModal(props: RecordModalProps<CompanyUnit>) {
  const { t } = useTexts();
  const { form, field, dialog, required } = useRecordForm({
    ...props,
    kind: 'unit',
    path: '/measurement-units',
    empty: NEW_UNIT,
    valuesOf,
    bodyOf: unitOf,
    groups: UNIT_GROUPS,
  });
  const updatePrecision = (areAllowed: boolean) => {
    const { precision, quantity_step } = withDecimals(form.getValues(), areAllowed);
    form.setValue('precision', precision, { shouldValidate: true });
    form.setValue('quantity_step', quantity_step, { shouldValidate: true });
  };

  return (
    <FormDialog {...dialog} note={t('modals.unit.note')}>
      <TextField
        isWhole
        {...asked(t, 'modals.unit.name', '*')}
        maxLength={120}
        {...field('name', required)}
      />
      <TextField {...asked(t, 'modals.unit.symbol', '*')} maxLength={20} {...field('symbol', required)} />
      <TextField {...asked(t, 'modals.unit.code')} maxLength={60} {...form.register('code')} />
      <SelectField isWhole label={t('modals.unit.family')} {...form.register('family')}>
        <Options of={UNIT_FAMILIES.map(family => [family, familyLabel(family, t)])} />
      </SelectField>
      <div className="whole">
        <Switch
          label={t('modals.unit.decimals')}
          {...form.register('allows_decimals', { onChange: ({ target }) => updatePrecision(target.checked) })}
        />
      </div>
      <NumberField
        label={t('modals.unit.step')}
        {...field('quantity_step', {
          validate: text =>
            text.trim() === '' ||
            readQuantity(text) !== undefined ||
            (doubtAbout(text, t) ?? t('controls.badQuantity')),
        })}
      />
      <NumberField
        label={t('modals.unit.precision')}
        disabled={!form.watch('allows_decimals')}
        {...field('precision', {
          validate: text => /^[0-6]?$/.test(text.trim()) || t('modals.unit.badPrecision'),
        })}
      />
      <Switch label={t('modals.unit.base')} {...form.register('is_base')} />
      <Switch label={t('modals.unit.active')} {...form.register('is_active')} />
    </FormDialog>
  );
}
