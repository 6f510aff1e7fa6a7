import { expect, onTestFinished, test, vi } from 'vitest';
import { roundMoney } from '../../server/utils/amounts.ts';
import {
  aRememberingShop,
  type Pick,
  profitOf,
  type Remembered,
  type RememberingShop,
  totalOf,
} from '../support/reportDays.ts';

/** The same chances in each run. */
function dice(seed: number): Pick {
  let state = seed;
  return (...choices) => {
    state = (state * 48_271) % 2_147_483_647;
    return choices[state % choices.length] as (typeof choices)[number];
  };
}

const sum = <Row>(rows: readonly Row[], amountOf: (row: Row) => number) =>
  roundMoney(rows.reduce((total, row) => total + amountOf(row), 0));

const DAYS = ['2026-03-30', '2026-03-31', '2026-04-01', '2026-04-02'];

interface Wanted {
  query: string;
  from: string;
  to: string;
  terminal_id?: number | undefined;
}

/** What a dashboard must show of the remembered sales. */
function figuresOf({ sales, sessions }: RememberingShop, { from, to, terminal_id }: Wanted) {
  const isDay = (day: string) => from <= day && day <= to;
  const isHere = (each: { terminal_id: number }) => !terminal_id || each.terminal_id === terminal_id;
  const here = sales.filter(sale => !sale.isCancelled && isHere(sale));
  const sold = here.filter(({ day }) => isDay(day));
  const money = here.flatMap(sale =>
    sale.payments.filter(({ day }) => isDay(day)).map(each => ({ ...each, sale_id: sale.sale_id })),
  );
  const lines = sold.flatMap(sale => sale.lines);
  const moneyOf = (session_id: number) =>
    here.flatMap(sale =>
      sale.payments.filter(each => each.session_id === session_id).map(each => ({ ...each, ...sale })),
    );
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
      .filter(session => isDay(session.day) && isHere(session))
      .map(({ session_id }) => ({
        session_id,
        total_sold: sum(moneyOf(session_id), ({ amount }) => amount),
        total_sales: new Set(moneyOf(session_id).map(({ sale_id }) => sale_id)).size,
      })),
    salesAmount: sum(sold, totalOf),
    profitAmount: sum(sold, profitOf),
    salesByDay: [...Map.groupBy(sold, ({ day }) => day)]
      .map(([day, rows]) => ({ day, salesAmount: sum(rows, totalOf), totalOrders: rows.length }))
      .toSorted((a, b) => a.day.localeCompare(b.day)),
    salesByPaymentMethod: [...Map.groupBy(money, each => each.payment_method_id)]
      .map(([payment_method_id, rows]) => ({
        payment_method_id,
        total_received: sum(rows, ({ amount }) => amount),
        total_sales: new Set(rows.map(({ sale_id }) => sale_id)).size,
      }))
      .toSorted((a, b) => b.total_received - a.total_received),
  };
}

interface ReportedLine {
  order_id: number;
  order_status: string;
  quantity_sold: number;
  total_price: number;
}

/** What the selling report says of each sale of a month, on all its pages. */
async function reportedSales({ company_id, get }: RememberingShop, month: string) {
  const lines: ReportedLine[] = [];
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

const asReported = (sale: Remembered) => ({
  sale_id: sale.sale_id,
  isCancelled: sale.isCancelled,
  quantity: sum(sale.lines, line => line.quantity),
  amount: totalOf(sale),
});

test.each([1, 2])(
  'whatever happens on four days, the reports agree with it to the cent (%i)',
  { timeout: 120_000 },
  async seed => {
    vi.useFakeTimers({ toFake: ['Date'] });
    onTestFinished(() => void vi.useRealTimers());
    const pick = dice(seed);
    vi.setSystemTime(`${DAYS[0]}T13:00:00Z`);
    const shop = await aRememberingShop(pick);
    for (const day of DAYS) {
      vi.setSystemTime(`${day}T13:00:00Z`);
      await shop.beginDay();
      for (let deed = 0; deed < 25; deed += 1) {
        // The last deeds happen when Greenwich already has the next day.
        vi.setSystemTime(Date.parse(`${day}T13:00:00Z`) + deed * 34 * 60_000);
        await pick(...shop.deeds)();
      }
    }
    const [first = '', second = '', , last = ''] = DAYS;
    const [counter] = shop.counters;
    const wanted: Wanted[] = [
      { query: `date=${second}`, from: second, to: second },
      { query: 'type=month&month=2026-03', from: '2026-03-01', to: '2026-03-31' },
      { query: `type=range&startDate=${first}&endDate=${last}`, from: first, to: last },
      {
        query: `type=range&startDate=${first}&endDate=${last}&terminal_ids=${counter?.terminal_id}`,
        ...{ from: first, to: last, terminal_id: counter?.terminal_id },
      },
    ];
    for (const report of wanted) {
      const { data } = await shop.get(`/api/dashboard/admin/stats?${report.query}`);
      expect(data).toMatchObject(figuresOf(shop, report));
    }
    for (const month of ['2026-03', '2026-04']) {
      const sales = shop.sales.filter(({ day }) => day.startsWith(month));
      expect(await reportedSales(shop, month)).toEqual(sales.map(asReported));
    }
    const { data: stock } = await shop.get(`/api/reports/stock-summary?company_id=${shop.company_id}`);
    expect(stock).toMatchObject(
      shop.counters.map(({ location_id }) => ({ location_id, total_quantity: shop.stockAt(location_id) })),
    );
  },
);
