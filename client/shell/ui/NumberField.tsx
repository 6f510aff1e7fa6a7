import { type ChangeEvent, type ComponentProps, useState } from 'react';
import { currencySign } from '../../../shared/money.ts';
import { useSettings } from '../session/companySettings.ts';
import { useTexts } from '../texts/useTexts.ts';
import {
  doubtAbout,
  readAmount,
  readQuantity,
  readSigned,
  writeAmount,
  writeQuantity,
} from '../values/amounts.ts';
import { TextField } from './Field.tsx';
import { typedOver, useTypedOver } from './typedOver.ts';

interface HeldAmount {
  /** What the screen holds: nothing for an empty field, and NaN for what cannot be read. */
  amount?: number | undefined;
  onAmount?: (amount: number | undefined) => void;
  /** Whether it is read as a quantity, and not as money. */
  isQuantity?: boolean;
  /** Whether it may be below zero. */
  isSigned?: boolean;
}

type NumberFieldProps = ComponentProps<typeof TextField> & HeldAmount;

/** A number, typed as people write it. A form registers its text, and a screen holds the number itself. */
export function NumberField({ amount, onAmount, isQuantity, isSigned, ...more }: NumberFieldProps) {
  const held = useHeldAmount({ amount, onAmount, isQuantity, isSigned });
  const error = more.error ?? held?.error;
  return (
    <TextField
      className="number"
      inputMode="decimal"
      autoComplete="off"
      {...typedOver}
      {...more}
      {...held}
      error={error}
    />
  );
}

/** Money of the company, typed as people write it: `readAmount` says what it means. */
export function AmountField(props: NumberFieldProps) {
  const { currency } = useSettings();
  return <NumberField before={<span>{currencySign(currency)}</span>} placeholder="0" {...props} />;
}

/**
 * What was typed stands there for as long as the screen holds what it means. Whatever else that holds takes its place,
 * so nobody sees another number than the one that counts.
 */
function useHeldAmount({ amount, onAmount, isQuantity, isSigned }: HeldAmount) {
  const { t } = useTexts();
  const [typed, type] = useState('');
  const [read, write] = isQuantity ? [readQuantity, writeQuantity] : [readAmount, writeAmount];
  const meaningOf = (text: string) => {
    if (text.trim() === '') return undefined;
    return (isSigned ? readSigned(text, read) : read(text)) ?? Number.NaN;
  };
  const isTyped = Object.is(meaningOf(typed), amount);
  const written = amount === undefined || Number.isNaN(amount) ? '' : write(amount);
  const value = isTyped ? typed : written;
  const ref = useTypedOver(value, isTyped);
  const doubt = isQuantity ? doubtAbout(typed, t) : undefined;
  if (!onAmount) return undefined;
  return {
    ref,
    value,
    error: Number.isNaN(amount) ? (doubt ?? t('controls.badAmount')) : undefined,
    onChange({ target }: ChangeEvent<HTMLInputElement>) {
      type(target.value);
      onAmount(meaningOf(target.value));
    },
  };
}
