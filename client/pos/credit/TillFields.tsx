import { useTexts } from '../../shell/texts/useTexts.ts';
import { Options, SelectField } from '../../shell/ui/Field.tsx';
import { MethodField } from '../register/MethodField.tsx';
import type { Till } from './useTill.ts';

/** Into which register the money goes, and how it is paid. */
export function TillFields({ till, disabled }: { till: Till; disabled: boolean }) {
  const { t } = useTexts();
  const { registers, own, register, methods, method, chooseTerminal, chooseMethod } = till;
  return (
    <>
      <SelectField
        label={t('settlement.terminal')}
        {...(!own && { note: t('settlement.otherTerminal') })}
        disabled={disabled}
        value={register?.terminal_id ?? ''}
        onChange={event => chooseTerminal(Number(event.target.value))}
      >
        <option value="" disabled>
          {t('settlement.chooseTerminal')}
        </option>
        <Options of={registers.map(({ terminal_id, terminal_name }) => [terminal_id, terminal_name])} />
      </SelectField>
      <MethodField
        label={t('settlement.method')}
        methods={methods}
        method={method}
        disabled={disabled || !register}
        onChoose={chooseMethod}
      />
    </>
  );
}
