import { ArrowLeft, Check, HandCoins, Receipt } from 'lucide-react';
import { useState } from 'react';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button, IconButton } from '../../shell/ui/Button.tsx';
import { Notice } from '../../shell/ui/Signs.tsx';
import type { Charge } from '../account/saleRequests.ts';
import { type Bill, type BillDialogProps, isOnCredit } from '../bill/bill.ts';
import { type Handed, isDivided, newSplitPayment, settle } from '../bill/payments.ts';
import { pendingGuests } from '../bill/splitGuests.ts';
import type { Cart } from '../cart/useCart.ts';
import { PendingGuestsDialog } from '../split/PendingGuestsDialog.tsx';
import { CheckoutStep } from './CheckoutStep.tsx';
import { CreditCheckoutPanel } from './CreditCheckoutPanel.tsx';
import { PayStep } from './PayStep.tsx';
import './checkout.css';

interface CheckoutDialogProps extends BillDialogProps {
  maySellOnCredit: boolean;
  cart: Pick<Cart, 'problem' | 'isVerifying'>;
  onCharge: (charge: Charge) => void;
}

/** Whoever owes nothing more, or pays off a credit, can only pay. */
const hasChoice = (bill: Bill, due: number) =>
  !bill.restoreMovement || (due > 0 && (!isOnCredit(bill) || bill.cartItems.length > 0));

/** From the choice to the money, or to the customer's account. */
export function CheckoutDialog(props: CheckoutDialogProps) {
  const { bill, methods, maySellOnCredit, cart, onEdit, onCharge, onClose } = props;
  const { total, restoreMovement: saved, splitGuests } = bill;
  const { t } = useTexts();
  const money = useMoney();
  const [handed, hand] = useState<Handed>();
  /** Why the order has to wait: other tills sell while the customer looks for the money. */
  const obstacle = cart.isVerifying ? t('checkout.verifying') : cart.problem;
  const settlement = settle(bill, methods, handed);
  const { method, due, missing, change, problem } = settlement;
  const [step, goTo] = useState<'choice' | 'pay' | 'credit'>(() => {
    // Whoever divides the money of a saved sale anew has chosen already.
    const isChosen = saved && isDivided(bill);
    return hasChoice(bill, due) && !isChosen ? 'choice' : 'pay';
  });
  const [isReminding, remind] = useState(false);
  const [client_id, chooseClient] = useState(bill.selectedClientId || String(saved?.client_id ?? ''));
  /** The client stays with the account, also when the sale is paid in the end. */
  const keepClient = (selectedClientId: string) => {
    chooseClient(selectedClientId);
    onEdit(tab => ({ ...tab, selectedClientId }));
  };
  /** Who is chosen, and was deleted since. */
  const gone =
    saved?.is_client_gone && client_id === String(saved.client_id) ? saved.client?.name : undefined;
  /** Why nobody can lend it. */
  const noCredit = [
    !maySellOnCredit && t('checkout.mayNotLend'),
    // What persons have paid of their shares would be forgotten.
    splitGuests.length > 0 && t('checkout.creditSharedNote'),
    due <= 0 && t('checkout.nothingDue'),
  ].find(Boolean);
  const back = hasChoice(bill, due) && (
    <IconButton icon={ArrowLeft} label={t('checkout.back')} onClick={() => goTo('choice')} />
  );

  /** Begins with a single payment: a division that was given up must not come back. */
  const payBill = () => {
    if (isDivided(bill))
      onEdit(tab => ({ ...tab, splitPayments: [newSplitPayment(method?.payment_method_id)] }));
    goTo('pay');
  };

  const isPaidAtOnce = !saved && splitGuests.length === 0;
  /** What ends each step. The choice only leads to another one. */
  const ends = {
    choice: undefined,
    credit: {
      icon: HandCoins,
      text: `${t('checkout.credit')} ${money(due)}`,
      title: t(client_id ? 'checkout.lend' : 'checkout.chooseClient'),
      isReady: client_id !== '' && !gone && !obstacle,
      onPress: () => onCharge({ client_id }),
    },
    pay: {
      icon: Check,
      text: t(saved && due === 0 ? 'sale.save' : 'checkout.charge'),
      isReady: !problem && !obstacle,
      onPress: () => (pendingGuests(bill, bill.currency).length > 0 ? remind(true) : onCharge(settlement)),
    },
  };

  return (
    <CheckoutStep
      total={total}
      // What a saved sale has received and persons have paid is here; the rest is not.
      missing={step === 'pay' && (isPaidAtOnce || isDivided(bill)) ? missing : due}
      change={step === 'pay' ? change : 0}
      end={ends[step]}
      onClose={onClose}
    >
      {step === 'choice' && (
        <>
          <div className="ways pair">
            <Button autoFocus icon={Receipt} onClick={payBill}>
              {t('checkout.charge')} <span className="money">{money(due)}</span>
            </Button>
            <Button icon={HandCoins} disabled={noCredit !== undefined} onClick={() => goTo('credit')}>
              {t('checkout.credit')} <span className="money">{money(due)}</span>
            </Button>
          </div>
          {noCredit && <p className="note">{noCredit}</p>}
        </>
      )}
      {step === 'credit' && (
        <>
          <div className="line">{back}</div>
          <CreditCheckoutPanel clientId={client_id} gone={gone} onChoose={keepClient} />
        </>
      )}
      {step === 'pay' && (
        <PayStep
          {...{ bill, methods, settlement, onEdit, back }}
          onReceive={amount => hand({ amount, due })}
        />
      )}
      {obstacle && <Notice tone="warn">{obstacle}</Notice>}
      {isReminding && !problem && !obstacle && (
        <PendingGuestsDialog {...props} change={change} onClose={() => remind(false)} />
      )}
    </CheckoutStep>
  );
}
