import { useState } from 'react';
import { roundMoney } from '../../../server/utils/amounts.ts';
import { toastService } from '../../shell/notifications.ts';
import { refresh } from '../../shell/records/changes.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Refusal, sendSale } from '../sendSale.ts';
import { ACCOUNTS, HISTORY } from './records.ts';
import { begin, divide, keep, type Payment, type SettleTarget, stillOpen, takeUp } from './settlement.ts';
import { useOpenCredits } from './useOpenCredits.ts';

/** Pays sales one after another. What has lost its answer comes before any other payment, and goes out as it was. */
export function useSettlement(wanted: SettleTarget, onDone: () => void) {
  const { t } = useTexts();
  const [isSending, setSending] = useState(false);
  const [payment, setPayment] = useState(() => takeUp(wanted));
  const { target } = payment;
  const credits = useOpenCredits(target.clientId);
  const sales = stillOpen(target, credits.data);

  /** Sends what is left, and tells where that came to a stop. */
  const carryOut = async (sent: Payment): Promise<Payment | undefined> => {
    const [part, ...left] = sent.left;
    if (!part) return undefined;
    try {
      if (!keep({ ...sent, isLost: true })) throw new Refusal(t('sale.notKeptNote'));
      await sendSale(part.request, sent.isLost);
    } catch (error) {
      toastService.error(t('settlement.failed'), (error as Error).message);
      return { ...sent, isLost: !(error instanceof Refusal) };
    }
    return carryOut({ ...sent, isLost: false, stored: roundMoney(sent.stored + part.amount), left });
  };

  const send = async (next: Payment) => {
    setSending(true);
    const stopped = await carryOut(next);
    keep(stopped ?? { ...next, isLost: false });
    if (!stopped) {
      toastService.success(t('settlement.done'), t('settlement.doneNote'));
      onDone();
    }
    await refresh(ACCOUNTS, HISTORY, '/pos-sales', '/pos-cash/sessions');
    if (stopped) setPayment(stopped);
    setSending(false);
  };
  return {
    isSending,
    payment,
    credits,
    sales,
    repeat: () => send(payment),
    pay: (total: number, terminalId: number, how: object) =>
      send(begin({ ...target, sales }, total, divide(total, sales, terminalId, how))),
  };
}
