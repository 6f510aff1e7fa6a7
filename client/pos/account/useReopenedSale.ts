import { useEffect } from 'react';
import { toastService } from '../../shell/notifications.ts';
import { useRecord } from '../../shell/records/lists.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { nextTableName } from '../bill/posTab.ts';
import type { PosSale } from '../records.ts';
import { isSettledCredit, movementOf } from './restoredSale.ts';
import type { SaleTabs } from './useSaleTabs.ts';

/** What somebody else has done with the sale, so that it changes no more. */
function endOf(sale: PosSale) {
  if (sale.status === 'CANCELLED') return 'saleCancelled';
  return isSettledCredit(sale) ? 'settledCreditLocked' : undefined;
}

/** Keeps the account in front up with its saved sale: somebody may have paid it, or closed the register that was. */
export function useReopenedSale({ tabs, active, update, close }: SaleTabs) {
  const { t } = useTexts();
  const { id, restoreMovement, attempt } = active;
  const reading = useRecord<PosSale>('/pos-sales', restoreMovement?.sale_id);
  const now = reading.data && JSON.stringify(movementOf(reading.data));
  // What was sent stays as it was sent.
  const isNews = restoreMovement && !attempt && now && now !== JSON.stringify(restoreMovement);
  const end = restoreMovement && !attempt && reading.data && endOf(reading.data);
  /** What was added to the sale is still to be sold, by itself. */
  const leaveSale = () => {
    const cartItems = active.cartItems.filter(line => !line.restored_quantity);
    const beside = { orderLevelDiscount: 0, orderLevelTax: 0 };
    return cartItems.length > 0
      ? update(id, { name: nextTableName(tabs), cartItems, ...beside, restoreMovement: undefined })
      : close(id);
  };
  useEffect(() => {
    if (end && leaveSale()) toastService.error(t(`posOrders.${end}`), t(`posOrders.${end}Desc`));
    else if (isNews) update(id, { restoreMovement: JSON.parse(now) });
  });
  return reading;
}
