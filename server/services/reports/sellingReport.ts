import { roundMoney } from '../../../shared/amounts.ts';
import { db } from '../../lib/database.ts';
import { PosSaleItem } from '../../model/sales/posSaleItem.ts';
import { businessInstant } from '../../utils/businessTime.ts';
import { readText } from '../../utils/input.ts';
import { type Page, pageInfo, readFromNearerEnd, readPage, rowRangeOf } from '../../utils/pagination.ts';
import { parsePeriod } from './reportPeriod.ts';
import { type ReportScope, scopeSql } from './reportScope.ts';
import { periodBounds, soldBetweenSql } from './reportSql.ts';
import {
  applySellingAdvancedFilters,
  ofProductsSql,
  parseAdvancedFilters,
  type SqlFilter,
  searchFilter,
} from './sellingFilters.ts';

export type Query = Record<string, unknown>;

/** A page of the sale lines of a company. Cancelled sales are listed, but not included in the summary. */
export async function getSellingReport(companyId: number, scope: ReportScope, query: Query) {
  const order = readOrder(query);
  const page = readPage(query);
  const wanted = await readFilter(companyId, scope, query);
  const total = await countLines(wanted);
  const lines = await findLines(await findPage(wanted, order, page, total));
  const data = lines.flatMap(toReportLine);
  return { data, summary: summarize(data), pagination: pageInfo(page, total) };
}

/** Combines all filters of the request. */
export async function readFilter(companyId: number, scope: ReportScope, query: Query): Promise<SqlFilter> {
  const month = readText(query.month);
  const search = readText(query.search);
  const parts: SqlFilter[] = [
    { sql: scopeSql(scope, 'sales'), values: { companyId, ...scope } },
    ...(month ? [monthFilter(month)] : []),
    ...(search ? [await searchFilter(companyId, search)] : []),
    ...applySellingAdvancedFilters(parseAdvancedFilters(query.advanced_filters)),
  ];
  return {
    sql: parts.map(({ sql }) => sql).join(''),
    values: Object.assign({}, ...parts.map(({ values }) => values)),
  };
}

const monthFilter = (month: string): SqlFilter => ({
  sql: ` AND ${soldBetweenSql()}`,
  values: periodBounds(parsePeriod({ type: 'month', month })),
});

/**
 * Tables and condition for the lines. The join order is fixed: sales first, so that the index of the sort order finds
 * the lines of a page. The products of the company are checked last, for the remaining lines only.
 */
export const filteredLinesSql = ({ sql }: SqlFilter) =>
  `pos_sales AS sales ${db.sql.thenJoin} pos_sale_items AS items ON items.sale_id = sales.sale_id
   WHERE sales.company_id = :companyId${sql} AND ${ofProductsSql()}`;

/** All lines of a company. Joined through the products, because counting through a million sales is slow. */
const allLinesSql = `products ${db.sql.thenJoin} pos_sale_items AS items ON items.product_id = products.product_id
  WHERE products.company_id = :companyId`;

async function countLines(wanted: SqlFilter): Promise<number> {
  const lines = wanted.sql ? filteredLinesSql(wanted) : allLinesSql;
  const [row] = await db.selectArrays(`SELECT COUNT(*) FROM ${lines}`, wanted.values);
  return Number(row?.[0]);
}

const SORT_COLUMNS: Record<string, string> = { order_id: 'sale_id', invoice_number: 'invoice_number' };

function readOrder({ sortBy, sortOrder = 'DESC' }: Query) {
  const way = String(sortOrder).toUpperCase();
  if (way !== 'ASC' && way !== 'DESC') throw new TypeError(`"${way}" is no order`);
  const column = (Object.hasOwn(SORT_COLUMNS, String(sortBy)) && SORT_COLUMNS[String(sortBy)]) || 'sale_date';
  return { column, isDescending: way === 'DESC' };
}

/** Maximum number of lines that MySQL sorts quickly. */
const MAX_SORTED_LINES = 100_000;

/** Keys of the lines on a page. Lines of the same sale keep their order. */
async function findPage(
  wanted: SqlFilter,
  { column, isDescending }: ReturnType<typeof readOrder>,
  page: Page,
  total: number,
) {
  const isSqlite = db.dialect === 'sqlite';
  // For many lines MySQL reads the index of each sale, which has the lines in order. An explicit sort would sort the
  // lines of all sales.
  const isSorted = isSqlite || total <= MAX_SORTED_LINES;
  const all = { ...rowRangeOf(page), total, canReverse: isSqlite };
  const rows = await readFromNearerEnd(all, (range, isReversed) => {
    const way = isDescending === isReversed ? 'ASC' : 'DESC';
    const ofLines = isSorted ? `, items.item_id ${isReversed ? 'DESC' : 'ASC'}` : '';
    return db.selectArrays(
      `SELECT items.item_id FROM ${filteredLinesSql(wanted)}
       ORDER BY sales.${column} ${way}, sales.sale_id ${way}${ofLines} LIMIT :limit OFFSET :offset`,
      { ...wanted.values, ...range },
    );
  });
  return rows.map(([key]) => Number(key));
}

const findLines = (keys: number[]) =>
  PosSaleItem.findByKeys(keys, {
    include: {
      sale: {
        columns: ['sale_id', 'invoice_number', 'sale_date', 'status', 'payment_status'],
        include: {
          location: { columns: ['location_id', 'name', 'address'] },
          client: { columns: ['client_id', 'name', 'email', 'phone'] },
        },
      },
      product: { columns: ['product_id', 'name', 'sku', 'unit'] },
    },
  });

type Line = Awaited<ReturnType<typeof findLines>>[number];

function toReportLine({ sale, ...line }: Line) {
  // The sale may have been deleted after its line was found.
  if (!sale) return [];
  return {
    order_id: sale.sale_id,
    invoice_number: sale.invoice_number,
    order_date: businessInstant(sale.sale_date),
    order_status: sale.status,
    payment_status: sale.payment_status,
    location: sale.location ?? { location_id: null, name: 'Unknown Location', address: null },
    customer: sale.client ?? { client_id: null, name: 'Walk-in Customer', email: null, phone: null },
    product: line.product,
    quantity_sold: line.quantity,
    unit_price: line.unit_price,
    discount: line.discount,
    tax: line.tax,
    total_price: line.line_total ?? roundMoney(line.quantity * line.unit_price - line.discount + line.tax),
    item_id: line.item_id,
    /** Presentation that the quantity counts, if that is not the unit of the product. */
    presentation: line.presentation_id
      ? {
          name: line.presentation_name,
          equivalence_units: line.presentation_equivalence_units || 1,
        }
      : null,
  };
}

/** Totals of the lines, without cancelled sales. */
function summarize(
  lines: readonly { order_id: number; order_status: string; quantity_sold: number; total_price: number }[],
) {
  const sold = lines.filter(line => line.order_status !== 'CANCELLED');
  const total_orders = new Set(sold.map(line => line.order_id)).size;
  const total_revenue = sold.reduce((sum, line) => sum + line.total_price, 0);
  return {
    total_sales: sold.reduce((sum, line) => sum + line.quantity_sold, 0),
    total_revenue,
    total_orders,
    avg_order_value: total_orders > 0 ? total_revenue / total_orders : 0,
  };
}
