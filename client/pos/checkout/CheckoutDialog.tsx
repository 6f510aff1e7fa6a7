import { Check, HandCoins, Receipt } from 'lucide-react';
import { type FormEvent, useId, useState } from 'react';
import { roundMoney } from '../../../server/utils/amounts.ts';
import type { SessionMethod } from '../../operations/openRegister.ts';
import { toastService } from '../../shell/notifications.ts';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { Dialog } from '../../shell/ui/Dialog.tsx';
import { useFocusOnFields } from '../../shell/ui/FormDialog.tsx';
import { orderTotal } from '../bill/cart.ts';
import { handedOver, settle } from '../bill/payments.ts';
import { isPartPaid, type Payment, type PosTab } from '../bill/posTab.ts';
import { pendingGuests } from '../bill/splitGuests.ts';
import { PendingGuestsDialog } from '../split/PendingGuestsDialog.tsx';
import { SplitGuestsDialog } from '../split/SplitGuestsDialog.tsx';
import { CheckoutTally } from './CheckoutTally.tsx';
import { CreditCheckoutPanel } from './CreditCheckoutPanel.tsx';
import { PayStep } from './PayStep.tsx';
import './checkout.css';

interface CheckoutDialogProps {
  tab: PosTab;
  methods: readonly SessionMethod[];
  maySellOnCredit: boolean;
  onChange: (values: Partial<PosTab>) => void;
  /** Without payments the sale is on credit. */
  onCharge: (payments: Payment[], changeDue?: number) => void;
  onClose: () => void;
}

/** From the choice to the money, or to the customer's account. */
export function CheckoutDialog(props: CheckoutDialogProps) {
  const { tab, methods, maySellOnCredit, onChange, onCharge, onClose } = props;
  const { t } = useTexts();
  const money = useMoney();
  const form = useId();
  const total = orderTotal(tab);
  const bill = settle(tab, methods, money);
  /** Whoever owes nothing more, or pays off a credit, has none. */
  const hasChoice = !tab.restoreMovement || (bill.due > 0 && !isPartPaid(tab));
  const [step, setStep] = useState<'choice' | 'pay' | 'credit'>(hasChoice ? 'choice' : 'pay');
  const fields = useFocusOnFields(step !== 'choice');
  const [guests, showGuests] = useState<'pending' | 'all'>();
  const [received, receive] = useState('');
  const handed = handedOver(tab, methods, bill.due, received);
  const change = Math.max(bill.change, roundMoney((handed ?? bill.due) - bill.due));
  const isPaying = step === 'pay';
  const isReady = isPaying ? !bill.problem : tab.selectedClientId !== '';
  const stepProps = { tab, onChange, onBack: () => setStep('choice') };

  const take = (payments: Payment[]) => onCharge(payments, change);
  const charge = () => (pendingGuests(tab).length > 0 ? showGuests('pending') : take(bill.payments));
  /** A sale on credit has no payments, so what persons have paid would be forgotten. */
  const sellOnCredit = () =>
    tab.splitGuests.length > 0
      ? toastService.error(t('checkout.creditShared'), t('checkout.creditSharedNote'))
      : onCharge([]);
  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (!isReady) return;
    if (isPaying) charge();
    else sellOnCredit();
  };

  return (
    <Dialog
      className="checkout"
      title={t('checkout.title')}
      onClose={onClose}
      footer={
        step !== 'choice' && (
          <>
            <Button onClick={onClose}>{t('common.cancel')}</Button>
            <Button
              kind="primary"
              type="submit"
              form={form}
              icon={isPaying ? Check : HandCoins}
              disabled={!isReady}
            >
              {isPaying
                ? t(bill.due > 0 || !tab.restoreMovement ? 'checkout.charge' : 'sale.save')
                : `${t('checkout.credit')} ${money(bill.due)}`}
            </Button>
          </>
        )
      }
    >
      <form
        ref={fields}
        id={form}
        className="step"
        noValidate
        onSubmit={submit}
        // A finger that rests on the key would go through all steps, and charge.
        onKeyDown={event => event.repeat && event.key === 'Enter' && event.preventDefault()}
      >
        {!isPaying && <CheckoutTally total={total} missing={bill.due} change={0} />}
        {step === 'choice' && (
          <div className="ways">
            <Button autoFocus icon={Receipt} onClick={() => setStep('pay')}>
              {t('checkout.charge')} <span className="money">{money(bill.due)}</span>
            </Button>
            <Button
              icon={HandCoins}
              disabled={!maySellOnCredit || bill.due <= 0}
              onClick={() => setStep('credit')}
            >
              {t('checkout.credit')} <span className="money">{money(bill.due)}</span>
            </Button>
          </div>
        )}
        {isPaying && (
          <PayStep
            {...stepProps}
            {...{ hasChoice, methods, bill, received, handed, change }}
            onReceive={receive}
          />
        )}
        {step === 'credit' && <CreditCheckoutPanel {...stepProps} />}
      </form>
      {guests === 'pending' && (
        <PendingGuestsDialog
          tab={tab}
          methods={methods}
          onChange={onChange}
          onCharge={take}
          onReview={() => showGuests('all')}
          onClose={() => showGuests(undefined)}
        />
      )}
      {guests === 'all' && (
        <SplitGuestsDialog
          tab={tab}
          methods={methods}
          onChange={onChange}
          onClose={() => showGuests(undefined)}
        />
      )}
    </Dialog>
  );
}
