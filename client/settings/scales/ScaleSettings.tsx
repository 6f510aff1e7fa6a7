import type { UseFormReturn } from 'react-hook-form';
import { fieldsOf } from '../../shell/records/validationRules.ts';
import type { Translate } from '../../shell/texts/translator.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Options, SelectField, TextField } from '../../shell/ui/Field.tsx';
import { fieldTexts } from '../../shell/ui/fieldTexts.ts';
import { NumberField } from '../../shell/ui/NumberField.tsx';
import { isAmbiguous, quantityError } from '../../shell/values/amounts.ts';
import type { ScaleType, ScaleValues } from './scaleForm.ts';

const PARITIES = ['None', 'Even', 'Odd', 'Mark', 'Space'];

type NumberName = 'port' | 'timeout_ms' | 'baud_rate' | 'value' | 'drift';

/** Registers the field of a numeric setting. */
export const numberFieldsOf = (form: UseFormReturn<ScaleValues>, t: Translate) => (name: NumberName) =>
  fieldsOf(form)(`config.${name}`, { validate: text => !isAmbiguous(text) || quantityError(text, t) });

interface ScaleSettingsProps {
  type: ScaleType;
  form: UseFormReturn<ScaleValues>;
}

/** Connection settings for the chosen type of scale. */
export function ScaleSettings({ type, form }: ScaleSettingsProps) {
  const { t } = useTexts();
  const { register } = form;
  const numberField = numberFieldsOf(form, t);
  if (type === 'socket') {
    return (
      <>
        <TextField label={t('scales.host')} placeholder="127.0.0.1" {...register('config.host')} />
        <NumberField label={t('scales.port')} {...numberField('port')} />
      </>
    );
  }
  if (type === 'mock') {
    return (
      <>
        <NumberField label={t('scales.baseValue')} {...numberField('value')} />
        <NumberField label={t('scales.drift')} {...numberField('drift')} />
      </>
    );
  }
  return (
    <>
      <TextField {...fieldTexts(t, 'scales.port')} {...register('config.port_path')} />
      <NumberField label={t('scales.baudRate')} {...numberField('baud_rate')} />
      <SelectField label={t('scales.parity')} {...register('config.parity')}>
        <Options of={PARITIES.map(parity => [parity.toLowerCase(), parity])} />
      </SelectField>
      <TextField label={t('scales.delimiter')} {...register('config.delimiter')} />
    </>
  );
}
