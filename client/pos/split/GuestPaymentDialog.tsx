/*
 * Takes one payment of a guest and hands it to the parent, which owns the guest and the chosen
 * method; only the typed amount is kept here. Each render derives what is left, the change and
 * whether the form can be submitted from that amount and the open balance. Submitting passes on
 * the payment first and then the change, and clears the typed amount. The dialog closes itself
 * only when the balance is covered, so that a guest can go on with another method.
 */
import { useState } from 'react';
import { difference } from '../../../shared/money.ts';
import type { SessionPaymentMethod } from '../../operations/openRegister.ts';
import { toastService } from '../../shell/notifications.ts';
import { useMoney, useSettings } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { FormDialog } from '../../shell/ui/FormDialog.tsx';
import { moveFocusAfterSubmit } from '../../shell/ui/guardPresses.ts';
import { AmountField } from '../../shell/ui/NumberField.tsx';
import { Badge } from '../../shell/ui/Signs.tsx';
import { writeAmount } from '../../shell/values/amounts.ts';
import { AmountList } from '../AmountList.tsx';
import { findMethod, isCash } from '../bill/payments.ts';
import type { SplitGuest } from '../bill/posTab.ts';
import { type Guest, payShare } from '../bill/splitGuests.ts';
import { PaymentMethodField } from '../register/PaymentMethodField.tsx';

export interface GuestPaymentDialogProps {
  guest: Guest;
  methods: readonly SessionPaymentMethod[];
  method: SessionPaymentMethod | undefined;
  onChooseMethod: (payment_method_id: number) => void;
  /**
   * Gets a function that works out the changed values from a guest, not the values themselves.
   */
  onChange: (values: (guest: Guest) => Partial<SplitGuest>) => void;
  /** Receives the change for the guest, who may still wait for it when the dialog is closed. */
  onChangeDue: (amount: number) => void;
  onClose: () => void;
}

/** Adds a payment of one guest, who can pay the share with several methods. */
export function GuestPaymentDialog(props: GuestPaymentDialogProps) {
  const { guest, methods, method, onChooseMethod, onChange, onChangeDue, onClose } = props;
  const { t } = useTexts();
  const money = useMoney();
  const { currency } = useSettings();
  const { name, paid, balance = 0 } = guest;
  // Undefined until something is typed, so the field shows the balance. The object around the
  // amount tells this from a field that was emptied, `{ amount: undefined }`, which must stay
  // empty instead of filling up again.
  const [typed, type] = useState<{ amount: number | undefined }>();
  const shown = typed ? typed.amount : balance;
  // An empty field means the whole open amount.
  const amount = shown ?? balance;
  // Negative when more is given than is open: with a balance of 30 and an amount of 50, `left` is
  // -20 and `change` is 20.
  const left = difference(balance, amount, currency);
  const change = Math.max(0, -left);
  // Change is only given for cash. With another method, an amount above the balance blocks the
  // form.
  const isTooMuch = change > 0 && !isCash(method);
  // The check of the balance is needed for cash: with nothing open, any amount would otherwise
  // pass and come back whole as change.
  const isReady = method !== undefined && amount > 0 && !isTooMuch && balance > 0;
  // A negative amount shows no error, but `isReady` still keeps it from being submitted.
  const error = amount === 0 ? t('splitBill.noValue') : isTooMuch ? t('checkout.tooMuch') : undefined;

  const pay = () => {
    if (!method) return;
    onChange(payShare(method.payment_method_id, amount));
    onChangeDue(change);
    // Names only the part that goes towards the share: of 50 given for a balance of 30, the note
    // says 30 and adds the change of 20.
    const note = t('splitBill.addedNote', { amount: money(Math.min(amount, balance)), name });
    const back = change > 0 ? ` ${t('checkout.change')}: ${money(change)}` : '';
    toastService.success(t('splitBill.added'), note + back);
    // Back to untyped, so that after a part payment the field offers the balance that is then
    // open.
    type(undefined);
    moveFocusAfterSubmit();
    // `left` is from the render before this payment: 0 or less means that it covers the balance.
    if (left <= 0) onClose();
  };

  return (
    <FormDialog
      title={t('splitBill.payment')}
      note={t('splitBill.paymentNote')}
      submit={t('splitBill.addPayment')}
      isReady={isReady}
      onSubmit={pay}
      onClose={onClose}
    >
      <h3 className="whole">{name}</h3>
      <AmountList
        rows={[
          [t('splitBill.paid'), money(paid)],
          [t('splitBill.balance'), money(balance)],
        ]}
        sum={change > 0 && isReady && [t('checkout.change'), money(change)]}
      />
      <div className="whole">
        <GuestPayments guest={guest} methods={methods} />
      </div>
      <PaymentMethodField
        label={t('checkout.method')}
        methods={methods}
        method={method}
        onChoose={onChooseMethod}
      />
      <AmountField
        label={t('splitBill.value')}
        placeholder={writeAmount(balance)}
        amount={shown}
        error={error}
        onAmount={amount => type({ amount })}
      />
    </FormDialog>
  );
}

/** Payments of a guest, in the order in which they were made. */
export function GuestPayments({ guest, methods }: Pick<GuestPaymentDialogProps, 'guest' | 'methods'>) {
  const { t } = useTexts();
  const money = useMoney();
  if (guest.payments.length === 0) return null;
  // A payment may have been made with a method that is not in `methods`; its badge then shows the
  // id instead of a name.
  return (
    <p className="marks">
      {guest.payments.map(({ id, payment_method_id, amount }) => (
        <Badge key={id}>
          {findMethod(methods, payment_method_id)?.payment_method_name ??
            `${t('checkout.method')} ${payment_method_id}`}{' '}
          {money(amount)}
        </Badge>
      ))}
    </p>
  );
}
