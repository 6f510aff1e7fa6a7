import type { UseFormRegister } from 'react-hook-form';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Options, SelectField, TextField } from '../../shell/ui/Field.tsx';
import { fieldTexts } from '../../shell/ui/fieldTexts.ts';
import { NumberField } from '../../shell/ui/NumberField.tsx';
import type { ScaleType, ScaleValues } from './scaleForm.ts';

const PARITIES = ['None', 'Even', 'Odd', 'Mark', 'Space'];

interface ScaleSettingsProps {
  type: ScaleType;
  register: UseFormRegister<ScaleValues>;
}

/** Connection settings for the chosen type of scale. */
export function ScaleSettings({ type, register }: ScaleSettingsProps) {
  const { t } = useTexts();
  if (type === 'socket') {
    return (
      <>
        <TextField label={t('scales.host')} placeholder="127.0.0.1" {...register('config.host')} />
        <NumberField label={t('scales.port')} {...register('config.port')} />
      </>
    );
  }
  if (type === 'mock') {
    return (
      <>
        <NumberField label={t('scales.baseValue')} {...register('config.value')} />
        <NumberField label={t('scales.drift')} {...register('config.drift')} />
      </>
    );
  }
  return (
    <>
      <TextField {...fieldTexts(t, 'scales.port')} {...register('config.port_path')} />
      <NumberField label={t('scales.baudRate')} {...register('config.baud_rate')} />
      <SelectField label={t('scales.parity')} {...register('config.parity')}>
        <Options of={PARITIES.map(parity => [parity.toLowerCase(), parity])} />
      </SelectField>
      <TextField label={t('scales.delimiter')} {...register('config.delimiter')} />
    </>
  );
}
