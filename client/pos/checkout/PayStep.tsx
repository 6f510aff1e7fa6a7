import { ArrowLeft } from 'lucide-react';
import { roundMoney } from '../../../server/utils/amounts.ts';
import type { SessionMethod } from '../../operations/openRegister.ts';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { IconButton } from '../../shell/ui/Button.tsx';
import { Choice } from '../../shell/ui/Choices.tsx';
import { Notice } from '../../shell/ui/Signs.tsx';
import { orderTotal } from '../bill/cart.ts';
import {
  firstRows,
  isCash,
  isDivided,
  mainMethod,
  mayDivide,
  newSplitPayment,
  type Settlement,
} from '../bill/payments.ts';
import type { PosTab } from '../bill/posTab.ts';
import { CheckoutTally } from './CheckoutTally.tsx';
import { PaidTally } from './PaidTally.tsx';
import { PaymentRows } from './PaymentRows.tsx';
import { SinglePayment } from './SinglePayment.tsx';

interface PayStepProps {
  tab: PosTab;
  methods: readonly SessionMethod[];
  bill: Settlement;
  /** The cash that the customer hands over, as it is typed, and as a number if it is one. */
  received: string;
  handed: number | undefined;
  change: number;
  onReceive: (received: string) => void;
  /** Whether there is something else to do than to pay. */
  hasChoice: boolean;
  onChange: (values: Partial<PosTab>) => void;
  onBack: () => void;
}

/** The money: all of it by one method, or divided among several. */
export function PayStep(props: PayStepProps) {
  const { tab, methods, bill, hasChoice, received, handed, change, onReceive, onChange, onBack } = props;
  const { t } = useTexts();
  const money = useMoney();
  const { due, missing, problem } = bill;
  const method = mainMethod(tab.splitPayments, methods);
  const first = newSplitPayment(method?.payment_method_id);
  const isSplit = isDivided(tab);
  return (
    <>
      <CheckoutTally
        total={orderTotal(tab)}
        // What a saved sale has received is paid; the rest is not, until it is here.
        missing={tab.restoreMovement && !isSplit ? due : missing}
        change={change}
      />
      <div className="line">
        {hasChoice && <IconButton icon={ArrowLeft} label={t('checkout.back')} onClick={onBack} />}
        {mayDivide(tab) && (
          <Choice
            label={t('checkout.title')}
            value={isSplit ? 'divided' : 'single'}
            onChoose={way =>
              onChange({ splitPayments: way === 'divided' ? firstRows(tab, method) : [first] })
            }
            options={[
              { value: 'single', text: t('checkout.single') },
              { value: 'divided', text: t('checkout.divided') },
            ]}
          />
        )}
      </div>
      <PaidTally tab={tab} due={due} isSplit={isSplit} />
      {isSplit ? (
        <PaymentRows
          rows={tab.splitPayments}
          methods={methods}
          open={roundMoney(missing - bill.change)}
          onChange={splitPayments => onChange({ splitPayments })}
        />
      ) : (
        due > 0 && (
          <SinglePayment
            methods={methods}
            method={method}
            due={due}
            received={isCash(method) ? received : ''}
            handed={handed}
            onReceive={onReceive}
            onChoose={id => onChange({ splitPayments: [newSplitPayment(id)] })}
          />
        )
      )}
      <div className="problem">
        {problem && <Notice tone="warn">{t(`checkout.${problem}`, { amount: money(missing) })}</Notice>}
      </div>
    </>
  );
}
