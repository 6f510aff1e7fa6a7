import { ArrowLeft, Check, HandCoins, Receipt } from 'lucide-react';
import { useState } from 'react';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button, IconButton } from '../../shell/ui/Button.tsx';
import { Notice } from '../../shell/ui/Signs.tsx';
import type { Charge } from '../account/saleRequests.ts';
import { type Bill, type BillDialogProps, isPartPaid } from '../bill/bill.ts';
import { type ReceivedCash, settle } from '../bill/payments.ts';
import { pendingGuests } from '../bill/splitGuests.ts';
import type { Cart } from '../cart/useCart.ts';
import { RefundNotice } from '../RefundNotice.tsx';
import { PendingGuestsDialog } from '../split/PendingGuestsDialog.tsx';
import { CheckoutStep } from './CheckoutStep.tsx';
import { CreditCheckoutPanel } from './CreditCheckoutPanel.tsx';
import { PayStep } from './PayStep.tsx';
import { useCreditClient } from './useCreditClient.ts';
import './checkout.css';

interface CheckoutDialogProps extends BillDialogProps {
  maySellOnCredit: boolean;
  /** Says where money and goods belong if the bill is not of the till where the cashier works. */
  otherTillNote: string | undefined;
  cart: Pick<Cart, 'problem' | 'isVerifying'>;
  onCharge: (charge: Charge) => void;
}

/**
 * True if the cashier can choose between payment and credit, also to correct the client of a credit. A paid sale, or an
 * unchanged credit with payments, can only be paid.
 */
const hasChoice = (bill: Bill, due: number) =>
  !bill.restoreMovement || (due > 0 && (!isPartPaid(bill.restoreMovement) || bill.cartItems.length > 0));

/** Charges a bill in two steps: the choice between payment and credit, and then its details. */
export function CheckoutDialog(props: CheckoutDialogProps) {
  const { bill, methods, maySellOnCredit, otherTillNote, cart, onEdit, onCharge, onClose } = props;
  const { total, restoreMovement: saved, splitGuests } = bill;
  const { t } = useTexts();
  const money = useMoney();
  const [received, setReceived] = useState<ReceivedCash>();
  /** Why the order cannot be charged now. Other terminals may sell the stock while this dialog is open. */
  const obstacle = cart.isVerifying ? t('checkout.verifying') : cart.problem;
  const settled = settle(bill, methods, received);
  // Change is only shown for a bill that can be charged: the cashier would hand it over.
  const settlement = obstacle ? { ...settled, change: 0 } : settled;
  const { due, missing, change, problem } = settlement;
  const isSplit = settlement.mode === 'split';
  const [step, goTo] = useState<'choice' | 'pay' | 'credit'>(() => {
    // Splitting the payments of a saved sale again implies the choice to pay.
    return hasChoice(bill, due) && !(saved && isSplit) ? 'choice' : 'pay';
  });
  const [isReminding, remind] = useState(false);
  const client = useCreditClient(props, step === 'credit');
  /** Why the bill cannot be sold on credit. */
  const creditObstacle = [
    !maySellOnCredit && t('checkout.mayNotLend'),
    // The payments of guests would be lost.
    splitGuests.length > 0 && t('checkout.creditSharedNote'),
    due <= 0 && t('checkout.nothingDue'),
  ].find(Boolean);
  const back = hasChoice(bill, due) && (
    <IconButton icon={ArrowLeft} label={t('checkout.back')} onClick={() => goTo('choice')} />
  );

  /** Starts with a single payment, so that a split that was given up does not return. */
  const payBill = () => {
    if (isSplit) onEdit(tab => ({ ...tab, splitTotal: undefined }));
    goTo('pay');
  };

  const isPaidAtOnce = !saved && splitGuests.length === 0;
  /** Buttons that complete each step. The choice has none, since it only leads to another step. */
  const submitButtons = {
    choice: undefined,
    credit: {
      icon: HandCoins,
      text: `${t('checkout.credit')} ${money(due)}`,
      title: t(client.id ? 'checkout.lend' : 'checkout.chooseClient'),
      isReady: client.id !== '' && !client.isGone && !obstacle,
      onPress: () => onCharge({ client_id: client.id }),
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
      // Money that was received before is here already. The rest of such a bill stays missing until it is charged.
      missing={step === 'pay' && (isPaidAtOnce || isSplit) ? missing : due}
      change={step === 'pay' ? change : 0}
      submit={submitButtons[step]}
      onClose={onClose}
    >
      <RefundNotice account={bill} />
      {otherTillNote && <Notice tone="warn">{otherTillNote}</Notice>}
      {step === 'choice' && (
        <>
          <div className="ways pair">
            <Button autoFocus icon={Receipt} onClick={payBill}>
              {t('checkout.charge')} <span className="money">{money(due)}</span>
            </Button>
            <Button icon={HandCoins} disabled={creditObstacle !== undefined} onClick={() => goTo('credit')}>
              {t('checkout.credit')} <span className="money">{money(due)}</span>
            </Button>
          </div>
          {creditObstacle && <p className="note">{creditObstacle}</p>}
        </>
      )}
      {step === 'credit' && (
        <>
          <div className="line">{back}</div>
          <CreditCheckoutPanel client={client} />
        </>
      )}
      {step === 'pay' && (
        <PayStep
          {...{ bill, methods, settlement, onEdit, back }}
          onReceive={amount => setReceived({ amount, due })}
        />
      )}
      {obstacle && <Notice tone="warn">{obstacle}</Notice>}
      {isReminding && !problem && !obstacle && (
        <PendingGuestsDialog {...props} change={change} onClose={() => remind(false)} />
      )}
    </CheckoutStep>
  );
}
