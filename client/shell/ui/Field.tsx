import { CircleAlert } from 'lucide-react';
import { type ComponentProps, type ReactNode, useId } from 'react';
import { currencySign } from '../../../shared/money.ts';
import { useSettings } from '../session/companySettings.ts';
import { classes } from './classes.ts';

interface Explained {
  label: string;
  /** What is wrong with the value, in the user's language. */
  error?: string | undefined;
  note?: string;
  /** Takes the whole line of a form with several columns. */
  isWhole?: boolean;
}

interface FieldProps extends Explained {
  /** Draws the control, which is tied to its label and messages by the given attributes. */
  children: (control: { id: string; 'aria-invalid'?: true; 'aria-describedby'?: string }) => ReactNode;
}

export function Field({ label, error, note, isWhole, children }: FieldProps) {
  const id = useId();
  const explanation = `${id}-explanation`;
  return (
    <div className={classes('field', isWhole && 'whole')}>
      <label htmlFor={id}>{label}</label>
      {children({
        id,
        ...(error && { 'aria-invalid': true }),
        ...((error || note) && { 'aria-describedby': explanation }),
      })}
      {error ? (
        <p className="error" id={explanation}>
          <CircleAlert aria-hidden className="small" />
          {error}
        </p>
      ) : (
        note && (
          <p className="note" id={explanation}>
            {note}
          </p>
        )
      )}
    </div>
  );
}

interface TextFieldProps extends Explained, ComponentProps<'input'> {
  /** What stands inside the frame, before or behind the text: a unit, an icon, a button. */
  before?: ReactNode;
  after?: ReactNode;
}

export function TextField({
  label,
  error,
  note,
  isWhole,
  before,
  after,
  className,
  ...more
}: TextFieldProps) {
  return (
    <Field {...{ label, error, note, isWhole }}>
      {control => (
        <span className={classes('input', className)}>
          {before}
          <input {...control} {...more} />
          {after}
        </span>
      )}
    </Field>
  );
}

/** A number, typed as people write it. What is typed takes the place of what stood there: 6 shall not become 61. */
export const NumberField = (props: TextFieldProps) => (
  <TextField
    className="number"
    inputMode="decimal"
    autoComplete="off"
    onFocus={event => event.target.select()}
    {...props}
  />
);

/** Money of the company, typed as people write it: `readAmount` says what it means. */
export function AmountField(props: TextFieldProps) {
  const { currency } = useSettings();
  return <NumberField before={<span>{currencySign(currency)}</span>} placeholder="0" {...props} />;
}

export function TextArea({
  label,
  error,
  note,
  isWhole = true,
  ...more
}: Explained & ComponentProps<'textarea'>) {
  return (
    <Field {...{ label, error, note, isWhole }}>
      {control => <textarea className="input" rows={3} {...control} {...more} />}
    </Field>
  );
}

interface SelectFieldProps extends Explained, ComponentProps<'select'> {
  /** What stands behind the list: a way to add what it lacks. */
  after?: ReactNode;
}

export function SelectField({ label, error, note, isWhole, after, ...more }: SelectFieldProps) {
  return (
    <Field {...{ label, error, note, isWhole }}>
      {control => (
        <span className="with-sign">
          <select className="input" {...control} {...more} />
          {after}
        </span>
      )}
    </Field>
  );
}

interface OptionsProps {
  of: readonly (readonly [value: string | number | undefined, text: ReactNode])[] | undefined;
}

/** What a list offers, in its order. */
export const Options = ({ of: options = [] }: OptionsProps) =>
  options.map(([value, text]) => (
    <option key={value} value={value}>
      {text}
    </option>
  ));
