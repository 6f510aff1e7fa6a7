import { useState } from 'react';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { Dialog } from '../../shell/ui/Dialog.tsx';
import { AmountList } from '../AmountList.tsx';
import type { Charge } from '../account/saleRequests.ts';
import { type BillDialogProps, billOf } from '../bill/bill.ts';
import { mainMethod, newSplitPayment, settle } from '../bill/payments.ts';
import { payAllShares, pendingGuests, sharedLine } from '../bill/splitGuests.ts';
import { SplitGuestsDialog } from './SplitGuestsDialog.tsx';
import '../../shell/ui/detailsList.css';
import './split.css';

interface PendingGuestsDialogProps extends BillDialogProps {
  /** Change for the cash that was received for all guests. */
  change: number;
  onCharge: (charge: Charge) => void;
}

/** Asks what to do about guests who have not paid yet, before the bill is charged. */
export function PendingGuestsDialog(props: PendingGuestsDialogProps) {
  const { bill, methods, change, onCharge, onClose } = props;
  const { t } = useTexts();
  const money = useMoney();
  const [isReviewing, review] = useState(false);
  const { currency } = bill;
  const pending = pendingGuests(bill, currency);
  const method = mainMethod(bill.splitPayments, methods);

  /** Charges the bill with all shares paid. The account itself stays unchanged until the sale is stored. */
  const payAll = () => {
    if (!method) return;
    const { payment_method_id } = method;
    const paid = payAllShares(bill, payment_method_id, currency);
    // The rest of the bill is paid with the same method, not with rows that were typed before.
    const splitPayments = [newSplitPayment(payment_method_id)];
    onCharge({ ...settle(billOf({ ...paid, splitPayments }, currency), methods), change });
  };

  if (isReviewing) return <SplitGuestsDialog {...props} />;
  return (
    <Dialog
      className="reminder"
      title={t('splitBill.reminder')}
      onClose={onClose}
      footer={
        <>
          <Button onClick={onClose}>{t('common.cancel')}</Button>
          <Button onClick={() => review(true)}>{t('splitBill.review')}</Button>
          {/* Disabled for an invalid share, which the total ignores. */}
          <Button kind="primary" disabled={pending.some(({ due }) => due === undefined)} onClick={payAll}>
            {t('splitBill.payAll')}
          </Button>
        </>
      }
    >
      <div className="details">
        <p>{t('splitBill.reminderNote', { product: sharedLine(bill)?.product.name })}</p>
        <AmountList
          rows={pending.map(({ name, due }) => [name, money(due)])}
          sum={[
            t('splitBill.pendingCount', { count: pending.length }),
            money(pending.reduce((sum, { due = 0 }) => sum + due, 0)),
          ]}
        />
        <p className="note">
          {t('splitBill.payAllNote', { method: `${method?.payment_method_name} ${money(bill.balance)}` })}
        </p>
      </div>
    </Dialog>
  );
}
