import { useState } from 'react';
import { ACCESS } from '../../operations/openRegister.ts';
import { toastService } from '../../shell/notifications.ts';
import { outdate, refresh } from '../../shell/records/changes.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import type { Attempt, PosTab } from '../bill/posTab.ts';
import type { PosSale } from '../records.ts';
import { Refusal, sendSale } from '../sendSale.ts';
import type { SaleTabs } from './useSaleTabs.ts';

type StoredSale = Pick<PosSale, 'sale_id' | 'invoice_number' | 'payment_status'> & {
  /** The register that was open when the sale was made. A changed sale does not tell it. */
  register_session_id?: number | null;
};

/** Sends sales to the server, each of them once. The counter believes that its register is open in the session. */
export function useCharge(
  tabs: SaleTabs,
  sessionId: number | undefined,
  onSold: (sale: StoredSale, tab: PosTab) => void,
) {
  const { t } = useTexts();
  const [isSending, setSending] = useState(false);

  /** Carries out what the account keeps, so that a lost answer leaves behind what is still to be asked. */
  const carryOut = async (
    id: string,
    requests: Attempt['requests'],
    isRepeated: boolean,
  ): Promise<StoredSale | undefined> => {
    const [first, ...others] = requests;
    if (!first || !tabs.update(id, { attempt: { requests } })) return undefined;
    const stored = await sendSale<StoredSale & { sale?: StoredSale }>(first, isRepeated);
    return others.length > 0 ? carryOut(id, others, false) : (stored.sale ?? stored);
  };

  /** An account that was sent before is sent again as it was. */
  const send = async (tab: PosTab, requests: Attempt['requests']) => {
    const { id, attempt } = tab;
    setSending(true);
    let isRegisterKnown = false;
    try {
      const sale = await carryOut(id, attempt?.requests ?? requests, attempt !== undefined);
      if (!sale) return;
      isRegisterKnown = sessionId !== undefined && sale.register_session_id === sessionId;
      tabs.close(id);
      toastService.success(
        t(sale.payment_status === 'PENDING' ? 'sale.doneOnCredit' : 'sale.done'),
        t('sale.invoice', { invoice: sale.invoice_number }),
      );
      onSold(sale, tab);
    } catch (error) {
      const isRefused = error instanceof Refusal;
      if (isRefused) tabs.update(id, { attempt: undefined });
      // The right to sell so may have been taken away.
      refresh(ACCESS);
      const refused = attempt ? 'sale.notStored' : 'common.error';
      toastService.error(t(isRefused ? refused : 'sale.unknown'), (error as Error).message);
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
