import { useState } from 'react';
import { type RecordModalProps, useRecordForm } from '../../shell/records/useRecordForm.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Switch } from '../../shell/ui/Choices.tsx';
import { Options, SelectField, TextField } from '../../shell/ui/Field.tsx';
import { FormDialog } from '../../shell/ui/FormDialog.tsx';
import { fieldTexts } from '../../shell/ui/fieldTexts.ts';
import { NumberField } from '../../shell/ui/NumberField.tsx';
import { quantityError, readQuantity } from '../../shell/values/amounts.ts';
import type { MeasurementUnitRecord } from '../catalogTypes.ts';
import { familyLabel, UNIT_FAMILIES } from './unitFamilies.ts';
import {
  NEW_UNIT,
  type QuantityValues,
  UNIT_FIELD_GROUPS,
  unitBodyOf,
  valuesOf,
  withDecimals,
} from './unitForm.ts';

export function MeasurementUnitModal(props: RecordModalProps<MeasurementUnitRecord>) {
  const { t } = useTexts();
  const { form, field, dialog, required } = useRecordForm({
    ...props,
    kind: 'unit',
    path: '/measurement-units',
    empty: NEW_UNIT,
    valuesOf,
    bodyOf: unitBodyOf,
    groups: UNIT_FIELD_GROUPS,
  });
  /** Quantities before the family "volume" allowed decimals. Undefined once the user has changed one of them. */
  const [replaced, setReplaced] = useState<QuantityValues>();
  const keepQuantities = () => setReplaced(undefined);
  const setQuantities = (values: QuantityValues, before?: QuantityValues) => {
    form.setValue('allows_decimals', values.allows_decimals);
    form.setValue('precision', values.precision, { shouldValidate: true });
    form.setValue('quantity_step', values.quantity_step, { shouldValidate: true });
    setReplaced(before);
  };
  const updateFamily = (family: string) => {
    const values = form.getValues();
    if (family === 'volume' && !values.allows_decimals) setQuantities(withDecimals(values, true), values);
    // The arrow keys pass through "volume" on the way to another family.
    if (family !== 'volume' && replaced) setQuantities(replaced);
  };

  return (
    <FormDialog {...dialog} note={t('modals.unit.note')}>
      <TextField
        isWhole
        {...fieldTexts(t, 'modals.unit.name', '*')}
        maxLength={120}
        {...field('name', required)}
      />
      <TextField
        {...fieldTexts(t, 'modals.unit.symbol', '*')}
        maxLength={20}
        {...field('symbol', required)}
      />
      <TextField {...fieldTexts(t, 'modals.unit.code')} maxLength={60} {...form.register('code')} />
      <SelectField
        isWhole
        label={t('modals.unit.family')}
        {...form.register('family', { onChange: ({ target }) => updateFamily(target.value) })}
      >
        <Options of={UNIT_FAMILIES.map(family => [family, familyLabel(family, t)])} />
      </SelectField>
      <div className="whole">
        <Switch
          label={t('modals.unit.decimals')}
          {...form.register('allows_decimals', {
            onChange: ({ target }) => setQuantities(withDecimals(form.getValues(), target.checked)),
          })}
        />
      </div>
      <NumberField
        label={t('modals.unit.step')}
        {...field('quantity_step', {
          validate: text => text.trim() === '' || readQuantity(text) !== undefined || quantityError(text, t),
          onChange: keepQuantities,
        })}
      />
      <NumberField
        label={t('modals.unit.precision')}
        disabled={!form.watch('allows_decimals')}
        {...field('precision', {
          validate: text => /^[0-6]?$/.test(text.trim()) || t('modals.unit.badPrecision'),
          onChange: keepQuantities,
        })}
      />
      <Switch label={t('modals.unit.base')} {...form.register('is_base')} />
      <Switch label={t('modals.unit.active')} {...form.register('is_active')} />
    </FormDialog>
  );
}
