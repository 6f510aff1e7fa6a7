import { useState } from 'react';
import { roundQuantity } from '../../../shared/amounts.ts';
import { toastService } from '../../shell/notifications.ts';
import { useChange } from '../../shell/records/changes.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { doubtAbout, readQuantity, writeQuantity } from '../../shell/values/amounts.ts';
import type { Reservation } from '../catalog.ts';
import { STOCK } from './stock.ts';
import { placeOf, type StockRow } from './stockGrid.ts';

/** Whoever has typed on while a quantity was stored keeps that. */
function withoutStored(typed: Record<string, string>, stored: Reservation) {
  const { [placeOf(stored)]: text = '', ...others } = typed;
  return roundQuantity(readQuantity(text) ?? 0) === stored.reserved_quantity ? others : typed;
}

/** What is set aside at each place, typed and stored one by one. */
export function useReservations() {
  const { t } = useTexts();
  // It stays until it is stored, whatever is searched, turned over or read again meanwhile.
  const [typed, setTyped] = useState<Record<string, string>>({});
  const saving = useChange<{ row: StockRow; quantity: number }, Reservation[]>({
    change: ({ row: { product_id, location_id }, quantity }) => ({
      method: 'PUT',
      path: STOCK,
      body: { reserved_quantities: [{ product_id, location_id, quantity }] },
    }),
    title: ({ row: { product, location }, quantity }) =>
      `${t('reservedQuantity.title')}: ${writeQuantity(quantity)} ${product.name}, ${location.name}`,
    done: t('reservedQuantity.success'),
    doneNote: t('reservedQuantity.successMessage'),
    failed: t('reservedQuantity.errorMessage'),
    onShown: ([stored]) => stored && setTyped(typed => withoutStored(typed, stored)),
  });

  const textOf = ({ place, reserved_quantity }: StockRow) =>
    typed[place] ?? (reserved_quantity === undefined ? '' : writeQuantity(reserved_quantity));
  return {
    textOf,
    isSaving: saving.isPending,
    /** Takes nothing that could not become a quantity. */
    type: ({ place }: StockRow, text: string) => {
      const mayBecomeOne = text.trim() === '' || readQuantity(text) !== undefined || doubtAbout(text, t);
      if (mayBecomeOne) setTyped({ ...typed, [place]: text });
    },
    save: (row: StockRow) => {
      const quantity = readQuantity(textOf(row));
      if (quantity !== undefined) return saving.mutate({ row, quantity });
      const doubt = doubtAbout(textOf(row), t);
      toastService.error(t('reservedQuantity.warning'), doubt ?? t('reservedQuantity.enterQuantityWarning'));
    },
  };
}
