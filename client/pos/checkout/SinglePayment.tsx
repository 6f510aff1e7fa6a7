import { difference } from '../../../shared/money.ts';
import type { SessionPaymentMethod } from '../../operations/openRegister.ts';
import { useMoney, useSettings } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { RadioGroup } from '../../shell/ui/Choices.tsx';
import { AmountField } from '../../shell/ui/NumberField.tsx';
import { writeAmount } from '../../shell/values/amounts.ts';
import { isCash, quickAmounts, type Settlement } from '../bill/payments.ts';

interface SinglePaymentProps {
  methods: readonly SessionPaymentMethod[];
  settlement: Settlement;
  /** Receives the cash from the customer, which only serves to calculate the change. */
  onReceive: (cash: number | undefined) => void;
  onChoose: (payment_method_id: number) => void;
}

/** Payment with one method. For cash, calculates the change. If nothing is due, only the method can be changed. */
export function SinglePayment(props: SinglePaymentProps) {
  const { methods, settlement, onReceive, onChoose } = props;
  const { method, due, cash, change } = settlement;
  const { t } = useTexts();
  const money = useMoney();
  const { currency } = useSettings();
  const lacking = difference(due, cash ?? due, currency);
  const isTooLittle = lacking > 0;
  const choice = (
    <RadioGroup
      look="methods"
      label={t('checkout.method')}
      value={`${method?.payment_method_id}`}
      onChoose={id => onChoose(Number(id))}
      options={methods.map(each => ({
        value: `${each.payment_method_id}`,
        text: each.payment_method_name,
      }))}
    />
  );
  if (due === 0) return choice;
  return (
    <>
      {choice}
      <div className="pair">
        <AmountField
          label={t('checkout.received')}
          placeholder={writeAmount(due)}
          // Enabled while the methods are still being read, so that it can have the focus from the start.
          disabled={method && !isCash(method)}
          amount={cash}
          onAmount={onReceive}
        />
        {/* With its label, because screen readers announce the same amount as change and as missing. */}
        <output className={isTooLittle ? 'field change warn' : 'field change'}>
          <span className="label">{t(isTooLittle ? 'checkout.missing' : 'checkout.quickChange')}</span>{' '}
          <strong>{money(isTooLittle ? lacking : change)}</strong>
        </output>
      </div>
      <div className="quick">
        {quickAmounts(due).map((amount, index) => (
          <Button key={amount} disabled={!isCash(method)} onClick={() => onReceive(amount)}>
            {index === 0 ? t('checkout.exact', { amount: money(amount) }) : money(amount)}
          </Button>
        ))}
      </div>
    </>
  );
}
