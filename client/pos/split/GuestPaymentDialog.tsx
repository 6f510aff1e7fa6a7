import { useState } from 'react';
import { isOpen } from '../../../server/utils/amounts.ts';
import type { SessionMethod } from '../../operations/openRegister.ts';
import { toastService } from '../../shell/notifications.ts';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { AmountField } from '../../shell/ui/Field.tsx';
import { FormDialog } from '../../shell/ui/FormDialog.tsx';
import { readAmount, writeAmount } from '../../shell/values/amounts.ts';
import type { SplitGuest } from '../bill/posTab.ts';
import { readsAsNothing } from '../bill/received.ts';
import { addGuestPayment, guestBalance, guestPaidAmount } from '../bill/splitGuests.ts';
import { MethodField } from '../register/MethodField.tsx';
import { GuestPayments } from './SplitGuestCard.tsx';

interface GuestPaymentDialogProps {
  guest: SplitGuest;
  methods: readonly SessionMethod[];
  method: SessionMethod | undefined;
  onChooseMethod: (payment_method_id: number) => void;
  onChange: (guest: SplitGuest) => void;
  onClose: () => void;
}

/** Takes money from one person, who may pay the share by several methods. */
export function GuestPaymentDialog(props: GuestPaymentDialogProps) {
  const { guest, methods, method, onChooseMethod, onChange, onClose } = props;
  const { t } = useTexts();
  const money = useMoney();
  const balance = guestBalance(guest) ?? 0;
  const [typed, type] = useState(writeAmount(balance));
  const amount = typed.trim() ? readAmount(typed) : balance;
  const error = amount === undefined ? t('controls.badAmount') : amount === 0 && t('splitBill.noValue');

  const pay = () => {
    if (!method || !amount) return;
    const isAll = readsAsNothing(balance - amount, money);
    const paid = addGuestPayment(guest, method.payment_method_id, isAll ? balance : amount);
    const left = guestBalance(paid) ?? 0;
    onChange(paid);
    toastService.success(
      t('splitBill.added'),
      t('splitBill.addedNote', { amount: money(balance - left), name: guest.name }),
    );
    if (isOpen(left)) type(writeAmount(left));
    else onClose();
  };

  return (
    <FormDialog
      title={t('splitBill.payment')}
      note={t('splitBill.paymentNote')}
      submit={t('splitBill.addPayment')}
      isBusy={false}
      isReady={Boolean(method && amount && balance > 0)}
      onSubmit={pay}
      onClose={onClose}
    >
      <h3 className="whole">{guest.name}</h3>
      <dl className="whole amounts">
        <div>
          <dt>{t('splitBill.paid')}</dt>
          <dd>{money(guestPaidAmount(guest))}</dd>
        </div>
        <div>
          <dt>{t('splitBill.balance')}</dt>
          <dd>{money(balance)}</dd>
        </div>
      </dl>
      <div className="whole">
        <GuestPayments guest={guest} methods={methods} />
      </div>
      <MethodField label={t('checkout.method')} methods={methods} method={method} onChoose={onChooseMethod} />
      <AmountField
        label={t('splitBill.value')}
        placeholder={writeAmount(balance)}
        value={typed}
        error={error || undefined}
        onChange={event => type(event.target.value)}
      />
    </FormDialog>
  );
}
