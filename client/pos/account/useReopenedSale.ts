import { useQuery } from '@tanstack/react-query';
import { toastService } from '../../shell/notifications.ts';
import { type RequestError, request } from '../../shell/session/api.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { sumOf } from '../bill/money.ts';
import type { SavedSale } from '../bill/posTab.ts';
import type { PosSale } from '../sale.ts';
import { isSameSale, lockReasonOf, refreshSavedSale } from './restoredSale.ts';
import type { SaleTabs } from './useSaleTabs.ts';

export async function readSavedSale(saleId: number): Promise<SavedSale> {
  const readAt = Date.now();
  return { ...(await request<PosSale>(`/pos-sales/${saleId}`)).data, readAt };
}

/** Reads a sale that may be gone after restoring a backup. The result then has only the id. */
const readSaleIfExists = (sale_id: number) =>
  readSavedSale(sale_id).catch((error: RequestError) => {
    // A proxy can respond with 404 as well, but not with `sale: null`.
    if ((error.data as { sale?: null } | undefined)?.sale !== null) throw error;
    return { sale_id, readAt: Date.now() } as SavedSale;
  });

/** Refreshes the saved sale of the selected account. It may have been paid, or its register closed, meanwhile. */
export function useReopenedSale({ accounts, active, sent }: SaleTabs) {
  const { t } = useTexts();
  const { restoreMovement: known } = active;
  const saleId = known?.sale_id ?? 0;
  return useQuery({
    queryKey: ['/pos-sales', 'account', saleId],
    queryFn: async () => {
      const sale = await readSaleIfExists(saleId);
      const message = known && changeMessageOf(sale, known);
      await accounts.change(refreshSavedSale(sale));
      if (message) toastService.error(t(`posOrders.${message}`), t(`posOrders.${message}Desc`));
      return sale;
    },
    enabled: saleId > 0 && !sent,
    gcTime: 0,
  });
}

/** Text key of the message about a sale that has changed since it was last read; undefined if none is needed. */
function changeMessageOf(sale: SavedSale, known: SavedSale) {
  if (!isSameSale(sale, known)) return 'saleGone';
  const stateOf = ({ saleItems, payments }: SavedSale) =>
    JSON.stringify([saleItems.map(({ item_id }) => item_id), sumOf(payments)]);
  const isSame = known.readAt === 0 || stateOf(sale) === stateOf(known);
  return lockReasonOf(sale) ?? (isSame ? undefined : 'saleChanged');
}
