import { CircleAlert } from 'lucide-react';
import { type ComponentProps, type ReactNode, useId } from 'react';
import { classes } from './classes.ts';
import { useLengthError } from './useLengthError.ts';
import './field.css';

export interface CommonFieldProps {
  label: string;
  /** Validation message, in the user's language. */
  error?: string | undefined;
  note?: string;
  /** Spans all columns of the form. */
  isWhole?: boolean;
}

interface FieldProps extends CommonFieldProps {
  maxLength?: number | undefined;
  /**
   * Renders the control with the attributes that connect it to its label and messages, and with all other properties.
   */
  children: (control: { id: string; 'aria-invalid'?: true; 'aria-describedby'?: string }) => ReactNode;
}

export function Field(props: FieldProps) {
  const { label, error: formError, note, isWhole, maxLength, children, ...ofControl } = props;
  const id = useId();
  const explanation = `${id}-explanation`;
  const { lengthError, checkLength } = useLengthError(maxLength);
  const error = lengthError ?? formError;
  return (
    <div className={classes('field', isWhole && 'whole')} onInput={checkLength}>
      <label htmlFor={id}>{label}</label>
      {children({
        id,
        ...(error && { 'aria-invalid': true }),
        ...((error || note) && { 'aria-describedby': explanation }),
        ...ofControl,
      })}
      {(error || note) && (
        // A new element for each message, so that screen readers announce the one that appears while the user types.
        <p
          key={error}
          className={error ? 'error' : 'note'}
          id={explanation}
          role={lengthError ? 'alert' : undefined}
        >
          {error && <CircleAlert aria-hidden className="small" />}
          {error || note}
        </p>
      )}
    </div>
  );
}

interface TextFieldProps extends CommonFieldProps, ComponentProps<'input'> {
  /** Content inside the frame, before or after the text: a unit, an icon, a button. */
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

export const TextArea = (props: CommonFieldProps & ComponentProps<'textarea'>) => (
  <Field isWhole {...props}>
    {control => <textarea className="input" rows={3} {...control} />}
  </Field>
);

interface SelectFieldProps extends CommonFieldProps, ComponentProps<'select'> {
  /** Content after the list, such as a button to add a missing option. */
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

/** Options of a select field, in the given order. */
export const Options = ({ of: options = [] }: OptionsProps) =>
  options.map(([value, text]) => (
    <option key={value} value={value}>
      {text}
    </option>
  ));
