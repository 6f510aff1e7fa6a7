import { useState } from 'react';
import { useChange } from '../../shell/records/changes.ts';
import { request } from '../../shell/session/api.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { ConfirmationDialog, Dialog } from '../../shell/ui/Dialog.tsx';

interface Cancelled {
  /** The tax authority has accepted it, and a cancelled sale takes it back with a credit note. */
  invoice_to_credit?: string;
}

/** Voids a sale, if it is really meant. */
export function CancelSaleDialog({ saleId, onClose }: { saleId: number; onClose: () => void }) {
  const { t } = useTexts();
  const [invoice, setInvoice] = useState<string>();
  const cancelling = useChange({
    change: () => request<Cancelled>(`/pos-sales/${saleId}/cancel`, { method: 'POST' }),
    refreshes: ['/pos-sales', '/stockMovements', '/products', '/reserved-quantities', '/pos-cash/sessions'],
    done: t('posOrders.saleCancelled'),
    doneNote: t('posOrders.saleCancelledDesc'),
    failed: t('posOrders.cancelError'),
    onDone: ({ invoice_to_credit }) => (invoice_to_credit ? setInvoice(invoice_to_credit) : onClose()),
  });
  if (invoice) {
    return (
      <Dialog
        title={t('posOrders.saleCancelled')}
        onClose={onClose}
        footer={<Button onClick={onClose}>{t('common.close')}</Button>}
      >
        {t('posOrders.creditNoteDue', { invoice })}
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
