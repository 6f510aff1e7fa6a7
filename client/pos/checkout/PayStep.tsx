import type { ReactNode } from 'react';
import { roundMoney } from '../../../shared/amounts.ts';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { RadioGroup } from '../../shell/ui/Choices.tsx';
import { Notice } from '../../shell/ui/Signs.tsx';
import type { BillDialogProps } from '../bill/bill.ts';
import {
  canSplitPayment,
  hasSplitPayment,
  initialPaymentRows,
  isPaymentReassigned,
  newSplitPayment,
  type Settlement,
} from '../bill/payments.ts';
import type { SplitPayment } from '../bill/posTab.ts';
import { PaymentRows } from './PaymentRows.tsx';
import { ReceivedPayments } from './ReceivedPayments.tsx';
import { SinglePayment } from './SinglePayment.tsx';

const MODES = ['single', 'divided'] as const;

interface PayStepProps extends Omit<BillDialogProps, 'onClose'> {
  settlement: Settlement;
  onReceive: (cash: number | undefined) => void;
  /** Back button, if there is another choice than to pay. */
  back: ReactNode;
}

/** Payment of a bill, with one method or split among several. */
export function PayStep(props: PayStepProps) {
  const { bill, methods, settlement, onReceive, onEdit, back } = props;
  const { t } = useTexts();
  const money = useMoney();
  const { method, due, missing, change, problem } = settlement;
  const single = newSplitPayment(method?.payment_method_id);
  const isSplit = hasSplitPayment(bill);
  const pay = (...splitPayments: SplitPayment[]) =>
    onEdit(tab => ({ ...tab, splitPayments, splitTotal: bill.rest }));
  return (
    <>
      <div className="line">
        {back}
        {canSplitPayment(bill) && (
          <RadioGroup
            label={t('checkout.title')}
            value={isSplit ? 'divided' : 'single'}
            onChoose={way => pay(...(way === 'divided' ? initialPaymentRows(bill, method) : [single]))}
            options={MODES.map(value => ({ value, text: t(`checkout.${value}`) }))}
          />
        )}
      </div>
      <ReceivedPayments bill={bill} />
      {isSplit ? (
        <PaymentRows
          rows={bill.splitPayments}
          methods={methods}
          open={roundMoney(missing - change)}
          onChange={rows => pay(...rows)}
        />
      ) : (
        (due > 0 || isPaymentReassigned(bill)) && (
          <SinglePayment
            methods={methods}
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
