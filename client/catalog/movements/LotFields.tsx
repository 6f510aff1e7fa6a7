import { useEffect, useRef } from 'react';
import type { findTransferredLot } from '../../../server/services/catalog/transferredLot.ts';
import type { ResponseData } from '../../shell/records/apiTypes.ts';
import { useApiQuery } from '../../shell/records/useApiQuery.ts';
import { fieldsOf } from '../../shell/records/validationRules.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { DateField } from '../../shell/ui/DateField.tsx';
import { TextField } from '../../shell/ui/Field.tsx';
import { fieldTexts } from '../../shell/ui/fieldTexts.ts';
import type { MovementForm } from './movementForm.ts';

/** Fields for the lot number and the expiry date of incoming goods. */
export function LotFields({ form }: { form: MovementForm }) {
  const { t } = useTexts();
  useTransferredLot(form);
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

type TransferredLot = ResponseData<typeof findTransferredLot>;

/** Proposes the lot of the goods that have left another location, unless the user has typed one. */
function useTransferredLot(form: MovementForm) {
  const [type, product, location] = form.watch(['reference_type', 'product_id', 'location_id']);
  const isTransfer = type === 'TRANSFER' && product !== '' && location !== '';
  const address = `/stockMovements/transferred/${product}/${location}`;
  const { data } = useApiQuery<TransferredLot>(address, { enabled: isTransfer });
  const { lot_number = null, expiration_date = null } = (isTransfer && data) || {};
  // Reading the dirty fields makes the form record them.
  const { dirtyFields } = form.formState;
  const typed = useRef(dirtyFields);
  typed.current = dirtyFields;
  const { setValue } = form;
  useEffect(() => {
    // An incomplete date has no value yet.
    const isTypingDate = document.activeElement?.getAttribute('name') === 'expiration_date';
    if (isTypingDate || typed.current.lot_number || typed.current.expiration_date) return;
    setValue('lot_number', lot_number ?? '');
    setValue('expiration_date', expiration_date ?? '');
  }, [lot_number, expiration_date, setValue]);
}
