import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';

export interface ChangeDueProps {
  amount: number | undefined;
  /** Name of the customer's account, if the goods of another one are shown. */
  account?: string | undefined;
}

/** Change for the customer, in large figures that cashier and customer can read. */
export function ChangeDue({ amount = 0, account }: ChangeDueProps) {
  const { t } = useTexts();
  const money = useMoney();
  if (amount <= 0) return null;
  return (
    <dl className="change-due">
      <dt>
        {t('checkout.change')} {account && <small className="note">{account}</small>}
      </dt>
      <dd>{money(amount)}</dd>
    </dl>
  );
}
