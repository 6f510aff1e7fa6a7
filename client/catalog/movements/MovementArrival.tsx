import { fieldsOf } from '../../shell/records/rules.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { asked } from '../../shell/ui/asked.ts';
import { DateField } from '../../shell/ui/DateField.tsx';
import { TextField } from '../../shell/ui/Field.tsx';
import type { MovementForm } from './movementForm.ts';

/** Fields for the lot number and the expiry date of incoming goods. */
export function MovementArrival({ form }: { form: MovementForm }) {
  const { t } = useTexts();
  return (
    <>
      <TextField {...asked(t, 'modals.stockMovement.lot')} maxLength={100} {...form.register('lot_number')} />
      <DateField
        label={t('modals.stockMovement.expiry')}
        field={rule => fieldsOf(form)('expiration_date', rule)}
      />
    </>
  );
}
