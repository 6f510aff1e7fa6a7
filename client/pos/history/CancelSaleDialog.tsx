import { useState } from 'react';
import { useChange } from '../../shell/records/changes.ts';
import { request } from '../../shell/session/api.ts';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { ConfirmationDialog, Dialog } from '../../shell/ui/Dialog.tsx';
import { sumOf } from '../bill/money.ts';
import { type ChangedSale, invoiceNotice } from '../invoiceNotice.ts';
import type { PosSale } from '../records.ts';

/** Voids a sale, if it is really meant. */
export function CancelSaleDialog({ saleId, onClose }: { saleId: number; onClose: () => void }) {
  const { t } = useTexts();
  const money = useMoney();
  const [notice, setNotice] = useState<string>();
  const cancelling = useChange({
    change: () => request<ChangedSale & PosSale>(`/pos-sales/${saleId}/cancel`, { method: 'POST' }),
    refreshes: ['/pos-sales', '/stockMovements', '/products', '/reserved-quantities', '/pos-cash/sessions'],
    done: t('posOrders.saleCancelled'),
    doneNote: ({ payments }) =>
      t(payments.length > 0 ? 'posOrders.paidSaleCancelledDesc' : 'posOrders.saleCancelledDesc', {
        amount: money(sumOf(payments)),
      }),
    failed: t('posOrders.cancelError'),
    onDone: sale => {
      const due = invoiceNotice(sale, t);
      if (due) setNotice(due);
      else onClose();
    },
  });
  if (notice) {
    return (
      <Dialog
        title={t('posOrders.saleCancelled')}
        onClose={onClose}
        footer={<Button onClick={onClose}>{t('common.close')}</Button>}
      >
        {notice}
      </Dialog>
    );
  }
  return (
    <ConfirmationDialog
      title={t('posOrders.cancelSale')}
      action={t('posOrders.confirmCancelSaleButton')}
      isBusy={cancelling.isPending}
      onClose={onClose}
      onConfirm={() => cancelling.mutate(undefined)}
    >
      {t('posOrders.confirmCancelSale')}
    </ConfirmationDialog>
  );
}
