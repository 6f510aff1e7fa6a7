import { useTexts } from '../../shell/texts/useTexts.ts';
import { Badge } from '../../shell/ui/Signs.tsx';
import type { PosSale } from '../sale.ts';
import { paymentText } from './orders.ts';

/** Payment status of a sale: paid or pending. */
export function PaymentBadge({ sale }: { sale: Pick<PosSale, 'payment_status'> }) {
  const { t } = useTexts();
  return (
    <Badge tone={sale.payment_status === 'PAID' ? 'good' : 'warn'}>
      {t(paymentText(sale.payment_status))}
    </Badge>
  );
}

const STATUSES = {
  COMPLETED: { tone: 'brand', text: 'posOrders.completed' },
  PENDING: { tone: 'warn', text: 'posOrders.pending' },
  CANCELLED: { tone: 'bad', text: 'posOrders.cancelled' },
} as const;

/** Status of a sale: completed, pending or cancelled. */
export function StatusBadge({ status }: Pick<PosSale, 'status'>) {
  const { t } = useTexts();
  const { tone, text } = STATUSES[status];
  return <Badge tone={tone}>{t(text)}</Badge>;
}

/** Number of the sale that has replaced a cancelled one. */
export function ReplacementNote({ sale }: { sale: Pick<PosSale, 'replaced_by'> }) {
  const { t } = useTexts();
  if (!sale.replaced_by) return null;
  return <p className="note">{t('posOrders.replacedBy', { invoice: sale.replaced_by.invoice_number })}</p>;
}
