import { type ChangeEvent, type ComponentProps, useState } from 'react';
import { currencySign } from '../../../shared/money.ts';
import { useSettings } from '../session/companySettings.ts';
import { useTexts } from '../texts/useTexts.ts';
import { type NumberKind, numberKinds, readSigned } from '../values/amounts.ts';
import { TextField } from './Field.tsx';
import { selectOnFocus, useReselectOnChange } from './selectOnFocus.ts';

interface HeldAmount {
  /** The amount; undefined for an empty field, and NaN for unreadable text. */
  amount?: number | undefined;
  onAmount?: (amount: number | undefined) => void;
  /** What the number is; money by default. */
  kind?: NumberKind;
  /** Allows negative numbers. */
  isSigned?: boolean;
}

type NumberFieldProps = ComponentProps<typeof TextField> & HeldAmount;

/** Field for a number. A form registers its text; other screens use the parsed `amount`. */
export function NumberField({ amount, onAmount, kind, isSigned, ...more }: NumberFieldProps) {
  const held = useHeldAmount({ amount, onAmount, kind, isSigned });
  const error = more.error ?? held?.error;
  return (
    <TextField
      className="number"
      inputMode="decimal"
      autoComplete="off"
      {...selectOnFocus}
      {...more}
      {...held}
      error={error}
    />
  );
}

/** Field for money in the company's currency, which `readAmount` parses. */
export function AmountField(props: NumberFieldProps) {
  const { currency } = useSettings();
  return <NumberField before={<span>{currencySign(currency)}</span>} placeholder="0" {...props} />;
}

/**
 * Controlled number field. The typed text stays while it means the current `amount`. Any other amount replaces it, so
 * that the field never shows a number that does not count.
 */
function useHeldAmount({ amount, onAmount, kind = 'amount', isSigned }: HeldAmount) {
  const { t } = useTexts();
  const [typed, setTyped] = useState('');
  const { read, write, errorOf } = numberKinds[kind];
  const meaningOf = (text: string) => {
    if (text.trim() === '') return undefined;
    return (isSigned ? readSigned(text, read) : read(text)) ?? Number.NaN;
  };
  const isTyped = Object.is(meaningOf(typed), amount);
  const written = amount === undefined || Number.isNaN(amount) ? '' : write(amount);
  const value = isTyped ? typed : written;
  const ref = useReselectOnChange(value, isTyped);
  if (!onAmount) return undefined;
  return {
    ref,
    value,
    error: Number.isNaN(amount) ? errorOf(typed, t) : undefined,
    onChange({ target }: ChangeEvent<HTMLInputElement>) {
      setTyped(target.value);
      onAmount(meaningOf(target.value));
    },
  };
}
