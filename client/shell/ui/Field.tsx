import { CircleAlert } from 'lucide-react';
import { type ComponentProps, type ReactNode, useId } from 'react';
import { classes } from './classes.ts';
import './field.css';

export interface Explained {
  label: string;
  /** What is wrong with the value, in the user's language. */
  error?: string | undefined;
  note?: string;
  /** Takes the whole line of a form with several columns. */
  isWhole?: boolean;
}

interface FieldProps extends Explained {
  /** Draws the control, with what ties it to its label and messages, and with all that the field was given for it. */
  children: (control: { id: string; 'aria-invalid'?: true; 'aria-describedby'?: string }) => ReactNode;
}

export function Field({ label, error, note, isWhole, children, ...ofControl }: FieldProps) {
  const id = useId();
  const explanation = `${id}-explanation`;
  return (
    <div className={classes('field', isWhole && 'whole')}>
      <label htmlFor={id}>{label}</label>
      {children({
        id,
        ...(error && { 'aria-invalid': true }),
        ...((error || note) && { 'aria-describedby': explanation }),
        ...ofControl,
      })}
      {(error || note) && (
        <p className={error ? 'error' : 'note'} id={explanation}>
          {error && <CircleAlert aria-hidden className="small" />}
          {error || note}
        </p>
      )}
    </div>
  );
}

interface TextFieldProps extends Explained, ComponentProps<'input'> {
  /** What stands inside the frame, before or behind the text: a unit, an icon, a button. */
  before?: ReactNode;
  after?: ReactNode;
}

export const TextField = ({ before, after, className, ...more }: TextFieldProps) => (
  <Field {...more}>
    {control => (
      <span className={classes('input', className)}>
        {before}
        <input {...control} />
        {after}
      </span>
    )}
  </Field>
);

export const TextArea = (props: Explained & ComponentProps<'textarea'>) => (
  <Field isWhole {...props}>
    {control => <textarea className="input" rows={3} {...control} />}
  </Field>
);

interface SelectFieldProps extends Explained, ComponentProps<'select'> {
  /** What stands behind the list: a way to add what it lacks. */
  after?: ReactNode;
}

export const SelectField = ({ after, children, ...more }: SelectFieldProps) => (
  <Field {...more}>
    {control => (
      <span className="with-sign">
        <select className="input" {...control}>
          {children}
        </select>
        {after}
      </span>
    )}
  </Field>
);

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
