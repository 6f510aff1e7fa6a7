import { useMoney } from '../shell/session/companySettings.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import type { PosSale } from './sale.ts';
import { useSaleTime } from './useSaleTime.ts';

/**
 * Lists payments of a sale, one per line, with the till that holds each: "Efectivo: $ 2.000 · 14/03/2026 10:05 · Caja 1".
 * Undefined without payments.
 */
export function usePaymentText() {
  const { t } = useTexts();
  const money = useMoney();
  const timeOf = useSaleTime();
  const lineOf = ({
    paymentMethod,
    amount,
    terminal,
    received_at,
    is_counted,
  }: PosSale['payments'][number]) =>
    [
      `${paymentMethod.name}: ${money(amount)}`,
      timeOf(received_at),
      terminal?.terminal_name,
      is_counted && t('checkout.isCounted'),
    ]
      .filter(Boolean)
      .join(' · ');
  return (payments: PosSale['payments']) => payments.map(lineOf).join('\n') || undefined;
}
