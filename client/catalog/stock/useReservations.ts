import { useState } from 'react';
import { roundQuantity } from '../../../shared/amounts.ts';
import { toastService } from '../../shell/notifications.ts';
import { useOutboxMutation } from '../../shell/outbox/useOutboxMutation.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { quantityError, readQuantity, writeQuantity } from '../../shell/values/amounts.ts';
import type { Reservation } from '../catalogTypes.ts';
import { STOCK_PATH } from './availableStock.ts';
import { type StockRow, stockKeyOf } from './stockGrid.ts';

/** Discards the typed text of a saved quantity, unless the user has typed another one since. */
function withoutStored(typed: Record<string, string>, stored: Reservation) {
  const { [stockKeyOf(stored)]: text = '', ...others } = typed;
  return roundQuantity(readQuantity(text) ?? 0) === stored.reserved_quantity ? others : typed;
}

/** State of the fields for reserved quantities, which are saved one by one. */
export function useReservations() {
  const { t } = useTexts();
  // Unsaved texts by row key. They outlast searches, page changes and newly read data.
  const [typed, setTyped] = useState<Record<string, string>>({});
  const saving = useOutboxMutation<{ row: StockRow; quantity: number }, Reservation[]>({
    change: ({ row: { product_id, location_id }, quantity }) => ({
      method: 'PUT',
      path: STOCK_PATH,
      body: { reserved_quantities: [{ product_id, location_id, quantity }] },
    }),
    title: ({ row: { product, location }, quantity }) =>
      `${t('reservedQuantity.title')}: ${writeQuantity(quantity)} ${product.name}, ${location.name}`,
    done: t('reservedQuantity.success'),
    doneNote: t('reservedQuantity.successMessage'),
    failed: t('reservedQuantity.errorMessage'),
    onShown: ([stored]) => stored && setTyped(typed => withoutStored(typed, stored)),
  });

  const textOf = ({ key, reserved_quantity }: StockRow) =>
    typed[key] ?? (reserved_quantity === undefined ? '' : writeQuantity(reserved_quantity));
  return {
    textOf,
    isSaving: saving.isPending,
    /** State of the last change, if it was one of this row. */
    savingOf: ({ key }: StockRow) => (saving.variables?.row.key === key ? saving : undefined),
    type: ({ key }: StockRow, text: string) => setTyped({ ...typed, [key]: text }),
    save: (row: StockRow) => {
      const quantity = readQuantity(textOf(row));
      if (quantity !== undefined) {
        // As the stored quantity will be written: a text that changes later would lose its selection in the field.
        setTyped({ ...typed, [row.key]: writeQuantity(quantity) });
        return saving.mutate({ row, quantity });
      }
      const error = quantityError(textOf(row), t, 'reservedQuantity.enterQuantityWarning');
      toastService.error(t('reservedQuantity.warning'), error);
    },
  };
}
