import type { SessionMethod } from '../../operations/openRegister.ts';
import { toastService } from '../../shell/notifications.ts';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { Dialog } from '../../shell/ui/Dialog.tsx';
import { mainMethod, settle } from '../bill/payments.ts';
import type { Payment, PosTab } from '../bill/posTab.ts';
import { guestBalance, markPendingGuestsPaid, pendingGuests, sharedLine } from '../bill/splitGuests.ts';
import './split.css';

interface PendingGuestsDialogProps {
  tab: PosTab;
  methods: readonly SessionMethod[];
  onChange: (values: Partial<PosTab>) => void;
  onCharge: (payments: Payment[]) => void;
  onReview: () => void;
  onClose: () => void;
}

/** Reminds of the persons who have not paid before their bill is charged. */
export function PendingGuestsDialog(props: PendingGuestsDialogProps) {
  const { tab, methods, onChange, onCharge, onReview, onClose } = props;
  const { t } = useTexts();
  const money = useMoney();
  const pending = pendingGuests(tab);
  const method = mainMethod(tab.splitPayments, methods);

  const payAll = () => {
    if (!method) return;
    const splitGuests = markPendingGuestsPaid(tab.splitGuests, method.payment_method_id);
    const { payments, problem } = settle({ ...tab, splitGuests }, methods, money);
    if (problem) return toastService.error(t('common.warning'), t(`checkout.${problem}`));
    onChange({ splitGuests });
    onCharge(payments);
  };

  return (
    <Dialog
      className="reminder"
      title={t('splitBill.reminder')}
      onClose={onClose}
      footer={
        <>
          <Button onClick={onClose}>{t('common.cancel')}</Button>
          <Button onClick={onReview}>{t('splitBill.review')}</Button>
          <Button kind="primary" onClick={payAll}>
            {t('splitBill.payAll')}
          </Button>
        </>
      }
    >
      <div className="details">
        <p>{t('splitBill.reminderNote', { product: sharedLine(tab)?.product.name })}</p>
        <dl className="amounts">
          {pending.map(guest => (
            <div key={guest.id}>
              <dt>{guest.name}</dt>
              <dd>{money(guestBalance(guest))}</dd>
            </div>
          ))}
          <div className="strong">
            <dt>{t('splitBill.pendingCount', { count: pending.length })}</dt>
            <dd>{money(pending.reduce((sum, guest) => sum + (guestBalance(guest) ?? 0), 0))}</dd>
          </div>
        </dl>
        <p className="note">{t('splitBill.payAllNote', { method: method?.payment_method_name })}</p>
      </div>
    </Dialog>
  );
}
