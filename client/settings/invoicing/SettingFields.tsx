import { useTexts } from '../../shell/texts/useTexts.ts';
import { Check } from '../../shell/ui/Choices.tsx';
import { NumberField, Options, SelectField, TextField } from '../../shell/ui/Field.tsx';
import type { NumberSetting, SwitchSetting, TextSetting } from './configuration.ts';
import { useInvoicing } from './useInvoicingSetup.ts';

/** What ties a control to one text of the set-up. */
export function useTextSetting(name: TextSetting) {
  const { t } = useTexts();
  const { form, change } = useInvoicing();
  return {
    name,
    label: t(`invoicing.fields.${name}`),
    value: form[name] ?? '',
    onChange: ({ target }: { target: { value: string } }) => change({ [name]: target.value }),
  };
}

type More<Control extends (props: never) => unknown, Name> = Partial<Parameters<Control>[0]> & { name: Name };

export const SettingText = ({ name, ...more }: More<typeof TextField, TextSetting>) => (
  <TextField autoComplete="off" {...useTextSetting(name)} {...more} />
);

/** Of a stored secret the server tells the last characters alone, which can be read. The next one replaces it whole. */
export function SettingSecret({ name, ...more }: More<typeof TextField, TextSetting>) {
  const setting = useTextSetting(name);
  return (
    <TextField
      type={setting.value.startsWith('…') ? 'text' : 'password'}
      autoComplete="new-password"
      onFocus={event => event.target.select()}
      {...setting}
      {...more}
    />
  );
}

interface SettingChoiceProps extends More<typeof SelectField, TextSetting> {
  options: readonly (readonly [value: string, text: string])[];
  /** What counts until somebody chooses. */
  usual?: string;
}

export function SettingChoice({ name, options, usual = '', ...more }: SettingChoiceProps) {
  const setting = useTextSetting(name);
  return (
    <SelectField {...setting} value={setting.value || usual} {...more}>
      <Options of={options} />
    </SelectField>
  );
}

/** A whole number without signs, as the tax authority gives them. */
export function SettingNumber({ name, ...more }: More<typeof NumberField, NumberSetting>) {
  const { t } = useTexts();
  const { form, change } = useInvoicing();
  const read = (typed: string) => {
    const digits = typed.replace(/\D/g, '');
    return digits && Number(digits);
  };
  return (
    <NumberField
      name={name}
      label={t(`invoicing.fields.${name}`)}
      inputMode="numeric"
      value={form[name] ?? ''}
      onChange={event => change({ [name]: read(event.target.value) })}
      {...more}
    />
  );
}

export function SettingSwitch({ name, isUsual = false }: { name: SwitchSetting; isUsual?: boolean }) {
  const { t } = useTexts();
  const { form, change } = useInvoicing();
  return (
    <Check
      label={t(`invoicing.fields.${name}`)}
      checked={form[name] ?? isUsual}
      onChange={event => change({ [name]: event.target.checked })}
    />
  );
}
