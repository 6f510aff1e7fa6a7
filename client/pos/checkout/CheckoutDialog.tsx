import { ArrowLeft, Check, HandCoins, Receipt } from 'lucide-react';
import { type FormEvent, useId, useState } from 'react';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button, IconButton } from '../../shell/ui/Button.tsx';
import { Dialog } from '../../shell/ui/Dialog.tsx';
import { useFocusOnFields } from '../../shell/ui/FormDialog.tsx';
import type { Charge } from '../account/saleRequests.ts';
import { type BillDialogProps, isOnCredit } from '../bill/bill.ts';
import { isDivided, settle } from '../bill/payments.ts';
import { pendingGuests } from '../bill/splitGuests.ts';
import { PendingGuestsDialog } from '../split/PendingGuestsDialog.tsx';
import { SplitGuestsDialog } from '../split/SplitGuestsDialog.tsx';
import { CheckoutTally } from './CheckoutTally.tsx';
import { CreditCheckoutPanel } from './CreditCheckoutPanel.tsx';
import { PayStep } from './PayStep.tsx';
import './checkout.css';

interface CheckoutDialogProps extends BillDialogProps {
  maySellOnCredit: boolean;
  onCharge: (charge: Charge) => void;
}

/** From the choice to the money, or to the customer's account. */
export function CheckoutDialog(props: CheckoutDialogProps) {
  const { bill, methods, maySellOnCredit, onEdit, onCharge, onClose } = props;
  const { t } = useTexts();
  const money = useMoney();
  const form = useId();
  const [handed, hand] = useState({ text: '', due: 0 });
  const settlement = settle(bill, methods, money, handed);
  const { due, problem } = settlement;
  const isSplit = isDivided(bill);
  /** Whoever owes nothing more, or pays off a credit, has none. */
  const hasChoice = !bill.restoreMovement || (due > 0 && (!isOnCredit(bill) || bill.cartItems.length > 0));
  /** Whoever divides the money of a saved sale anew has chosen already. */
  const isChosen = bill.restoreMovement && isSplit;
  const [step, setStep] = useState<'choice' | 'pay' | 'credit'>(hasChoice && !isChosen ? 'choice' : 'pay');
  const fields = useFocusOnFields(step !== 'choice');
  const [guests, showGuests] = useState<'pending' | 'all'>();
  const [client_id, chooseClient] = useState(
    String(bill.restoreMovement?.client_id ?? bill.selectedClientId),
  );
  const isPaying = step === 'pay';
  const isBegun = bill.restoreMovement || bill.splitGuests.length > 0;
  const isReady = isPaying ? !problem : client_id !== '';
  const back = hasChoice && (
    <IconButton icon={ArrowLeft} label={t('checkout.back')} onClick={() => setStep('choice')} />
  );
  const hideGuests = () => showGuests(undefined);

  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (!isReady) return;
    if (!isPaying) onCharge({ client_id });
    else if (pendingGuests(bill, money).length > 0) showGuests('pending');
    else onCharge(settlement);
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
                ? t(due > 0 || !bill.restoreMovement ? 'checkout.charge' : 'sale.save')
                : `${t('checkout.credit')} ${money(due)}`}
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
        <CheckoutTally
          total={bill.total}
          // What a saved sale has received and persons have paid is here; the rest is not.
          missing={isPaying && (isSplit || !isBegun) ? settlement.missing : due}
          change={isPaying ? settlement.change : 0}
        />
        {step === 'choice' && (
          <div className="ways pair">
            <Button autoFocus icon={Receipt} onClick={() => setStep('pay')}>
              {t('checkout.charge')} <span className="money">{money(due)}</span>
            </Button>
            <Button
              icon={HandCoins}
              // What persons have paid of their shares would be forgotten.
              disabled={!maySellOnCredit || due <= 0 || bill.splitGuests.length > 0}
              onClick={() => setStep('credit')}
            >
              {t('checkout.credit')} <span className="money">{money(due)}</span>
            </Button>
          </div>
        )}
        {step === 'choice' && bill.splitGuests.length > 0 && (
          <p className="note">{t('checkout.creditSharedNote')}</p>
        )}
        {isPaying && (
          <PayStep {...{ bill, methods, settlement, onEdit, back }} onReceive={text => hand({ text, due })} />
        )}
        {step === 'credit' && (
          <>
            <div className="line">{back}</div>
            <CreditCheckoutPanel clientId={client_id} onChoose={chooseClient} />
          </>
        )}
      </form>
      {guests === 'pending' && !problem && (
        <PendingGuestsDialog
          {...props}
          change={settlement.change}
          onReview={() => showGuests('all')}
          onClose={hideGuests}
        />
      )}
      {guests === 'all' && <SplitGuestsDialog {...props} onClose={hideGuests} />}
    </Dialog>
  );
}
