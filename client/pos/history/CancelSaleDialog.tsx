import { useOutboxMutation } from '../../shell/outbox/useOutboxMutation.ts';
import { useApiSnapshot } from '../../shell/records/useSnapshot.ts';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { ConfirmationDialog, Dialog } from '../../shell/ui/Dialog.tsx';
import { sumOf } from '../bill/money.ts';
import type { PosSale } from '../sale.ts';
import { type ChangedSale, useManualSteps } from '../useManualSteps.ts';
import { useSaleTime } from '../useSaleTime.ts';
import { useRefundSources } from './useRefundSources.ts';
import './history.css';

/** Cancels a sale after a confirmation. If manual steps remain, it stays open and shows them. */
export function CancelSaleDialog({ sale, onClose }: { sale: PosSale; onClose: () => void }) {
  const { t } = useTexts();
  const money = useMoney();
  const manualStepsOf = useManualSteps();
  const timeOf = useSaleTime();
  // Read again, because another terminal may have taken more money since the list was read.
  const { data: current, error, refetch } = useApiSnapshot<PosSale>(`/pos-sales/${sale.sale_id}`);
  const { invoice_number, client, location, sale_date, total_amount, payments } = current ?? sale;
  const refundSources = useRefundSources()(payments).map(source => (
    <strong key={source} className="sale-step refund-source">
      {source}
    </strong>
  ));
  const cancelling = useOutboxMutation<void, ChangedSale>({
    change: () => ({
      method: 'POST',
      path: `/pos-sales/${sale.sale_id}/cancel`,
      body: { total_amount, paid_before: current && sumOf(current.payments) },
    }),
    title: `${t('posOrders.cancelSale')}: ${invoice_number} · ${money(total_amount)}`,
    done: t('posOrders.saleCancelled'),
    doneNote: t('posOrders.saleCancelledDesc'),
    failed: t('posOrders.cancelError'),
    snapshot: { refetch },
    onDone: cancelled => manualStepsOf(cancelled).length === 0 && onClose(),
  });
  const manualSteps = manualStepsOf(cancelling.data ?? {});
  return manualSteps.length > 0 ? (
    <Dialog
      title={t('posOrders.saleCancelled')}
      footer={<Button onClick={onClose}>{t('common.close')}</Button>}
    >
      {refundSources}
      {manualSteps.map(step => (
        <p key={step} className="sale-step">
          {step}
        </p>
      ))}
    </Dialog>
  ) : (
    <ConfirmationDialog
      title={t('posOrders.cancelSale')}
      action={t('posOrders.confirmCancelSaleButton')}
      isReady={current !== undefined}
      saving={cancelling}
      onClose={onClose}
      onConfirm={() => cancelling.mutate()}
    >
      {refundSources}
      {/* Identifies the sale: rows move when another terminal sells, so the press may have hit the wrong one. */}
      <strong>
        {[invoice_number, client?.name, timeOf(sale_date), money(total_amount)].filter(Boolean).join(' · ')}
      </strong>
      <br />
      {t('posOrders.confirmCancelSale')}{' '}
      {location && t('posOrders.goodsReturnTo', { location: location.name })} {error?.message}
      {manualStepsOf({ ...current, status: 'CANCELLED' }).map(step => (
        <strong key={step} className="sale-step">
          {step}
        </strong>
      ))}
    </ConfirmationDialog>
  );
}
