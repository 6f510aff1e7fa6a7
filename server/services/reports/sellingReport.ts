import { roundMoney } from '../../../shared/amounts.ts';
import { db } from '../../lib/database.ts';
import { PosSaleItem } from '../../model/sales/posSaleItem.ts';
import { businessInstant } from '../../utils/businessTime.ts';
import { readText } from '../../utils/input.ts';
import { type Page, pageInfo, readPage } from '../../utils/pagination.ts';
import { parsePeriod } from './reportPeriod.ts';
import { boundsOf, duringDays } from './reportSales.ts';
import { inScope, type ReportScope } from './reportScope.ts';
import {
  applySellingAdvancedFilters,
  type Narrowing,
  ofProducts,
  parseAdvancedFilters,
  searchLines,
} from './sellingRules.ts';

type Query = Record<string, unknown>;

/** A page of what a company sold, line by line. Cancelled sales are listed and count for nothing. */
export async function getSellingReport(companyId: number, scope: ReportScope, query: Query) {
  const order = readOrder(query);
  const page = readPage(query);
  const wanted = await readWanted(companyId, scope, query);
  const total = await countLines(wanted);
  const lines = await findLines(await findPage(wanted, order, page, total));
  const data = lines.flatMap(serveLine);
  return { data, summary: addUp(data), pagination: pageInfo(page, total) };
}

/** What narrows the report that a request asks for. */
async function readWanted(companyId: number, scope: ReportScope, query: Query): Promise<Narrowing> {
  const month = readText(query.month);
  const search = readText(query.search);
  const parts: Narrowing[] = [
    { sql: inScope(scope, 'sales'), values: { companyId, ...scope } },
    ...(month ? [duringMonth(month)] : []),
    ...(search ? [await searchLines(companyId, search)] : []),
    ...applySellingAdvancedFilters(parseAdvancedFilters(query.advanced_filters)),
  ];
  return {
    sql: parts.map(({ sql }) => sql).join(''),
    values: Object.assign({}, ...parts.map(({ values }) => values)),
  };
}

const duringMonth = (month: string): Narrowing => ({
  sql: ` AND ${duringDays()}`,
  values: boundsOf(parsePeriod({ type: 'month', month })),
});

/**
 * The sales come first, so that the index of their order leads to the lines of a page. Whether the company still has the
 * product is asked last, of the lines that are left.
 */
const linesOf = ({ sql }: Narrowing) =>
  `pos_sales AS sales ${db.sql.thenJoin} pos_sale_items AS items ON items.sale_id = sales.sale_id
   WHERE sales.company_id = :companyId${sql} AND ${ofProducts()}`;

/** All lines together are counted through the products, without a visit to each of a million sales. */
const EVERY_LINE = `products ${db.sql.thenJoin} pos_sale_items AS items ON items.product_id = products.product_id
  WHERE products.company_id = :companyId`;

async function countLines(wanted: Narrowing): Promise<number> {
  const lines = wanted.sql ? linesOf(wanted) : EVERY_LINE;
  const [row] = await db.lists(`SELECT COUNT(*) FROM ${lines}`, wanted.values);
  return Number(row?.[0]);
}

const SORTED_BY: Record<string, string> = { order_id: 'sale_id', invoice_number: 'invoice_number' };

function readOrder({ sortBy, sortOrder = 'DESC' }: Query) {
  const way = String(sortOrder).toUpperCase();
  if (way !== 'ASC' && way !== 'DESC') throw new TypeError(`"${way}" is no order`);
  const column = (Object.hasOwn(SORTED_BY, String(sortBy)) && SORTED_BY[String(sortBy)]) || 'sale_date';
  return { column, isDescending: way === 'DESC' };
}

/** So many lines are sorted in a moment. */
const FEW = 100_000;

/** The keys of the lines of a page. Those of a sale keep their own order. */
async function findPage(
  wanted: Narrowing,
  { column, isDescending }: ReturnType<typeof readOrder>,
  { page, limit }: Page,
  total: number,
) {
  const offset = (page - 1) * limit;
  const size = Math.min(limit, total - offset);
  if (size <= 0) return [];
  const behind = total - offset - size;
  // Nobody waits for the last page: SQLite reads from the nearer end.
  const isFromEnd = db.dialect === 'sqlite' && offset > behind;
  const way = isDescending === isFromEnd ? 'ASC' : 'DESC';
  // Among many lines MySQL goes through the index of each sale, which has them in their order; told to sort, it would
  // sort all lines of all sales.
  const isSorted = db.dialect === 'sqlite' || total <= FEW;
  const ofLines = isSorted ? `, items.item_id ${isFromEnd ? 'DESC' : 'ASC'}` : '';
  const rows = await db.lists(
    `SELECT items.item_id FROM ${linesOf(wanted)}
     ORDER BY sales.${column} ${way}, sales.sale_id ${way}${ofLines} LIMIT :size OFFSET :skipped`,
    { ...wanted.values, size, skipped: isFromEnd ? behind : offset },
  );
  const keys = rows.map(([key]) => Number(key));
  return isFromEnd ? keys.reverse() : keys;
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

function serveLine({ sale, ...line }: Line) {
  // It may have been deleted since its line was found.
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
    /** What the quantity counts, where that is not the unit of the product. */
    presentation: line.presentation_id
      ? {
          name: line.presentation_name,
          equivalence_units: line.presentation_equivalence_units || 1,
        }
      : null,
  };
}

/** What the sales among the lines brought in. */
function addUp(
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
