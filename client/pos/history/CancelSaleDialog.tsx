import { useChange } from '../../shell/records/changes.ts';
import { useRecord } from '../../shell/records/lists.ts';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { ConfirmationDialog, Dialog } from '../../shell/ui/Dialog.tsx';
import type { PosSale } from '../sale.ts';
import { type ChangedSale, useDuties } from '../useDuties.ts';
import { useSaleTime } from '../useSaleTime.ts';

/** Voids a sale, if it is really meant. What is to be done then stands until somebody has read it. */
export function CancelSaleDialog({ sale, onClose }: { sale: PosSale; onClose: () => void }) {
  const { t } = useTexts();
  const money = useMoney();
  const dutiesOf = useDuties();
  const timeOf = useSaleTime();
  const { invoice_number, client, sale_date, total_amount } = sale;
  // The list may be old, and another till have taken more money since.
  const { data: current } = useRecord<PosSale>('/pos-sales', sale.sale_id);
  const [handBack] = dutiesOf({ ...current, status: 'CANCELLED' });
  const cancelling = useChange<void, ChangedSale>({
    change: () => ({ method: 'POST', path: `/pos-sales/${sale.sale_id}/cancel` }),
    title: `${t('posOrders.cancelSale')}: ${invoice_number} · ${money(total_amount)}`,
    done: t('posOrders.saleCancelled'),
    doneNote: t('posOrders.saleCancelledDesc'),
    failed: t('posOrders.cancelError'),
    onDone: cancelled => dutiesOf(cancelled).length === 0 && onClose(),
  });
  const due = dutiesOf(cancelling.data ?? {});
  return due.length > 0 ? (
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
      saving={cancelling}
      onClose={onClose}
      onConfirm={() => cancelling.mutate()}
    >
      {/* The rows of the list move whenever another till sells, also under the finger. */}
      <strong>
        {[invoice_number, client?.name, timeOf(sale_date), money(total_amount)].filter(Boolean).join(' · ')}
      </strong>
      <br />
      {t('posOrders.confirmCancelSale')} <strong>{handBack}</strong>
    </ConfirmationDialog>
  );
}
