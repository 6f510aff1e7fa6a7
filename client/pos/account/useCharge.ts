import { useState } from 'react';
import { flushSync } from 'react-dom';
import { toastService } from '../../shell/notifications.ts';
import { queryClient, readAgain } from '../../shell/queryClient.ts';
import { useStillHere } from '../../shell/records/changes.ts';
import { isNotStored } from '../../shell/sending/fate.ts';
import { send, wishAgain } from '../../shell/sending/sendOnce.ts';
import { forget, keep, type Sent, sentFor } from '../../shell/sending/sent.ts';
import { refreshProfile } from '../../shell/session/profileRefresh.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { type Bill, billOf } from '../bill/bill.ts';
import type { PosSale } from '../sale.ts';
import type { ChangedSale } from '../useDuties.ts';
import type { SaleTabs } from './useSaleTabs.ts';

/** A changed sale does not tell which register was open when it was made. */
type StoredSale = Pick<PosSale, 'sale_id' | 'invoice_number' | 'payment_status'> &
  ChangedSale & { register_session_id?: number | null };

interface ChargeOptions {
  tabs: SaleTabs;
  /** The register that the counter believes to be open. */
  sessionId: number | undefined;
  /** The account in front; none while something is open that a receipt would push aside. */
  front: string | undefined;
  onSold: (sale: StoredSale, changeDue: number) => void;
}

/** Sends sales to the server, each of them once. Until its answer is read, the account stays as it was sent. */
export function useCharge({ tabs, sessionId, front, onSold }: ChargeOptions) {
  const { t } = useTexts();
  const [busyWith, setBusyWith] = useState<string>();
  // The answer may come after somebody has left the counter, or turned to another guest.
  const latest = useStillHere(front);

  /** What another window has sent for the account comes first, and what it has put in is still to be charged. */
  const claim = async (bill: Bill, sent: Sent) => {
    setBusyWith(bill.id);
    const obstacle = await tabs.accounts.decide(({ tabs }) => {
      const account = tabs.find(({ id }) => id === bill.id);
      const before = sentFor(bill.id);
      const isSame = account && goodsOf(billOf(account, bill.currency)) === goodsOf(bill);
      if (!isSame || (before && !isNotStored(before.fate))) return 'hasChanged';
      if (!keep(sent)) {
        forget(sent);
        return 'notKept';
      }
      if (before) forget(before);
      return undefined;
    });
    setBusyWith(undefined);
    if (obstacle) toastService.error(t(`sale.${obstacle}`), t(`sale.${obstacle}Note`));
    return !obstacle;
  };

  /** Ends the account of a sale that is stored, in front of whoever gives the change. */
  const finish = async (sent: Sent, stored: object) => {
    const sale = saleOf(stored);
    const { id = '', changeDue = 0 } = sent.account ?? {};
    // At once, for there is nothing to press between the end of an account and its receipt.
    flushSync(() => setBusyWith(id));
    await tabs.close(id, sent);
    forget(sent);
    setBusyWith(undefined);
    const done = t(sale.payment_status === 'PENDING' ? 'sale.doneOnCredit' : 'sale.done');
    // After a month the server knows no more than that it is stored.
    if (sale.sale_id === undefined) return toastService.success(done);
    toastService.success(done, t('sale.invoice', { invoice: sale.invoice_number }));
    onSold(sale, changeDue);
  };

  const charge = async (bill: Bill, sent: Sent) => {
    if (!(await claim(bill, sent))) return;
    const outcome = await send(sent);
    const stored = outcome?.state === 'stored' ? outcome.stored : undefined;
    // Otherwise it stays in sight until somebody reads it, and so does what never arrived: its money may lie there.
    const isHere = latest.current === bill.id;
    if (isHere && stored) await finish(sent, stored);
    if (isHere && outcome?.state === 'refused') {
      forget(sent);
      toastService.error(t('common.error'), outcome.refusal.message);
      // Whoever sells may have another role by now, or less of it.
      refreshProfile();
    }
    // After a refusal somebody may have closed the register, moved the terminal, or taken away a right.
    const isRegisterKnown =
      stored && sessionId !== undefined && saleOf(stored).register_session_id === sessionId;
    await (isRegisterKnown ? readShelf() : readAgain());
  };

  return {
    /** The account that the device is writing down as sent, or as over. */
    busyWith,
    charge,
    /** What became of a charge is read, or it is sent anew if it was not stored. */
    goOn(bill: Bill, sent: Sent) {
      const { fate, account } = sent;
      if (fate.state === 'stored') return finish(sent, fate.stored);
      if (!isNotStored(fate)) return;
      // Without its account there is nothing left to sell.
      return account?.id === bill.id ? charge(bill, wishAgain(sent)) : forget(sent);
    },
  };
}

/** A queue waits, and of all that the counter shows a sale has changed the shelf alone. */
const readShelf = () => queryClient.invalidateQueries({ queryKey: ['/products'] });

const saleOf = (stored: object) => ('sale' in stored ? stored.sale : stored) as StoredSale;

/** What is sold, and for how much. What costs nothing leaves the shelf, too. */
const goodsOf = ({ lines, total }: Bill) => JSON.stringify([lines, total]);
