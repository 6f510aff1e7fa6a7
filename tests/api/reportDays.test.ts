/*
 * Random actions run against two shops over four simulated days, and the figures the API reports
 * are compared with figures recomputed from what each shop remembers. The test moves the clock,
 * opens each day and draws the actions; only after the last day does it compare the reports.
 * Dashboard expectations are derived from recorded sales, payments and sessions, while the paged
 * selling report is first folded back into one entry per sale. Both shops draw from the same
 * `pick`, so the order of awaited calls affects which actions are chosen.
 */
import { expect, test, vi } from 'vitest';
import { roundMoney } from '../../shared/amounts.ts';
import { freezeClock } from '../support/clock.ts';
import { dice } from '../support/dice.ts';
import {
  aRememberingShop,
  type ExpectedSale,
  profitOf,
  type RememberingShop,
  totalOf,
} from '../support/reportDays.ts';

/**
 * Rounds once, after adding, so fractional profit shares don't gather a rounding error per row.
 */
const sum = <Row>(rows: readonly Row[], amountOf: (row: Row) => number) =>
  roundMoney(rows.reduce((total, row) => total + amountOf(row), 0));

/**
 * Consecutive days across a month end, so the month reports and the ranges cut the sales
 * differently.
 */
const DAYS = ['2026-03-30', '2026-03-31', '2026-04-01', '2026-04-02'];

/**
 * `query` goes to the API while `from` and `to` drive the expectation, so both must describe the
 * same period, with both ends included.
 */
interface ReportFilter {
  query: string;
  from: string;
  to: string;
  terminal_id?: number | undefined;
}

/** Expected dashboard figures, computed from the recorded sales and one chosen session. */
function expectedFiguresOf(
  { sales, sessions }: RememberingShop,
  { from, to, terminal_id }: ReportFilter,
  chosen: number,
) {
  // ISO dates sort as text in calendar order, so plain string comparison is enough.
  const during = (first: string, last: string) => (each: { day: string }) =>
    first <= each.day && each.day <= last;
  const isDay = during(from, to);
  const isHere = (each: { terminal_id: number }) => !terminal_id || each.terminal_id === terminal_id;
  const standing = sales.filter(sale => !sale.isCancelled);
  const sold = standing.filter(sale => isDay(sale) && isHere(sale));
  // Payments keep their own day, terminal and session, which may differ from those of their sale;
  // money is therefore filtered by the payment, not by the sale.
  const received = standing.flatMap(sale => sale.payments.map(payment => ({ ...payment, sale })));
  const money = received.filter(payment => isDay(payment) && isHere(payment));
  const lines = sold.flatMap(sale => sale.lines);
  // No day filter here: a sale made after midnight still counts towards the session it belongs to.
  const soldIn = (session: number) => standing.filter(({ session_id }) => session_id === session);
  // A session lasts until the next one opens at the same terminal.
  const opened = sessions.find(({ session_id }) => session_id === chosen);
  // Takes the first match, so it relies on `sessions` being listed in order of opening.
  const next = sessions.find(
    ({ terminal_id, day }) => opened && terminal_id === opened.terminal_id && day > opened.day,
  );
  // Without a later session the shift stays open-ended, as '9999' sorts after every date used
  // here.
  const isOfShift = during(opened?.day ?? '', next?.day ?? '9999');
  const ofChosen = soldIn(chosen).filter(isHere);
  // The profit of a sale is divided among its payments in proportion.
  const earnedBy = ({ amount, sale }: (typeof money)[number], isCounted: typeof isDay) =>
    isCounted(sale) && isHere(sale)
      ? (profitOf(sale) * amount) / sum(sale.payments.filter(isCounted), paid => paid.amount)
      : 0;
  // A sale with profit 30 and counted payments of 60 and 40 gives them 18 and 12. If the 40 falls
  // outside the period, the 60 carries all 30. A payment whose sale lies outside adds to the
  // received total but earns 0. The set counts a sale once per method, even when it was paid in
  // two parts.
  const byMethod = (payments: typeof money, isCounted: typeof isDay) =>
    [...Map.groupBy(payments, each => each.payment_method_id)]
      .map(([payment_method_id, rows]) => ({
        payment_method_id,
        total_received: sum(rows, ({ amount }) => amount),
        total_profit: sum(rows, row => earnedBy(row, isCounted)),
        total_sales: new Set(rows.map(({ sale }) => sale)).size,
      }))
      .toSorted((a, b) => b.total_received - a.total_received);
  return {
    salesByCashier: [{ total_sales: sold.length, total_sold: sum(sold, totalOf) }],
    topProducts: [...Map.groupBy(lines, line => line.product_id)]
      .map(([product_id, rows]) => ({
        product_id,
        total_quantity: sum(rows, row => row.quantity),
        total_revenue: sum(rows, row => totalOf({ lines: [row] })),
      }))
      .toSorted((a, b) => b.total_quantity - a.total_quantity || b.total_revenue - a.total_revenue),
    shiftTimeline: sessions
      .filter(session => isDay(session) && isHere(session))
      .map(({ session_id }) => ({
        session_id,
        total_sold: sum(soldIn(session_id), totalOf),
        total_profit: sum(soldIn(session_id), profitOf),
        total_sales: soldIn(session_id).length,
      })),
    salesAmount: sum(sold, totalOf),
    profitAmount: sum(sold, profitOf),
    salesByDay: [...Map.groupBy(sold, ({ day }) => day)]
      .map(([day, rows]) => ({ day, salesAmount: sum(rows, totalOf), totalOrders: rows.length }))
      .toSorted((a, b) => a.day.localeCompare(b.day)),
    salesByPaymentMethod: byMethod(money, isDay),
    shiftSalesByPaymentMethod: byMethod(
      received.filter(payment => payment.session_id === chosen && isHere(payment)),
      isOfShift,
    ),
    shiftSalesByCashier:
      ofChosen.length > 0 ? [{ total_sales: ofChosen.length, total_sold: sum(ofChosen, totalOf) }] : [],
  };
}

interface ReportedLine {
  order_id: number;
  order_status: string;
  quantity_sold: number;
  total_price: number;
}

/** Reads all pages of the selling report of a month and sums up the lines of each sale. */
async function reportedSales({ company_id, get }: RememberingShop, month: string) {
  const lines: ReportedLine[] = [];
  // The page count is known only after the first answer. With 7 lines a page, a sale can be split
  // over two pages, so grouping waits until all are read.
  for (let page = 1, pages = 1; page <= pages; page += 1) {
    const path = `/api/reports/selling-report?company_id=${company_id}&month=${month}&limit=7&page=${page}`;
    const { data, pagination } = await get(path);
    lines.push(...data);
    pages = pagination.totalPages;
  }
  return [...Map.groupBy(lines, line => line.order_id)]
    .map(([sale_id, rows]) => ({
      sale_id,
      isCancelled: rows[0]?.order_status === 'CANCELLED',
      quantity: sum(rows, row => row.quantity_sold),
      amount: sum(rows, row => row.total_price),
    }))
    .toSorted((a, b) => a.sale_id - b.sale_id);
}

/**
 * Cancelled sales keep their quantity and amount here, whereas the dashboard figures leave them
 * out.
 */
const asReported = (sale: ExpectedSale) => ({
  sale_id: sale.sale_id,
  isCancelled: sale.isCancelled,
  quantity: sum(sale.lines, line => line.quantity),
  amount: totalOf(sale),
});

/** Compares every report of a shop with its recorded sales. */
async function compareReports(shop: RememberingShop) {
  const [first = '', second = '', , last = ''] = DAYS;
  const { terminal_id } = shop.counters[0] ?? {};
  const wanted: ReportFilter[] = [
    { query: `date=${second}`, from: second, to: second },
    { query: 'type=month&month=2026-03', from: '2026-03-01', to: '2026-03-31' },
    { query: `type=range&startDate=${first}&endDate=${last}`, from: first, to: last },
    {
      query: `type=range&startDate=${first}&endDate=${last}&terminal_ids=${terminal_id}`,
      ...{ from: first, to: last, terminal_id },
    },
  ];
  // The same session is requested with all four filters, so its shift figures change only when the
  // terminal filter applies.
  const { session_id = 0 } = shop.sessions.find(session => session.day === second) ?? {};
  for (const report of wanted) {
    const { data } = await shop.get(`/api/dashboard/admin/stats?${report.query}&sessionId=${session_id}`);
    // Extra fields in the answer are tolerated, but arrays must match in length and order, hence
    // the sorting of the expected rows.
    expect(data).toMatchObject(expectedFiguresOf(shop, report, session_id));
  }
  for (const month of ['2026-03', '2026-04']) {
    // The recorded sales aren't sorted, so they must already be in ascending `sale_id` order to
    // equal the reported ones.
    const sales = shop.sales.filter(({ day }) => day.startsWith(month));
    expect(await reportedSales(shop, month)).toEqual(sales.map(asReported));
  }
  const { data: stock } = await shop.get(`/api/reports/stock-summary?company_id=${shop.company_id}`);
  expect(stock).toMatchObject(
    shop.counters.map(({ location_id }) => ({ location_id, total_quantity: shop.stockAt(location_id) })),
  );
}

test.each([1, 2])(
  'the reports match all random actions of four days in two shops to the cent (%i)',
  async seed => {
    freezeClock();
    const pick = dice(seed);
    vi.setSystemTime(`${DAYS[0]}T13:00:00Z`);
    const shops = [await aRememberingShop(pick), await aRememberingShop(pick)];
    for (const day of DAYS) {
      vi.setSystemTime(`${day}T13:00:00Z`);
      for (const shop of shops) await shop.beginDay();
      for (let deed = 0; deed < 25; deed += 1) {
        // The last actions happen after midnight, in sessions that were opened the day before.
        vi.setSystemTime(Date.parse(`${day}T13:00:00Z`) + deed * 42 * 60_000);
        // Awaited one by one, so the clock doesn't move on while an action is running. The last
        // deed starts 24 × 42 = 1008 minutes after 13:00, at 05:48 UTC, still before the next day
        // begins.
        for (const shop of shops) await pick(...shop.actions)();
      }
    }
    for (const shop of shops) await compareReports(shop);
  },
);
