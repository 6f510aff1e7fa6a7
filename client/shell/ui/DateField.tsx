import { useRef } from 'react';
import type { RegisterOptions, UseFormRegisterReturn } from 'react-hook-form';
import { useTexts } from '../texts/useTexts.ts';
import { TextField } from './Field.tsx';

interface DateFieldProps {
  label: string;
  /** Ties it to its form, with the rule that it brings along. */
  field: (rule: Pick<RegisterOptions, 'validate'>) => UseFormRegisterReturn;
}

/** A day that may be left out. */
export function DateField({ field, ...more }: DateFieldProps) {
  const { t } = useTexts();
  const input = useRef<HTMLInputElement>(null);
  const { ref, ...tied } = field({
    // A date without its year has no value at all, and "27" is taken for the year 27.
    validate: () => input.current?.validity.valid || t('controls.badDate'),
  });
  return (
    <TextField
      type="date"
      min="2000-01-01"
      {...more}
      {...tied}
      ref={element => {
        ref(element);
        input.current = element;
      }}
    />
  );
}
