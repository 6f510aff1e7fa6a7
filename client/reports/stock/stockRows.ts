/*
 * Brings the answers of two stock reports into one row shape, so that the tables, charts and CSV
 * export can share their code. The critical report is already a flat list, while the out-of-stock
 * report is grouped by location and has to be unfolded. The server functions are imported as types
 * only, so none of their code reaches the client.
 */
import type {
  getCriticalStockLevels,
  getZeroQuantityAlerts,
} from '../../../server/services/reports/stockReports.ts';
import type { ResponseData } from '../../shell/records/apiTypes.ts';
import type { Translate } from '../../shell/texts/translator.ts';
import type { CsvColumn } from '../frame/exportReportCsv.ts';
import { sumBy } from '../frame/reportRows.ts';

type CriticalStock = ResponseData<typeof getCriticalStockLevels>[number];
type MissingStock = ResponseData<typeof getZeroQuantityAlerts>[number];

/** Product with low stock or none at a location. */
export type ShortageRow = Omit<CriticalStock, 'inventory_id' | 'location' | 'status'> & {
  /**
   * May be null, so readers use optional access.
   */
  location: MissingStock['location'] | null;
  /**
   * Widened to plain text so that the statuses of both reports fit.
   */
  status: string;
};

/**
 * Returns the same array, not a copy; only the type changes.
 */
export const criticalRows = (entries: CriticalStock[]): ShortageRow[] => entries;

/**
 * One location with three products becomes three rows, each carrying that location. A location
 * with an empty product list yields no row.
 */
export const outOfStockRows = (entries: MissingStock[]): ShortageRow[] =>
  entries.flatMap(({ location, products }) => products.map(row => ({ ...row, location })));

type Rows = readonly ShortageRow[];
export const reservedIn = (rows: Rows) => sumBy(rows, row => row.reserved_quantity);
export const totalIn = (rows: Rows) => sumBy(rows, row => row.total_quantity);

/** CSV columns of both stock reports. */
export const fileColumns = (t: Translate): CsvColumn<ShortageRow>[] => [
  [t('reports.location'), row => row.location?.name],
  ['Location Address', row => row.location?.address || '-'],
  ['Product Name', row => row.product?.name],
  [t('reports.sku'), row => row.product?.sku || '-'],
  [t('reports.category'), row => row.product?.category?.name ?? '-'],
  ['Unit', row => row.product?.unit || 'pcs'],
  ['Reserved Quantity', row => row.reserved_quantity],
  ['Total Stock', row => row.total_quantity],
  [t('reports.status'), row => row.status],
];
