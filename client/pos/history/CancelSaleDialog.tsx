import { useState } from 'react';
import { useChange } from '../../shell/records/changes.ts';
import { request } from '../../shell/session/api.ts';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { ConfirmationDialog, Dialog } from '../../shell/ui/Dialog.tsx';
import { sumOf } from '../bill/money.ts';
import { useDoublePress } from '../counter/useDoublePress.ts';
import { type ChangedSale, invoiceNotice } from '../invoiceNotice.ts';
import type { PosSale } from '../records.ts';

/** Voids a sale, if it is really meant. What is to be done then stands until somebody has read it. */
export function CancelSaleDialog({ sale, onClose }: { sale: PosSale; onClose: () => void }) {
  const { t } = useTexts();
  const money = useMoney();
  const [due, setDue] = useState<string[]>();
  // A second press on the question would close what follows it, unread.
  const guardPresses = useDoublePress();
  const handBack = ({ payments }: PosSale) =>
    payments.length > 0 ? t('posOrders.handBack', { amount: money(sumOf(payments)) }) : undefined;
  const cancelling = useChange({
    change: () => request<ChangedSale & PosSale>(`/pos-sales/${sale.sale_id}/cancel`, { method: 'POST' }),
    refreshes: ['/pos-sales', '/stockMovements', '/products', '/reserved-quantities', '/pos-cash/sessions'],
    done: t('posOrders.saleCancelled'),
    doneNote: t('posOrders.saleCancelledDesc'),
    failed: t('posOrders.cancelError'),
    onDone: cancelled => {
      const duties = [handBack(cancelled), invoiceNotice(cancelled, t)].filter(duty => duty !== undefined);
      if (duties.length > 0) setDue(duties);
      else onClose();
    },
  });
  return (
    <div onClickCapture={guardPresses}>
      {due ? (
        <Dialog
          title={t('posOrders.saleCancelled')}
          footer={<Button onClick={onClose}>{t('common.close')}</Button>}
        >
          {due.map(duty => (
            <p key={duty}>{duty}</p>
          ))}
        </Dialog>
      ) : (
        <ConfirmationDialog
          title={t('posOrders.cancelSale')}
          action={t('posOrders.confirmCancelSaleButton')}
          isBusy={cancelling.isPending}
          onClose={onClose}
          onConfirm={() => cancelling.mutate(undefined)}
        >
          {t('posOrders.confirmCancelSale')} <strong>{handBack(sale)}</strong>
        </ConfirmationDialog>
      )}
    </div>
  );
}
