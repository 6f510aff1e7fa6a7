import { useTexts } from '../../shell/texts/useTexts.ts';
import { Checkbox } from '../../shell/ui/Choices.tsx';
import { Options, SelectField, TextField } from '../../shell/ui/Field.tsx';
import { NumberField } from '../../shell/ui/NumberField.tsx';
import { selectOnFocus } from '../../shell/ui/selectOnFocus.ts';
import type { NumberSetting, SwitchSetting, TextSetting } from './configuration.ts';
import { useInvoicingContext } from './useInvoicingSetup.ts';

/** Props that bind a control to a field of the configuration. `read` converts the typed text. */
export function useSetting(
  name: TextSetting | NumberSetting,
  read: (typed: string) => string | number = typed => typed,
) {
  const { t } = useTexts();
  const { settings, change } = useInvoicingContext();
  return {
    name,
    label: t(`invoicing.fields.${name}`),
    value: String(settings[name] ?? ''),
    onChange: ({ target }: { target: { value: string } }) => change({ [name]: read(target.value) }),
  };
}

type More<Control extends (props: never) => unknown, Name> = Partial<Parameters<Control>[0]> & { name: Name };

export const SettingText = ({ name, ...more }: More<typeof TextField, TextSetting>) => (
  <TextField autoComplete="off" {...useSetting(name)} {...more} />
);

/** The server returns only the last characters of a stored credential, after "…". Typing replaces the whole value. */
export function SettingSecret({ name, ...more }: More<typeof TextField, TextSetting>) {
  const setting = useSetting(name);
  return (
    <TextField
      type={setting.value.startsWith('…') ? 'text' : 'password'}
      autoComplete="new-password"
      {...selectOnFocus}
      {...setting}
      {...more}
    />
  );
}

interface SettingChoiceProps extends More<typeof SelectField, TextSetting> {
  options: readonly (readonly [value: string, text: string])[];
  /** Selected while no value is stored. */
  usual?: string;
}

export function SettingChoice({ name, options, usual = '', ...more }: SettingChoiceProps) {
  const setting = useSetting(name);
  return (
    <SelectField {...setting} value={setting.value || usual} {...more}>
      <Options of={options} />
    </SelectField>
  );
}

/** Extracts the digits: all numbers of the configuration are whole and positive. */
function readDigits(typed: string) {
  const digits = typed.replace(/\D/g, '');
  return digits && Number(digits);
}

export const SettingNumber = ({ name, ...more }: More<typeof NumberField, NumberSetting>) => (
  <NumberField inputMode="numeric" {...useSetting(name, readDigits)} {...more} />
);

export function SettingSwitch({ name, isUsual = false }: { name: SwitchSetting; isUsual?: boolean }) {
  const { t } = useTexts();
  const { settings, change } = useInvoicingContext();
  return (
    <Checkbox
      label={t(`invoicing.fields.${name}`)}
      checked={settings[name] ?? isUsual}
      onChange={event => change({ [name]: event.target.checked })}
    />
  );
}
