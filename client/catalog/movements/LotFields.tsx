import { fieldsOf } from '../../shell/records/validationRules.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { DateField } from '../../shell/ui/DateField.tsx';
import { TextField } from '../../shell/ui/Field.tsx';
import { fieldTexts } from '../../shell/ui/fieldTexts.ts';
import type { MovementForm } from './movementForm.ts';

/** Fields for the lot number and the expiry date of incoming goods. */
export function LotFields({ form }: { form: MovementForm }) {
  const { t } = useTexts();
  return (
    <>
      <TextField
        {...fieldTexts(t, 'modals.stockMovement.lot')}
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
