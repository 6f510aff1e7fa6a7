import { useChange } from '../../shell/records/changes.ts';
import { request } from '../../shell/session/api.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { ConfirmationDialog } from '../../shell/ui/Dialog.tsx';

/** Voids a sale, if it is really meant. */
export function CancelSaleDialog({ saleId, onClose }: { saleId: number; onClose: () => void }) {
  const { t } = useTexts();
  const cancelling = useChange({
    change: () => request(`/pos-sales/${saleId}/cancel`, { method: 'POST' }),
    refreshes: ['/pos-sales', '/stockMovements', '/products', '/reserved-quantities', '/pos-cash/sessions'],
    done: t('posOrders.saleCancelled'),
    doneNote: t('posOrders.saleCancelledDesc'),
    failed: t('posOrders.cancelError'),
    onDone: onClose,
  });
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
