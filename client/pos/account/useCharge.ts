import { useState } from 'react';
import { toastService } from '../../shell/notifications.ts';
import { outdate, refresh } from '../../shell/records/changes.ts';
import { RequestError, request } from '../../shell/session/api.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import type { PosSale } from '../records.ts';
import { ACCESS } from '../register/register.ts';
import type { Attempt, PosTab } from './posTab.ts';
import type { SaleTabs } from './useSaleTabs.ts';

type StoredSale = Pick<PosSale, 'sale_id' | 'invoice_number' | 'payment_status'> & {
  /** The register that was open when the sale was made. A changed sale does not tell it. */
  register_session_id?: number | null;
};

/**
 * Whether the server has said no, so that nothing is stored. Whoever sends a sale again may be turned away at the door,
 * because the session has run out, and has not learned what became of the first try.
 */
export function isRefusal(error: unknown, isRepeated: boolean): boolean {
  if (!(error instanceof RequestError) || error.status === undefined) return false;
  return isRepeated ? [400, 404].includes(error.status) : error.status <= 500;
}

/** Sends sales to the server, each of them once. The counter believes that its register is open in the session. */
export function useCharge(
  tabs: SaleTabs,
  sessionId: number | undefined,
  onSold: (sale: StoredSale, tab: PosTab) => void,
) {
  const { t } = useTexts();
  const [isSending, setSending] = useState(false);

  /** Carries out what the account keeps, so that a lost answer leaves behind what is still to be asked. */
  const carryOut = async (id: string, requests: Attempt['requests']): Promise<StoredSale | undefined> => {
    const [first, ...others] = requests;
    if (!first || !tabs.update(id, { attempt: { requests } })) return undefined;
    const { data } = await request<StoredSale & { sale?: StoredSale }>(first.path, first);
    return others.length > 0 ? carryOut(id, others) : (data.sale ?? data);
  };

  /** An account that was sent before is sent again as it was. */
  const send = async (tab: PosTab, requests: Attempt['requests']) => {
    const { id, attempt } = tab;
    setSending(true);
    let isRegisterKnown = false;
    try {
      const sale = await carryOut(id, attempt?.requests ?? requests);
      if (!sale) return;
      isRegisterKnown = sessionId !== undefined && sale.register_session_id === sessionId;
      tabs.close(id);
      toastService.success(
        t(sale.payment_status === 'PENDING' ? 'sale.doneOnCredit' : 'sale.done'),
        t('sale.invoice', { invoice: sale.invoice_number }),
      );
      onSold(sale, tab);
    } catch (error) {
      const isRefused = isRefusal(error, attempt !== undefined);
      if (isRefused) tabs.update(id, { attempt: undefined });
      // The right to sell so may have been taken away.
      refresh(ACCESS);
      toastService.error(t(isRefused ? 'common.error' : 'sale.unknown'), (error as Error).message);
    } finally {
      setSending(false);
    }
    // Also when it was refused: somebody may have closed the register, or sold the last piece.
    await Promise.all([
      refresh('/products', '/pos-sales', '/stockMovements'),
      (isRegisterKnown ? outdate : refresh)('/pos-cash/sessions'),
    ]);
  };
  return { isSending, send };
}
