import { type ComponentProps, useId } from 'react';
import './tabs.css';
import './choices.css';

interface CheckProps extends ComponentProps<'input'> {
  label: string;
  /** Explains the option, or why it is disabled. */
  note?: string | undefined;
  /** True if it stands for several options of which only some are checked. */
  isMixed?: boolean;
}

/** Checkbox with a label; the whole line can be clicked. */
export function Checkbox({ label, note, isMixed, ...more }: CheckProps) {
  const showMixed = (box: HTMLInputElement | null) => {
    if (box) box.indeterminate = isMixed === true;
  };
  return (
    <label className="check">
      <input type="checkbox" {...(isMixed !== undefined && { ref: showMixed })} {...more} />
      <span>
        {label}
        {note && <small className="note">{note}</small>}
      </span>
    </label>
  );
}

export const Switch = (props: CheckProps) => <Checkbox role="switch" {...props} />;

interface ChoiceProps<Value extends string> {
  label: string;
  options: readonly { value: Value; text: string; disabled?: boolean }[];
  value: Value;
  onChoose: (value: Value) => void;
  /** Radio buttons can look like tabs, because the tabs of Radix are too large a download for the sign-in page. */
  look?: 'choice' | 'tabs' | 'methods';
}

/** Radio buttons for a few options. */
export function RadioGroup<Value extends string>(props: ChoiceProps<Value>) {
  const { label, options, value, onChoose, look = 'choice' } = props;
  const name = useId();
  return (
    <div className={look} role="radiogroup" aria-label={label}>
      {options.map(option => (
        <label key={option.value}>
          <input
            type="radio"
            name={name}
            checked={option.value === value}
            disabled={option.disabled}
            onChange={() => onChoose(option.value)}
          />
          {option.text}
        </label>
      ))}
    </div>
  );
}
