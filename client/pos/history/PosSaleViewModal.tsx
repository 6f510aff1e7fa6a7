import { Fragment } from 'react';
import { RecordDialog } from '../../shell/records/RecordDialog.tsx';
import { useTexts } from '../../shell/texts/useTexts.ts';
import type { Details } from '../../shell/ui/DetailsList.tsx';
import type { PosSale } from '../sale.ts';
import { usePaymentText } from '../usePaymentText.ts';
import { useSaleTime } from '../useSaleTime.ts';
import { cashierOf } from './orders.ts';
import { PaymentBadge, ReplacementNote, StatusBadge } from './SaleBadges.tsx';
import { SaleContent } from './SaleContent.tsx';
import './history.css';

interface PosSaleViewModalProps {
  saleId: number;
  onClose: () => void;
}

/** Details of a saved sale, with its items. */
export function PosSaleViewModal({ saleId, onClose }: PosSaleViewModalProps) {
  const { t } = useTexts();
  const paymentTextOf = usePaymentText();
  const timeOf = useSaleTime();
  const detailsOf = (sale: PosSale): Details => {
    const { location, terminal, client } = sale;
    return [
      [t('posOrders.invoiceNumber'), sale.invoice_number],
      [t('posOrders.date'), timeOf(sale.sale_date)],
      [t('posOrders.location'), joinLines(location?.name, location?.address)],
      [t('posOrders.terminal'), terminal?.terminal_name],
      [t('posOrders.client'), joinLines(client?.name, client?.email, client?.phone) ?? t('posOrders.walkIn')],
      [t('posOrders.cashier'), cashierOf(sale)],
      [t('posOrders.paymentMethod'), paymentTextOf(sale.payments)],
      [t('posOrders.paymentStatus'), <PaymentBadge key="payment" sale={sale} />],
      [
        t('posOrders.status'),
        <Fragment key="status">
          <StatusBadge status={sale.status} />
          <ReplacementNote sale={sale} />
        </Fragment>,
      ],
    ];
  };
  return (
    <RecordDialog<PosSale>
      path="/pos-sales"
      id={saleId}
      className="sale-view"
      title={t('posOrders.viewSale')}
      notFound={t('posOrders.saleNotFound')}
      detailsOf={detailsOf}
      partsOf={sale => <SaleContent sale={sale} />}
      onClose={onClose}
    />
  );
}

/** Joins the known values, one per line. */
const joinLines = (...lines: (string | null | undefined)[]) => lines.filter(Boolean).join('\n') || undefined;
