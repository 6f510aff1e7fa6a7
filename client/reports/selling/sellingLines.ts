import type { getSellingReport } from '../../../server/services/reports/sellingReport.ts';
import type { ResponseData } from '../../shell/records/apiTypes.ts';
import { countDistinct, type SortValues, sumBy } from '../frame/reportRows.ts';

export const SELLING_REPORT_PATH = '/reports/selling-report';

/** A line of a sale. */
export type SellingReportLine = ResponseData<typeof getSellingReport>['data'][number];

export const isCancelled = ({ order_status }: SellingReportLine) => order_status === 'CANCELLED';

/** Unit of the quantity of a line. */
export const unitOf = ({ presentation, product }: SellingReportLine) => presentation?.name || product?.unit;

/** Totals of lines, without those of cancelled sales. */
export function sellingTotalsOf(lines: readonly SellingReportLine[]) {
  const sold = lines.filter(line => !isCancelled(line));
  return {
    orders: countDistinct(sold, line => line.order_id),
    revenue: sumBy(sold, line => line.total_price),
  };
}

/** Columns by which the client sorts the current page only. By the others, the server sorts all lines. */
export const PAGE_SORT_VALUES: SortValues<SellingReportLine> = {
  order_status: line => line.order_status,
  location_name: line => line.location.name,
  customer_name: line => line.customer.name,
  product_name: line => line.product?.name,
  quantity_sold: line => line.quantity_sold,
  unit_price: line => line.unit_price,
  total_price: line => line.total_price,
};
