import { useMoney } from '../shell/session/companySettings.ts';
import type { PosSale } from './sale.ts';
import { useSaleTime } from './useSaleTime.ts';

/** Lists payments of a sale, one per line: "Efectivo: $ 2.000 · 14/03/2026 10:05". Undefined without payments. */
export function usePaymentText() {
  const money = useMoney();
  const timeOf = useSaleTime();
  const lineOf = ({ paymentMethod, amount, received_at }: PosSale['payments'][number]) =>
    `${paymentMethod.name}: ${money(amount)} · ${timeOf(received_at)}`;
  return (payments: PosSale['payments']) => payments.map(lineOf).join('\n') || undefined;
}
