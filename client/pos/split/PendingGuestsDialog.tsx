import { useState } from 'react';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { Dialog } from '../../shell/ui/Dialog.tsx';
import { Amounts } from '../Amounts.tsx';
import type { Charge } from '../account/saleRequests.ts';
import { type BillDialogProps, billOf } from '../bill/bill.ts';
import { mainMethod, settle } from '../bill/payments.ts';
import { payAllShares, pendingGuests, sharedLine } from '../bill/splitGuests.ts';
import { SplitGuestsDialog } from './SplitGuestsDialog.tsx';
import '../../shell/ui/detailsList.css';
import './split.css';

interface PendingGuestsDialogProps extends BillDialogProps {
  /** What is given back of the cash that was handed over for all of them. */
  change: number;
  onCharge: (charge: Charge) => void;
}

/** Reminds of the persons who have not paid before their bill is charged. */
export function PendingGuestsDialog(props: PendingGuestsDialogProps) {
  const { bill, methods, change, onCharge, onClose } = props;
  const { t } = useTexts();
  const money = useMoney();
  const [isReviewing, review] = useState(false);
  const { currency } = bill;
  const pending = pendingGuests(bill, currency);
  const method = mainMethod(bill.splitPayments, methods);

  /** They have paid when the server has stored it. Until then the account stays as it is. */
  const payAll = () => {
    if (!method) return;
    const paid = payAllShares(bill, method.payment_method_id, currency);
    onCharge({ ...settle(billOf(paid, currency), methods), change });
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
          {/* The sum leaves out a share that cannot be read. */}
          <Button kind="primary" disabled={pending.some(({ due }) => due === undefined)} onClick={payAll}>
            {t('splitBill.payAll')}
          </Button>
        </>
      }
    >
      <div className="details">
        <p>{t('splitBill.reminderNote', { product: sharedLine(bill)?.product.name })}</p>
        <Amounts
          rows={pending.map(({ name, due }) => [name, money(due)])}
          sum={[
            t('splitBill.pendingCount', { count: pending.length }),
            money(pending.reduce((sum, { due = 0 }) => sum + due, 0)),
          ]}
        />
        <p className="note">{t('splitBill.payAllNote', { method: method?.payment_method_name })}</p>
      </div>
    </Dialog>
  );
}
