import type { ReactNode } from 'react';
import { isSettlementNote } from '../../../shared/settlementNotes.ts';
import { useDate, useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { formatShopTime } from '../../shell/values/times.ts';
import type { CreditSale } from './debts.ts';

interface CreditInvoiceProps {
  sale: CreditSale;
  /** Details that identify the sale. Missing ones are left out. */
  facts: readonly (string | false | null)[];
  children?: ReactNode;
}

/** A sale on credit with its payments. Shows their day of the week, which clients remember. */
export function CreditInvoice({ sale, facts, children }: CreditInvoiceProps) {
  const { t, language } = useTexts();
  const money = useMoney();
  const writeDate = useDate();
  /** For a payment that was divided, its whole amount: the client remembers that one. */
  const wholeOf = ({ amount, whole_amount }: CreditSale['payments'][number]) =>
    whole_amount !== null && whole_amount > amount
      ? t('creditAccounts.partOf', { whole: money(whole_amount) })
      : '';
  const dayOf = (time: string) => `${formatShopTime(time, 'weekday', language)} ${writeDate(time)}`;
  // The history also contains sales that were never owed.
  const isDebt = sale.balance > 0 || sale.payments.some(({ notes }) => isSettlementNote(notes));
  return (
    <>
      <strong>{sale.invoice_number}</strong> {children}
      <p className="note">{facts.filter(Boolean).join(' · ')}</p>
      {sale.payments.map(payment => (
        <p key={payment.sale_payment_id} className="note">
          {t(isDebt ? 'creditAccounts.paid' : 'creditAccounts.paidAtCounter', {
            amount: money(payment.amount),
            day: dayOf(payment.received_at),
          })}
          {wholeOf(payment)}
        </p>
      ))}
    </>
  );
}
