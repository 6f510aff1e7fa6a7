import { useState } from 'react';
import { toastService } from '../../shell/notifications.ts';
import { refresh } from '../../shell/records/lists.ts';
import type { PosSale } from '../../shell/records/records.ts';
import { RequestError, request } from '../../shell/session/api.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import type { Attempt, PosTab } from './posTab.ts';
import type { SaleTabs } from './useSaleTabs.ts';

type StoredSale = Pick<PosSale, 'sale_id' | 'invoice_number' | 'payment_status'>;

/** Sends sales to the server, each of them once. */
export function useCharge(tabs: SaleTabs, onSold: (sale: StoredSale) => void) {
  const { t } = useTexts();
  const [isSending, setSending] = useState(false);

  /** Carries out what the account keeps, so that a lost answer leaves behind what is still to be asked. */
  const carryOut = async (id: string, [first, ...others]: Attempt['requests']): Promise<StoredSale> => {
    if (!first) throw new Error('There is nothing to send');
    tabs.update(id, { attempt: { requests: [first, ...others] } });
    const { data } = await request<StoredSale & { sale?: StoredSale }>(first.path, first);
    return others.length > 0 ? carryOut(id, others) : (data.sale ?? data);
  };

  const send = async ({ id }: PosTab, { requests }: Attempt) => {
    setSending(true);
    try {
      const sale = await carryOut(id, requests);
      tabs.close(id);
      toastService.success(
        t(sale.payment_status === 'PENDING' ? 'sale.doneOnCredit' : 'sale.done'),
        t('sale.invoice', { invoice: sale.invoice_number }),
      );
      onSold(sale);
      await refresh('/products', '/pos-cash/sessions', '/pos-sales', '/stockMovements');
    } catch (error) {
      const isRefused = error instanceof RequestError && error.status !== undefined && error.status <= 500;
      if (isRefused) tabs.update(id, { attempt: undefined });
      toastService.error(t(isRefused ? 'common.error' : 'sale.unknown'), (error as Error).message);
    } finally {
      setSending(false);
    }
  };
  return { isSending, send };
}
