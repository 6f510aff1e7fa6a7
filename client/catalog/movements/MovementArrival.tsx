import { fieldsOf } from '../../shell/records/rules.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { DateField } from '../../shell/ui/DateField.tsx';
import { TextField } from '../../shell/ui/Field.tsx';
import type { MovementForm } from './movementForm.ts';

/** What stands on goods that arrive. */
export function MovementArrival({ form }: { form: MovementForm }) {
  const { t } = useTexts();
  return (
    <>
      <TextField
        label={t('modals.stockMovement.lot')}
        placeholder={t('modals.stockMovement.lotPlaceholder')}
        maxLength={100}
        {...form.register('lot_number')}
      />
      <DateField
        label={t('modals.stockMovement.expiry')}
        field={rule => fieldsOf(form)('expiration_date', rule)}
      />
    </>
  );
}
