import { ArrowLeft } from 'lucide-react';
import { roundMoney } from '../../../server/utils/amounts.ts';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { IconButton } from '../../shell/ui/Button.tsx';
import { Choice } from '../../shell/ui/Choices.tsx';
import { Notice } from '../../shell/ui/Signs.tsx';
import type { BillDialogProps } from '../bill/bill.ts';
import {
  firstRows,
  isDivided,
  mainMethod,
  mayDivide,
  newSplitPayment,
  type Settlement,
} from '../bill/payments.ts';
import type { SplitPayment } from '../bill/posTab.ts';
import { CheckoutTally } from './CheckoutTally.tsx';
import { PaidTally } from './PaidTally.tsx';
import { PaymentRows } from './PaymentRows.tsx';
import { SinglePayment } from './SinglePayment.tsx';

interface PayStepProps extends Omit<BillDialogProps, 'onClose'> {
  settlement: Settlement;
  onReceive: (cash: string) => void;
  /** None where there is nothing else to do than to pay. */
  onBack: (() => void) | undefined;
}

/** The money: all of it by one method, or divided among several. */
export function PayStep(props: PayStepProps) {
  const { bill, methods, settlement, onReceive, onEdit, onBack } = props;
  const { t } = useTexts();
  const money = useMoney();
  const { due, missing, change, problem } = settlement;
  const method = mainMethod(bill.splitPayments, methods);
  const single = newSplitPayment(method?.payment_method_id);
  const isSplit = isDivided(bill);
  const pay = (...splitPayments: SplitPayment[]) =>
    onEdit(tab => ({ ...tab, splitPayments, splitTotal: bill.rest }));
  return (
    <>
      <CheckoutTally
        total={bill.total}
        // What a saved sale has received and persons have paid is here; the rest is not.
        missing={(bill.restoreMovement || bill.splitGuests.length > 0) && !isSplit ? due : missing}
        change={change}
      />
      <div className="line">
        {onBack && <IconButton icon={ArrowLeft} label={t('checkout.back')} onClick={onBack} />}
        {mayDivide(bill) && (
          <Choice
            label={t('checkout.title')}
            value={isSplit ? 'divided' : 'single'}
            onChoose={way => pay(...(way === 'divided' ? firstRows(bill, method) : [single]))}
            options={[
              { value: 'single', text: t('checkout.single') },
              { value: 'divided', text: t('checkout.divided') },
            ]}
          />
        )}
      </div>
      <PaidTally bill={bill} due={due} />
      {isSplit ? (
        <PaymentRows
          rows={bill.splitPayments}
          methods={methods}
          open={roundMoney(missing - change)}
          onChange={rows => pay(...rows)}
        />
      ) : (
        due > 0 && (
          <SinglePayment
            methods={methods}
            method={method}
            settlement={settlement}
            onReceive={onReceive}
            onChoose={id => pay(newSplitPayment(id))}
          />
        )
      )}
      <div className="problem">
        {problem && <Notice tone="warn">{t(`checkout.${problem}`, { amount: money(missing) })}</Notice>}
      </div>
    </>
  );
}
