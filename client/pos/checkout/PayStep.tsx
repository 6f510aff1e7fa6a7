import { ArrowLeft } from 'lucide-react';
import { roundMoney } from '../../../server/utils/amounts.ts';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { IconButton } from '../../shell/ui/Button.tsx';
import { Choice } from '../../shell/ui/Choices.tsx';
import { Notice } from '../../shell/ui/Signs.tsx';
import type { PosTab } from '../account/posTab.ts';
import { orderTotal } from '../cart/cart.ts';
import type { SessionMethod } from '../register/register.ts';
import { guestPaidAmount } from '../split/splitGuests.ts';
import { CheckoutTally } from './CheckoutTally.tsx';
import { PaymentRows } from './PaymentRows.tsx';
import { isCash, isDivided, mainMethod, mayDivide, newSplitPayment, type Settlement } from './payments.ts';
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
  onChange: (values: Partial<PosTab>) => void;
  onBack: () => void;
}

/** The money: all of it by one method, or divided among several. */
export function PayStep(props: PayStepProps) {
  const { tab, methods, bill, received, handed, change, onReceive, onChange, onBack } = props;
  const { t } = useTexts();
  const money = useMoney();
  const { due, missing, problem } = bill;
  const method = mainMethod(tab.splitPayments, methods);
  const first = newSplitPayment(method?.payment_method_id);
  const isSplit = isDivided(tab);
  return (
    <>
      <CheckoutTally total={orderTotal(tab)} missing={missing} change={change} />
      <div className="line">
        <IconButton icon={ArrowLeft} label={t('checkout.back')} onClick={onBack} />
        {mayDivide(tab) && (
          <Choice
            label={t('checkout.title')}
            value={isSplit ? 'divided' : 'single'}
            onChoose={way =>
              onChange({ splitPayments: way === 'divided' ? [first, newSplitPayment()] : [first] })
            }
            options={[
              { value: 'single', text: t('checkout.single') },
              { value: 'divided', text: t('checkout.divided') },
            ]}
          />
        )}
      </div>
      {tab.splitGuests.length > 0 && <GuestsTally tab={tab} due={due} />}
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

/** What the persons have paid of the bill, and what is left of it for now. */
function GuestsTally({ tab, due }: { tab: PosTab; due: number }) {
  const { t } = useTexts();
  const money = useMoney();
  return (
    <dl className="amounts">
      {tab.splitGuests.map(guest => (
        <div key={guest.id}>
          <dt>{guest.name}</dt>
          <dd>{money(guestPaidAmount(guest))}</dd>
        </div>
      ))}
      <div className="strong">
        <dt>{t('checkout.rest')}</dt>
        <dd>{money(due)}</dd>
      </div>
    </dl>
  );
}
