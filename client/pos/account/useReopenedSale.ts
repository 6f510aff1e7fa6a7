import { useEffect } from 'react';
import { useRecord } from '../../shell/records/lists.ts';
import type { PosSale } from '../records.ts';
import { movementOf } from './restoredSale.ts';
import type { SaleTabs } from './useSaleTabs.ts';

/** Keeps the account in front up with its saved sale: somebody may have paid it, or closed the register that was. */
export function useReopenedSale({ active, update }: SaleTabs) {
  const { id, restoreMovement, attempt } = active;
  const reading = useRecord<PosSale>('/pos-sales', restoreMovement?.sale_id);
  const now = reading.data && JSON.stringify(movementOf(reading.data));
  // What was sent stays as it was sent.
  const isNews = restoreMovement && !attempt && now && now !== JSON.stringify(restoreMovement);
  useEffect(() => {
    if (isNews) update(id, { restoreMovement: JSON.parse(now) });
  });
  return reading;
}
