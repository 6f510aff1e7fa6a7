import { useRef } from 'react';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { TextField } from '../../shell/ui/Field.tsx';
import type { MovementForm } from './movementForm.ts';

/** What stands on goods that arrive. */
export function MovementArrival({ form }: { form: MovementForm }) {
  const { t } = useTexts();
  const input = useRef<HTMLInputElement>(null);
  const { ref, ...expiry } = form.register('expiration_date', {
    // A date without its year has no value at all, and "27" is taken for the year 27.
    validate: () => input.current?.validity.valid || t('modals.stockMovement.badExpiry'),
  });
  return (
    <>
      <TextField
        label={t('modals.stockMovement.lot')}
        placeholder={t('modals.stockMovement.lotPlaceholder')}
        maxLength={100}
        {...form.register('lot_number')}
      />
      <TextField
        type="date"
        min="2000-01-01"
        label={t('modals.stockMovement.expiry')}
        error={form.formState.errors.expiration_date?.message}
        {...expiry}
        ref={element => {
          ref(element);
          input.current = element;
        }}
      />
    </>
  );
}
