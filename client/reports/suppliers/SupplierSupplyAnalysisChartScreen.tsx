import { Truck } from 'lucide-react';
import { useDate } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { formatQuantity } from '../../shell/values/formatting.ts';
import { LocationChoice } from '../frame/LocationChoice.tsx';
import { ReportChartFrame } from '../frame/ReportChartFrame.tsx';
import { ReportTip } from '../frame/ReportTip.tsx';
import { countDifferent, largestGroups, namesOf } from '../frame/reportRows.ts';
import { useLocationReport } from '../frame/useLocationReport.ts';
import { lastDateOf, NAME, suppliesOf, totalOf } from './supplies.ts';

const MOST_SUPPLIERS = 15;

/** The suppliers who delivered most. */
export default function SupplierSupplyAnalysisChartScreen() {
  const { t } = useTexts();
  const writeDate = useDate();
  const report = useLocationReport(NAME, `${NAME}-chart`, suppliesOf);
  const { data: rows = [] } = report.rows;
  const suppliers = countDifferent(rows, row => row.supplier.supplier_id);
  const products = countDifferent(rows, row => row.product.product_id);
  const average = Math.round(totalOf(rows) / (suppliers || 1));
  return (
    <ReportChartFrame
      title={t('reports.supplierSupplyAnalysis')}
      table={`/reports/${NAME}`}
      tools={<LocationChoice report={report} />}
      query={report.rows}
      sums={[
        {
          label: t('reports.suppliers'),
          value: formatQuantity(suppliers),
          note: t('reports.active', { count: suppliers }),
        },
        {
          label: t('reports.products'),
          value: formatQuantity(products),
          note: t('reports.supplied', { count: products }),
        },
        {
          label: t('reports.quantity'),
          value: formatQuantity(totalOf(rows)),
          note: t('reports.unitsSupplied', { count: totalOf(rows) }),
        },
        {
          label: t('reports.perSupplier'),
          value: formatQuantity(average),
          note: t('reports.units', { count: average }),
        },
      ]}
      heading={t('reports.topSuppliers')}
      entries={largestGroups(rows, row => row.supplier.name, totalOf).slice(0, MOST_SUPPLIERS)}
      bars={[{ name: t('reports.quantitySupplied'), read: ({ rows }) => totalOf(rows), tone: 'brand' }]}
      write={formatQuantity}
      tipOf={({ name, rows }) => {
        const last = lastDateOf(rows);
        return (
          <ReportTip
            name={name}
            facts={[
              [t('reports.quantitySupplied'), formatQuantity(totalOf(rows))],
              [t('reports.productsSupplied'), rows.length],
              [t('reports.locations'), countDifferent(rows, row => row.location.name)],
              [t('reports.lastSupply'), last && writeDate(last)],
            ]}
            list={{ label: t('reports.products'), names: namesOf(rows, row => row.product.name), most: 5 }}
          />
        );
      }}
      empty={{
        icon: Truck,
        title: t('reports.noSupplierDataFound'),
        note: t('reports.noSupplierDataDesc'),
      }}
    />
  );
}
