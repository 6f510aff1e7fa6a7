import { useQuery } from '@tanstack/react-query';
import { toastService } from '../../shell/notifications.ts';
import { type RequestError, request } from '../../shell/session/api.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { sumOf } from '../bill/money.ts';
import type { SavedSale } from '../bill/posTab.ts';
import type { PosSale } from '../sale.ts';
import { endOf, isSameSale, takeReading } from './restoredSale.ts';
import type { SaleTabs } from './useSaleTabs.ts';

export async function readSavedSale(saleId: number): Promise<SavedSale> {
  const readAt = Date.now();
  return { ...(await request<PosSale>(`/pos-sales/${saleId}`)).data, readAt };
}

/** What stands under the key now. After a return to a backup that may be nothing. */
const readByKey = (sale_id: number) =>
  readSavedSale(sale_id).catch((error: RequestError) => {
    // Others on the way may answer 404 as well, and know of no sale.
    if ((error.data as { sale?: null } | undefined)?.sale !== null) throw error;
    return { sale_id, readAt: Date.now() } as SavedSale;
  });

/** Keeps the account in front up with its saved sale: somebody may have paid it, or closed the register that was. */
export function useReopenedSale({ accounts, active, sent }: SaleTabs) {
  const { t } = useTexts();
  const { restoreMovement: known } = active;
  const saleId = known?.sale_id ?? 0;
  return useQuery({
    queryKey: ['/pos-sales', 'account', saleId],
    queryFn: async () => {
      const sale = await readByKey(saleId);
      const news = known && newsOf(sale, known);
      await accounts.change(takeReading(sale));
      if (news) toastService.error(t(`posOrders.${news}`), t(`posOrders.${news}Desc`));
      return sale;
    },
    enabled: saleId > 0 && !sent,
    gcTime: 0,
  });
}

/** What somebody at the till must know of a sale that has changed since it was read. */
function newsOf(sale: SavedSale, known: SavedSale) {
  if (!isSameSale(sale, known)) return 'saleGone';
  const stateOf = ({ saleItems, payments }: SavedSale) =>
    JSON.stringify([saleItems.map(({ item_id }) => item_id), sumOf(payments)]);
  const isSame = known.readAt === 0 || stateOf(sale) === stateOf(known);
  return endOf(sale) ?? (isSame ? undefined : 'saleChanged');
}
