/*
 * Groups the sales of a report by day, cashier and register session, and ranks its best-selling
 * products. The grouped rows come from two queries with the same filter and parameters, merged in
 * memory. They stay unrounded; rounding happens when they are added up to one total, so that
 * errors of single rows do not accumulate.
 */
import { roundMoney } from '../../../shared/amounts.ts';
import { db } from '../../lib/database.ts';
import {
  lineProfitSql,
  type ReportFilter,
  reportedSalesSql,
  reportParameters,
  saleTimeSql,
} from './reportSql.ts';

/** Totals of one cashier in one register session on one day. */
export interface SalesTotals {
  day: string;
  cashier_id: number | null;
  session_id: number | null;
  orders: number;
  amount: number;
  /**
   * Counts packs as sold, not stock units: two six-packs add 2, not 12.
   */
  quantity: number;
  profit: number;
}

type TotalsGroup = Pick<SalesTotals, 'day' | 'cashier_id' | 'session_id'>;

/**
 * Sales totals of a report. Amounts and lines are summed in separate queries, because a join would count a sale once
 * per line and omit sales without lines.
 */
export async function findSalesTotals(report: ReportFilter): Promise<SalesTotals[]> {
  // Both queries must keep the same grouping and condition, or their rows would not match when
  // merged.
  const read = <Row extends object>(sums: string, lines = '') =>
    db.select<Row & TotalsGroup>(
      `SELECT SUBSTR(${saleTimeSql()}, 1, 10) AS day, sales.cashier_id, sales.register_session_id AS session_id, ${sums}
       FROM pos_sales AS sales ${lines}
       WHERE ${reportedSalesSql(report)} GROUP BY day, sales.cashier_id, sales.register_session_id`,
      reportParameters(report),
    );
  const [sales, lines] = await Promise.all([
    read<Pick<SalesTotals, 'orders' | 'amount'>>('COUNT(*) AS orders, SUM(sales.total_amount) AS amount'),
    read<Pick<SalesTotals, 'quantity' | 'profit'>>(
      `SUM(items.quantity) AS quantity, SUM(${lineProfitSql}) AS profit`,
      'JOIN pos_sale_items AS items ON items.sale_id = sales.sale_id',
    ),
  ]);
  // Null becomes the text "null", so sales without a cashier or session match their own group, as
  // in GROUP BY.
  const keyOf = ({ day, cashier_id, session_id }: TotalsGroup) => `${day} ${cashier_id} ${session_id}`;
  const linesOf = new Map(lines.map(row => [keyOf(row), row]));
  // The order of the spreads matters: the zeros remain only for groups whose sales have no lines.
  return sales.map(row => ({ quantity: 0, profit: 0, ...linesOf.get(keyOf(row)), ...row }));
}

/** Adds up several totals. */
export function sumSalesTotals(rows: readonly SalesTotals[]) {
  // `Number` turns null into 0 and keeps sums that arrive as text from being concatenated.
  const sum = (name: 'orders' | 'amount' | 'quantity' | 'profit') =>
    roundMoney(rows.reduce((total, row) => total + Number(row[name]), 0));
  return {
    salesAmount: sum('amount'),
    totalOrders: sum('orders'),
    totalQuantity: sum('quantity'),
    profit: sum('profit'),
  };
}

const MAX_TOP_PRODUCTS = 5;

/** Best-selling products by quantity, in packs or pieces. */
export async function findTopProducts(report: ReportFilter) {
  // The inner query applies the limit before names are looked up. The outer one sorts again,
  // because a join guarantees no order, and its LEFT JOIN keeps sold products that have no row in
  // `products`.
  const top = await db.select<
    Record<'product_id' | 'quantity' | 'revenue' | 'profit' | 'sales', number> &
      Record<'name' | 'sku', string | null>
  >(
    `SELECT top.*, products.name, products.sku FROM (
       SELECT items.product_id, SUM(items.quantity) AS quantity, COALESCE(SUM(items.line_total), 0) AS revenue,
         SUM(${lineProfitSql}) AS profit, COUNT(DISTINCT items.sale_id) AS sales
       FROM pos_sales AS sales JOIN pos_sale_items AS items ON items.sale_id = sales.sale_id
       WHERE ${reportedSalesSql(report)} GROUP BY items.product_id
       ORDER BY quantity DESC, revenue DESC LIMIT ${MAX_TOP_PRODUCTS}
     ) AS top LEFT JOIN products ON products.product_id = top.product_id
     ORDER BY top.quantity DESC, top.revenue DESC`,
    reportParameters(report),
  );
  return top.map(({ product_id, name, sku, quantity, revenue, profit, sales }) => ({
    product_id,
    product_name: name ?? `Producto ${product_id}`,
    sku: sku || 'N/A',
    total_quantity: roundMoney(quantity),
    total_revenue: roundMoney(revenue),
    total_profit: roundMoney(profit),
    total_sales: sales,
  }));
}
