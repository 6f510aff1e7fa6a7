import type { ReactNode } from 'react';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { RadioGroup } from '../../shell/ui/Choices.tsx';
import { Notice } from '../../shell/ui/Signs.tsx';
import type { BillDialogProps } from '../bill/bill.ts';
import {
  canSplitPayment,
  initialPaymentRows,
  newSplitPayment,
  type Settlement,
  setSplitPayments,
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
  const { mode, method, due, missing, problem } = settlement;
  const single = newSplitPayment(method?.payment_method_id);
  const pay = (...rows: SplitPayment[]) => onEdit(setSplitPayments(bill, ...rows));
  return (
    <>
      <div className="line">
        {back}
        {canSplitPayment(bill) && (
          <RadioGroup
            label={t('checkout.title')}
            value={mode === 'split' ? 'divided' : 'single'}
            onChoose={way => pay(...(way === 'divided' ? initialPaymentRows(bill, method) : [single]))}
            options={MODES.map(value => ({ value, text: t(`checkout.${value}`) }))}
          />
        )}
      </div>
      <ReceivedPayments {...{ bill, mode }} />
      {mode === 'split' ? (
        <PaymentRows
          rows={bill.splitPayments}
          methods={methods}
          total={bill.rest}
          onChange={rows => pay(...rows)}
        />
      ) : (
        (due > 0 || mode === 'reassigned') && (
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
