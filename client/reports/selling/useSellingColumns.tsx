/*
 * Describes how one line of the selling report is shown in a table, cell by cell. The hook takes
 * the writers for dates, money and unit prices from the company settings and wraps them in small
 * helpers. The separate columns and the combined product cell call the same helpers, so a value
 * reads alike wherever it appears. Sorting is only named here: each column gives a sort key and no
 * function to compare lines.
 */
import { useDate, useMoney, useUnitPrice } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import type { Column } from '../../shell/ui/DataTable.tsx';
import { Badge } from '../../shell/ui/Signs.tsx';
import { formatNumber } from '../../shell/values/formatNumber.ts';
import { isCancelled, type SellingReportLine, unitOf } from './sellingLines.ts';

/**
 * The order status indexes this map directly, so a new status needs an entry here as well as a
 * text under reports.words.
 */
const TONES = { COMPLETED: 'good', PENDING: 'warn', CANCELLED: 'bad' } as const;

/** Columns of the selling report. In narrow windows, the product column includes the hidden ones. */
export function useSellingColumns(): Column<SellingReportLine>[] {
  const { t } = useTexts();
  const writeDate = useDate();
  const money = useMoney();
  const writePrice = useUnitPrice();
  const dateOf = ({ order_date }: SellingReportLine) => writeDate(order_date);
  // A line with no unit, or an empty one, gets the translated word for pieces: 3 with the unit kg
  // reads "3 kg".
  const quantityOf = (line: SellingReportLine) =>
    `${formatNumber(line.quantity_sold)} ${unitOf(line) || t('reports.pieces')}`;
  // The id decides, not the name. A customer without client_id is written as a walk-in even if a
  // name is present.
  const customerOf = ({ customer }: SellingReportLine) =>
    customer.client_id ? customer.name : t('reports.walkIn');
  // Same rule as for customers: without a location_id the name is ignored.
  const placeOf = ({ location }: SellingReportLine) =>
    location.location_id ? location.name : t('reports.unknownLocation');
  return [
    { title: t('reports.order'), sortKey: 'order_id', text: 'code', cell: line => `#${line.order_id}` },
    { title: t('reports.orderDate'), sortKey: 'order_date', text: 'code', cell: dateOf },
    {
      title: t('reports.orderStatus'),
      sortKey: 'order_status',
      place: 'detail',
      cell: ({ order_status }) => (
        <Badge tone={TONES[order_status]}>{t(`reports.words.${order_status}`)}</Badge>
      ),
    },
    {
      title: t('reports.location'),
      sortKey: 'location_name',
      cell: line => <WithNote text={placeOf(line)} note={line.location.address} />,
    },
    {
      title: t('reports.customer'),
      sortKey: 'customer_name',
      cell: line => <WithNote text={customerOf(line)} note={line.customer.email} />,
    },
    {
      title: t('reports.product'),
      sortKey: 'product_name',
      place: 'item-cell',
      // Repeats values of the other columns; the class names control which of them appear at which
      // width. The product may be missing, which leaves the name empty and omits the code below
      // it.
      cell: line => (
        <>
          <strong>{line.product?.name}</strong>
          {line.product?.sku && <p className="small-note not-phone">{line.product.sku}</p>}
          <p className="note instead-of-spare">
            {quantityOf(line)} × {writePrice(line.unit_price)}
          </p>
          <p className="note phone-only">
            #{line.order_id} · {dateOf(line)}
            <br />
            {placeOf(line)} · {customerOf(line)}
          </p>
        </>
      ),
    },
    {
      title: t('reports.quantitySold'),
      sortKey: 'quantity_sold',
      isAmount: true,
      isSpare: true,
      cell: quantityOf,
    },
    {
      title: t('reports.unitPrice'),
      sortKey: 'unit_price',
      isAmount: true,
      isSpare: true,
      cell: line => writePrice(line.unit_price),
    },
    {
      title: t('reports.totalPrice'),
      sortKey: 'total_price',
      isAmount: true,
      place: 'figure',
      // A cancelled line keeps its amount in view, but struck through instead of bold.
      cell: line =>
        isCancelled(line) ? <s>{money(line.total_price)}</s> : <strong>{money(line.total_price)}</strong>,
    },
  ];
}

const WithNote = ({ text, note }: { text: string; note: string | null }) => (
  <>
    <span className="name">{text}</span>
    {note && <p className="small-note cut">{note}</p>}
  </>
);
