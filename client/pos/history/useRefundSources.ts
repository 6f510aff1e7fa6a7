import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { sumOf } from '../bill/money.ts';
import type { PosSale } from '../sale.ts';
import { readTill } from '../till.ts';

/**
 * Says from which drawer to take the cash of a cancelled sale if not from that of this till. It is subtracted from the
 * register session that received it, so another drawer would lack it in the evening.
 */
export function useRefundSources() {
  const { t } = useTexts();
  const money = useMoney();
  const here = readTill();
  return (payments: PosSale['payments']) => {
    const cash = payments.filter(({ paymentMethod }) => paymentMethod.type === 'CASH');
    const sources = Map.groupBy(cash, each => `${each.terminal?.terminal_id} ${each.is_counted}`);
    return [...sources.values()].flatMap(received => {
      const [{ terminal, is_counted } = {}] = received;
      const isHere = !here || here === String(terminal?.terminal_id);
      if (!terminal || (isHere && !is_counted)) return [];
      const values = { amount: money(sumOf(received)), till: terminal.terminal_name };
      return t(`posOrders.${is_counted ? 'refundFromClosed' : 'refundFrom'}`, values);
    });
  };
}
