import { useState } from 'react';
import { ACCESS } from '../../operations/openRegister.ts';
import { toastService } from '../../shell/notifications.ts';
import { outdate, refresh } from '../../shell/records/changes.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { type Bill, billOf } from '../bill/bill.ts';
import type { Attempt } from '../bill/posTab.ts';
import type { ChangedSale } from '../invoiceNotice.ts';
import type { PosSale } from '../records.ts';
import { Refusal, sendSale } from '../sendSale.ts';
import type { SaleTabs } from './useSaleTabs.ts';

type StoredSale = Pick<PosSale, 'sale_id' | 'invoice_number' | 'payment_status'> &
  ChangedSale & {
    /** The register that was open when the sale was made. A changed sale does not tell it. */
    register_session_id?: number | null;
  };

/** Sends sales to the server, each of them once. The counter believes that its register is open in the session. */
export function useCharge(
  tabs: SaleTabs,
  sessionId: number | undefined,
  onSold: (sale: StoredSale, attempt: Attempt) => void,
) {
  const { t } = useTexts();
  const [isSending, setSending] = useState(false);

  /**
   * The account keeps what is sent until it is answered. What another window has sent for it meanwhile comes first, and
   * what it has put in is still to be charged.
   */
  const claim = async (bill: Bill, attempt: Attempt) => {
    const { id } = bill;
    const after = await tabs.edit(id, tab =>
      tab.attempt || goodsOf(billOf(tab)) !== goodsOf(bill) ? tab : { ...tab, attempt },
    );
    const isClaimed = after?.tabs.find(tab => tab.id === id)?.attempt === attempt;
    if (after && !isClaimed) toastService.error(t('sale.hasChanged'), t('sale.hasChangedNote'));
    return isClaimed;
  };

  /** Accounts of earlier versions may hold two requests. Whatever was answered is answered the same again. */
  const carryOut = async ({ requests: [request, ...others] }: Attempt, isRepeated: boolean) => {
    let stored = await sendSale<StoredSale & { sale?: StoredSale }>(request, isRepeated);
    for (const other of others) stored = await sendSale(other, isRepeated);
    return stored.sale ?? stored;
  };

  /** An account that was sent before is sent again as it was. */
  const send = async (bill: Bill, attempt = bill.attempt) => {
    const { id, attempt: earlier } = bill;
    if (!attempt) return;
    setSending(true);
    let isRegisterKnown = false;
    try {
      if (!earlier && !(await claim(bill, attempt))) return;
      const sale = await carryOut(attempt, earlier !== undefined);
      isRegisterKnown = sessionId !== undefined && sale.register_session_id === sessionId;
      await tabs.close(id);
      toastService.success(
        t(sale.payment_status === 'PENDING' ? 'sale.doneOnCredit' : 'sale.done'),
        t('sale.invoice', { invoice: sale.invoice_number }),
      );
      onSold(sale, attempt);
    } catch (error) {
      const isRefused = error instanceof Refusal;
      if (isRefused) await tabs.update(id, { attempt: undefined });
      // The right to sell so may have been taken away.
      refresh(ACCESS);
      const refused = earlier ? 'sale.notStored' : 'common.error';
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

/** What is sold, and for how much. What costs nothing leaves the shelf, too. */
const goodsOf = ({ lines, total }: Bill) => JSON.stringify([lines, total]);
