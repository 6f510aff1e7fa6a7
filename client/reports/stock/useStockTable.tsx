/*
 * Prepares what the two stock tables have in common: columns, CSV columns, row keys and the
 * summary line. The caller chooses only the text of the summary and adds its own report and sort
 * values. Cells take the whole row because a quantity needs the unit of its product, and the
 * product cell repeats facts from other columns for phones.
 */
import { TriangleAlert } from 'lucide-react';
import { useTexts } from '../../shell/texts/useTexts.ts';
import type { Column } from '../../shell/ui/DataTable.tsx';
import { Badge } from '../../shell/ui/Signs.tsx';
import { formatNumber, formatUngrouped } from '../../shell/values/formatNumber.ts';
import { LocationCell } from '../frame/LocationCell.tsx';
import { countDistinct } from '../frame/reportRows.ts';
import { fileColumns, type ShortageRow } from './stockRows.ts';

/** Common properties of the tables of both stock reports. */
export function useStockTable(summary: 'reports.criticalSummary' | 'reports.zeroSummary') {
  const { t } = useTexts();
  return {
    columns: useStockColumns(),
    fileColumns: fileColumns(t),
    // A row has no id of its own, so location and product identify it together. The space keeps
    // pairs apart: 1 and 23 give "1 23", while 12 and 3 give "12 3".
    keyOf: ({ location, product }: ShortageRow) => `${location?.location_id} ${product?.product_id}`,
    // Locations are counted once each, products by row, so a product listed at two locations adds
    // 2.
    summaryOf: (rows: readonly ShortageRow[]) =>
      t(summary, {
        locations: countDistinct(rows, row => row.location?.location_id),
        products: formatNumber(rows.length),
      }),
  };
}

/**
 * A sort key set here needs a reader of the same name in the sort values of the screen that keeps
 * it.
 */
function useStockColumns(): Column<ShortageRow>[] {
  const { t } = useTexts();
  // The unit falls back to the word for pieces when the product is missing or has no unit.
  const quantityOf = (quantity: number, { product }: ShortageRow) =>
    `${formatUngrouped(quantity)} ${product?.unit || t('reports.pieces')}`;
  // Compares with the exact English text from the server, so this must not be translated. Any
  // other status is shown as critical.
  const isOut = ({ status }: ShortageRow) => status === 'Out of Stock';
  return [
    { title: t('reports.location'), cell: ({ location }) => <LocationCell place={location} /> },
    {
      title: t('reports.product'),
      place: 'item-cell',
      // The reserved quantity is added only above zero, so that most of the note stays short.
      cell: row => (
        <>
          <strong>{row.product?.name}</strong>
          <p className="note phone-only">
            {row.location?.name}
            {/* Explains why a product can count as out of stock while some of it is left. */}
            {row.reserved_quantity > 0 &&
              ` · ${t('reports.reserved')}: ${quantityOf(row.reserved_quantity, row)}`}
          </p>
        </>
      ),
    },
    { title: t('reports.sku'), text: 'code', cell: ({ product }) => product?.sku || '-' },
    { title: t('reports.category'), cell: ({ product }) => product?.category?.name ?? '-' },
    {
      title: t('reports.reserved'),
      sortKey: 'reserved',
      isAmount: true,
      cell: row => quantityOf(row.reserved_quantity, row),
    },
    {
      title: t('reports.totalStock'),
      sortKey: 'total',
      isAmount: true,
      place: 'figure',
      cell: row => <strong>{quantityOf(row.total_quantity, row)}</strong>,
    },
    {
      title: t('reports.status'),
      sortKey: 'status',
      place: 'detail',
      cell: row => (
        <Badge tone={isOut(row) ? 'bad' : 'warn'}>
          <TriangleAlert aria-hidden className="small" />
          {t(isOut(row) ? 'reports.outOfStock' : 'reports.critical')}
        </Badge>
      ),
    },
  ];
}
