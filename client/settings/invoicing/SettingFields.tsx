import type { ComponentProps } from 'react';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Check } from '../../shell/ui/Choices.tsx';
import { NumberField, SelectField, TextArea, TextField } from '../../shell/ui/Field.tsx';
import type { NumberSetting, SwitchSetting, TextSetting } from './configuration.ts';
import { useInvoicing } from './useInvoicingSetup.ts';

/** What ties a control to one text of the set-up. */
function useTextSetting(name: TextSetting) {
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

interface Options {
  name: TextSetting;
  options: readonly (readonly [value: string, text: string])[];
  /** What counts until somebody chooses. */
  usual?: string;
  onChoose?: (value: string) => void;
}

export function SettingChoice({ name, options, usual = '', onChoose }: Options) {
  const { value, onChange, ...setting } = useTextSetting(name);
  return (
    <SelectField
      {...setting}
      value={value || usual}
      onChange={event => (onChoose ? onChoose(event.target.value) : onChange(event))}
    >
      {options.map(([option, text]) => (
        <option key={option} value={option}>
          {text}
        </option>
      ))}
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

/** A long text that begins with a template of the house. */
export const SettingTemplate = ({
  name,
  usual,
  ...more
}: { name: TextSetting; usual: string } & Partial<ComponentProps<'textarea'>>) => {
  const setting = useTextSetting(name);
  return <TextArea {...setting} value={setting.value || usual} {...more} />;
};
