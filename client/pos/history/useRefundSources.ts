import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { sumOf } from '../bill/money.ts';
import type { PosSale } from '../sale.ts';
import { readTill } from '../till.ts';

/**
 * Says from where to take the refund of a cancelled sale if not from this till. It is subtracted from the register
 * session that received the money, so another drawer would lack it in the evening.
 */
export function useRefundSources() {
  const { t } = useTexts();
  const money = useMoney();
  const here = readTill();
  return (payments: PosSale['payments']) => {
    const sources = Map.groupBy(payments, each => `${each.terminal?.terminal_id} ${each.is_counted}`);
    return [...sources.values()].flatMap(received => {
      const [{ terminal, is_counted } = {}] = received;
      const isHere = !here || here === String(terminal?.terminal_id);
      if (!terminal || (isHere && !is_counted)) return [];
      const values = { amount: money(sumOf(received)), till: terminal.terminal_name };
      return t(`posOrders.${is_counted ? 'refundFromClosed' : 'refundFrom'}`, values);
    });
  };
}
