import { useRef } from 'react';
import type { RegisterOptions, UseFormRegisterReturn } from 'react-hook-form';
import { useTexts } from '../texts/useTexts.ts';
import { TextField } from './Field.tsx';

interface DateFieldProps {
  label: string;
  /** Registers the input in its form, with the validation of this field. */
  field: (rule: Pick<RegisterOptions, 'validate'>) => UseFormRegisterReturn;
}

/** Optional date. */
export function DateField({ field, ...more }: DateFieldProps) {
  const { t } = useTexts();
  const input = useRef<HTMLInputElement>(null);
  const { ref, ...tied } = field({
    // An incomplete date has an empty value, and "27" is read as the year 27.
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
