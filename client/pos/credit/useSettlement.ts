import { useState } from 'react';
import { roundMoney } from '../../../server/utils/amounts.ts';
import { toastService } from '../../shell/notifications.ts';
import { refresh } from '../../shell/records/changes.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Refusal, sendSale } from '../sendSale.ts';
import { ACCOUNTS, HISTORY } from './records.ts';
import { isShown, type Part, sumOf } from './settlement.ts';
import type { useOpenCredits } from './useOpenCredits.ts';

/** A payment that came to a stop. */
export interface Stop {
  total: number;
  /** How much of it is stored for certain. */
  stored: number;
  /** What has to be sent again as it was, because the answer was lost; the rest of the payment follows it. */
  lost: readonly Part[];
  /** Whether nobody knows about the first of them, because the sales could not be read either. */
  isUnknown: boolean;
}

/** Pays sales one after another. What a first try has stored, a second one does not pay again. */
export function useSettlement(credits: ReturnType<typeof useOpenCredits>, onDone: () => void) {
  const { t } = useTexts();
  const [isSending, setSending] = useState(false);
  const [stop, setStop] = useState<Stop>();

  /** The parts that have no answer, with the reason for the first of them. */
  const carryOut = async (parts: readonly Part[]) => {
    for (const [index, part] of parts.entries()) {
      const path = `/pos-cash/sales/${part.sale.sale_id}/settle`;
      try {
        await sendSale({ path, method: 'POST', body: part.body }, part === stop?.lost[0]);
      } catch (error) {
        return { error: error as Error, left: parts.slice(index) };
      }
    }
    return undefined;
  };

  /** Reads the sales again, which show whether the payment without an answer is stored. */
  const stopAt = async (total: number, left: readonly Part[], isLost: boolean): Promise<Stop> => {
    const { data = [], isError } = await credits.refetch();
    const [last] = left;
    const found = isLost && !isError && last && isShown(last, data) ? last.amount : 0;
    return {
      total,
      stored: roundMoney(total - sumOf(left) + found),
      lost: isLost ? left : [],
      isUnknown: isLost && isError,
    };
  };

  const send = async (parts: readonly Part[]) => {
    setSending(true);
    const failure = await carryOut(parts);
    if (failure) {
      const { error, left } = failure;
      toastService.error(t('settlement.failed'), error.message);
      const total = parts === stop?.lost ? stop.total : sumOf(parts);
      setStop(await stopAt(total, left, !(error instanceof Refusal)));
    } else {
      toastService.success(t('settlement.done'), t('settlement.doneNote'));
      onDone();
    }
    setSending(false);
    await refresh(ACCOUNTS, HISTORY, '/pos-sales', '/pos-cash/sessions');
  };
  return { isSending, stop, send };
}
