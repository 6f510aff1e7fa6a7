import { type ComponentProps, useMemo, useState } from 'react';
import { SelectField } from '../../shell/ui/Field.tsx';

export interface Choosable {
  key: string;
  text: string;
}

interface RecordChoiceProps extends Omit<ComponentProps<typeof SelectField>, 'children' | 'onChange'> {
  choices: readonly Choosable[];
  /** What stands there while none is chosen. */
  none: string;
  /** The key of what is chosen; empty for nothing. */
  value: string;
  onChoose: (key: string) => void;
}

/** One of all clients, or of all products. */
export function RecordChoice({ choices, none, onChoose, value, ...field }: RecordChoiceProps) {
  // Forty lines with thousands of products each would take seconds to draw: only a field that somebody goes to has all.
  const [isOffering, setOffering] = useState(false);
  const offer = () => setOffering(true);
  const options = useMemo(
    () =>
      choices
        .filter(({ key }) => isOffering || key === value)
        .map(({ key, text }) => (
          <option key={key} value={key}>
            {text}
          </option>
        )),
    [choices, isOffering, value],
  );
  return (
    <SelectField
      {...field}
      value={value}
      onFocus={offer}
      onPointerDown={offer}
      onChange={event => onChoose(event.target.value)}
    >
      <option value="">{none}</option>
      {options}
    </SelectField>
  );
}
