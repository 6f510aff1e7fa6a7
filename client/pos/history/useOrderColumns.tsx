import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import type { Column } from '../../shell/ui/DataTable.tsx';
import type { PosSale } from '../sale.ts';
import { useSaleTime } from '../useSaleTime.ts';
import { cashierOf, isCancelled } from './orders.ts';
import { PaymentBadge, ReplacementNote, StatusBadge } from './SaleBadges.tsx';
import './history.css';

/** Columns of the sales history. */
export function useOrderColumns(): Column<PosSale>[] {
  const { t } = useTexts();
  const money = useMoney();
  const timeOf = useSaleTime();
  const clientOf = ({ client }: PosSale) => client?.name ?? t('posOrders.walkIn');
  return [
    {
      title: t('posOrders.invoiceNumber'),
      place: 'item-cell',
      cell: sale => (
        <>
          <strong className="sale-number">{sale.invoice_number}</strong>
          <p className="note phone-only">{clientOf(sale)}</p>
          <p className="note sale-time">{timeOf(sale.sale_date)}</p>
          <ReplacementNote sale={sale} />
        </>
      ),
    },
    {
      title: t('posOrders.date'),
      isSpare: true,
      cell: sale => <span className="code">{timeOf(sale.sale_date)}</span>,
    },
    {
      title: t('posOrders.details'),
      cell: sale => {
        const facts = [
          [t('posOrders.location'), sale.location?.name],
          [t('posOrders.terminal'), sale.terminal?.terminal_name],
          [t('posOrders.client'), clientOf(sale)],
          [t('posOrders.cashier'), cashierOf(sale)],
        ];
        return (
          <ul className="sale-facts small-print">
            {facts.map(([label, value]) => value && <li key={label}>{`${label}: ${value}`}</li>)}
          </ul>
        );
      },
    },
    {
      title: t('posOrders.total'),
      place: 'figure',
      isAmount: true,
      cell: sale => (isCancelled(sale) ? <s>{money(sale.total_amount)}</s> : money(sale.total_amount)),
    },
    {
      title: t('posOrders.paymentStatus'),
      place: 'detail',
      // On a phone there is room for one badge, and a cancelled sale is neither paid nor pending.
      cell: sale =>
        isCancelled(sale) ? (
          <>
            <span className="not-phone">
              <PaymentBadge sale={sale} />
            </span>
            <span className="phone-only">
              <StatusBadge status={sale.status} />
            </span>
          </>
        ) : (
          <PaymentBadge sale={sale} />
        ),
    },
    { title: t('posOrders.status'), cell: ({ status }) => <StatusBadge status={status} /> },
  ];
}
