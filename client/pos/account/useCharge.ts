import { useState } from 'react';
import { flushSync } from 'react-dom';
import { toastService } from '../../shell/notifications.ts';
import {
  findAccountEntry,
  type OutboxEntry,
  removeEntry,
  storeEntry,
} from '../../shell/outbox/outboxEntries.ts';
import { isNotStored } from '../../shell/outbox/requestStatus.ts';
import { createRetry, sendEntry } from '../../shell/outbox/sendEntry.ts';
import { useMountedRef } from '../../shell/outbox/useOutboxMutation.ts';
import { invalidateQueries, queryClient } from '../../shell/queryClient.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { type Bill, billOf } from '../bill/bill.ts';
import type { PosSale } from '../sale.ts';
import type { ChangedSale } from '../useManualSteps.ts';
import type { SaleTabs } from './useSaleTabs.ts';

/** Result of a charge. That of a changed sale has no `register_session_id`. */
type StoredSale = Pick<PosSale, 'sale_id' | 'invoice_number' | 'payment_status'> &
  ChangedSale & { register_session_id?: number | null };

interface ChargeOptions {
  tabs: SaleTabs;
  /** Register session that is open according to the last reading. */
  sessionId: number | undefined;
  isDialogOpen: boolean;
  /** `account` is the name of the charged account. */
  onSold: (sale: StoredSale, changeDue: number, account: string | undefined) => void;
}

/** Sends sales to the server, each of them once. An account is locked until the result of its charge is read. */
export function useCharge({ tabs, sessionId, isDialogOpen, onSold }: ChargeOptions) {
  const { t } = useTexts();
  const { accounts, active: bill } = tabs;
  const [busyAccountId, setBusyAccountId] = useState<string>();
  /** Account that the cashier sees when a response arrives. None behind a dialog, which the receipt would replace. */
  const visibleAccountId = useMountedRef(isDialogOpen ? undefined : bill.id);

  /** Puts the request in the outbox, unless another window has charged the account or changed its lines. */
  const addToOutbox = async (sent: OutboxEntry) => {
    setBusyAccountId(bill.id);
    const obstacle = await accounts.runLocked(({ tabs }) => {
      const account = tabs.find(({ id }) => id === bill.id);
      const before = findAccountEntry(bill.id);
      const isSame = account && serializeBill(billOf(account, bill.currency)) === serializeBill(bill);
      if (!isSame || (before && !isNotStored(before.fate))) return 'hasChanged';
      if (!storeEntry(sent)) {
        removeEntry(sent);
        return 'notKept';
      }
      if (before) removeEntry(before);
      return undefined;
    });
    setBusyAccountId(undefined);
    if (obstacle) toastService.error(t(`sale.${obstacle}`), t(`sale.${obstacle}Note`));
    return !obstacle;
  };

  /** Closes the account of a stored sale and opens its receipt, which shows the change due. */
  const finish = async (sent: OutboxEntry, stored: object) => {
    const sale = saleOf(stored);
    const { id = '', changeDue = 0, name } = sent.account ?? {};
    // Synchronous, so that nothing can be pressed between closing the account and opening the receipt.
    flushSync(() => setBusyAccountId(id));
    await tabs.close(id, sent);
    removeEntry(sent);
    setBusyAccountId(undefined);
    const done = t(sale.payment_status === 'PENDING' ? 'sale.doneOnCredit' : 'sale.done');
    // After a month, the server only knows that the request was stored.
    if (sale.sale_id === undefined) return toastService.success(done);
    toastService.success(done, t('sale.invoice', { invoice: sale.invoice_number }));
    onSold(sale, changeDue, name);
  };

  /** Charges the selected account. */
  const charge = async (sent: OutboxEntry) => {
    if (!(await addToOutbox(sent))) return;
    const outcome = await sendEntry(sent);
    const stored = outcome?.state === 'stored' ? outcome.stored : undefined;
    // While the cashier is elsewhere, the request stays in the outbox until she reads its result. One that never arrived
    // always does: its money may be in the drawer.
    const isHere = visibleAccountId.current === bill.id;
    if (isHere && stored) await finish(sent, stored);
    if (isHere && outcome?.state === 'refused') {
      removeEntry(sent);
      toastService.error(t('common.error'), outcome.refusal.message);
      // The client is gone. Only users who may sell on credit could deselect it, and a paid sale needs none.
      const { field } = (outcome.refusal.data ?? {}) as { field?: string };
      if (field === 'client')
        tabs.edit(tab => ({ ...tab, selectedClientId: '', selectedClient: undefined }), bill.id);
    }
    // After a refusal, all is read again: the register may be closed, the terminal moved, or a permission removed.
    const isRegisterKnown =
      stored && sessionId !== undefined && saleOf(stored).register_session_id === sessionId;
    await (isRegisterKnown ? refreshProducts() : invalidateQueries());
  };

  return {
    /** Account whose charge or closing is being stored on the device. */
    busyAccountId,
    charge,
    /** Finishes an earlier charge if it was stored, and sends it again if it was not. */
    resume(sent: OutboxEntry) {
      const { fate, account } = sent;
      if (fate.state === 'stored') return finish(sent, fate.stored);
      if (!isNotStored(fate)) return;
      // Without the account there is nothing to charge again.
      return account?.id === bill.id ? charge(createRetry(sent)) : removeEntry(sent);
    },
  };
}

/** Refreshes only the products, which saves time while customers wait: a sale changes nothing else on the screen. */
const refreshProducts = () => queryClient.invalidateQueries({ queryKey: ['/products'] });

const saleOf = (stored: object) => ('sale' in stored ? stored.sale : stored) as StoredSale;

/** Lines and total of a bill as text, to compare them. The total alone would not show changes of free products. */
const serializeBill = ({ lines, total }: Bill) => JSON.stringify([lines, total]);
