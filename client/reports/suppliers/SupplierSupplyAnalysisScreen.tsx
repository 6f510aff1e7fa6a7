/*
 * Lists deliveries with one row per supplier, product and location, and defines the matching CSV
 * export. The screen passes the flattened rows to the shared report table, along with their keys,
 * sort values and summary. Columns and export share the date writer but treat quantities
 * differently: the table shows whole units, the file keeps the exact number.
 */
import { useDate } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import type { Column } from '../../shell/ui/DataTable.tsx';
import { formatNumber } from '../../shell/values/formatNumber.ts';
import { LocationCell } from '../frame/LocationCell.tsx';
import { LocationReportTable } from '../frame/LocationReportTable.tsx';
import { countDistinct } from '../frame/reportRows.ts';
import { useLocationReport } from '../frame/useLocationReport.tsx';
import { type Supply, suppliesOf, totalQuantityOf } from './supplies.ts';

/**
 * The names must match the sort keys in useSupplyColumns.
 */
const SORT_VALUES = {
  quantity: (supply: Supply) => supply.total_supplied,
  // Sorts by the date as received, not by the text written for display, whose order would depend
  // on the date format.
  date: (supply: Supply) => supply.last_supply_date,
};

/** Table of the products that each supplier delivered to each location. */
export default function SupplierSupplyAnalysisScreen() {
  const { t } = useTexts();
  // Used for the CSV column; the table column gets its own copy from the same hook, so both write
  // a missing date as "-".
  const dateOf = useSupplyDate();
  // The row key needs all three ids, since a supplier can deliver one product to several
  // locations. The summary rounds down after adding: 1.6 and 1.6 make 3.2 and give 3, although the
  // two cells show 1 each.
  return (
    <LocationReportTable
      report={useLocationReport('supplier-supply-analysis', suppliesOf)}
      summaryOf={rows =>
        t('reports.supplierSummary', {
          suppliers: countDistinct(rows, row => row.supplier.supplier_id),
          products: countDistinct(rows, row => row.product.product_id),
          units: formatNumber(Math.floor(totalQuantityOf(rows))),
        })
      }
      columns={useSupplyColumns()}
      keyOf={row => `${row.supplier.supplier_id} ${row.product.product_id} ${row.location.location_id}`}
      sortValues={SORT_VALUES}
      isDescending
      fileColumns={[
        ['Supplier Name', row => row.supplier.name],
        ['Contact Person', row => row.supplier.contact_name || '-'],
        ['Phone', row => row.supplier.phone || '-'],
        ['Email', row => row.supplier.email || '-'],
        ['Product Name', row => row.product.name],
        [t('reports.sku'), row => row.product.sku || '-'],
        ['Unit', row => row.product.unit || '-'],
        [t('reports.location'), row => row.location.name],
        ['Location Address', row => row.location.address || '-'],
        ['Quantity Supplied', row => row.total_supplied],
        ['Last Supply Date', dateOf, 'date'],
      ]}
    />
  );
}

/**
 * A hook, not a plain function, because the date format comes from the company settings. Call it
 * at the top level of a component or another hook.
 */
function useSupplyDate() {
  const writeDate = useDate();
  return ({ last_supply_date: date }: Supply) => (date ? writeDate(date) : '-');
}

function useSupplyColumns(): Column<Supply>[] {
  const { t } = useTexts();
  const dateOf = useSupplyDate();
  return [
    {
      title: t('reports.supplier'),
      // The phone number gets a line only if there is one, whereas empty contact and code cells
      // show "-".
      cell: ({ supplier }) => (
        <>
          {supplier.name}
          {supplier.phone && <p className="small-note">{supplier.phone}</p>}
        </>
      ),
    },
    { title: t('reports.contact'), cell: ({ supplier }) => supplier.contact_name || '-' },
    {
      title: t('reports.product'),
      place: 'item-cell',
      // Supplier and location are repeated here for phones; the unit line is for wider screens.
      cell: ({ product, supplier, location }) => (
        <>
          <strong>{product.name}</strong>
          {product.unit && (
            <p className="small-note not-phone">{t('reports.unitOf', { unit: product.unit })}</p>
          )}
          <p className="note phone-only">
            {supplier.name} · {location.name}
          </p>
        </>
      ),
    },
    { title: t('reports.sku'), text: 'code', cell: ({ product }) => product.sku || '-' },
    { title: t('reports.location'), cell: ({ location }) => <LocationCell place={location} /> },
    {
      title: t('reports.quantitySupplied'),
      sortKey: 'quantity',
      isAmount: true,
      place: 'figure',
      // Rounds down for display, so 12.7 reads 12. Sorting still uses the exact value.
      cell: row => <strong>{formatNumber(Math.floor(row.total_supplied))}</strong>,
    },
    { title: t('reports.lastSupplyDate'), sortKey: 'date', place: 'detail', text: 'code', cell: dateOf },
  ];
}
