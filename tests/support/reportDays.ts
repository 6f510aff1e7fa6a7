/*
 * Sells, settles, cancels and edits sales at random through the server's API, and notes for each
 * accepted change what the reports should then show. A test calls `beginDay` after setting its
 * clock, because the registers have no session before, and then runs entries of `actions`. These
 * share `counters`, which hold the current register sessions, and `sales`, the record that the
 * pure functions `totalOf`, `paidOf` and `profitOf` evaluate. Both are changed in place, so the
 * returned references stay current.
 */
import { Location } from '../../server/model/catalog/location.ts';
import { ProductPresentation } from '../../server/model/catalog/productPresentation.ts';
import { formatBusinessDateTime } from '../../server/utils/businessTime.ts';
import { roundMoney } from '../../shared/amounts.ts';
import type { Pick } from './dice.ts';
import { type Person, signIn } from './server.ts';
import { aShop } from './shop.ts';

interface Goods {
  product_id: number;
  presentation_id?: number;
  /** Pieces per sold unit: 12 for a box of 12. */
  units: number;
  unit_price: number;
  /**
   * Cost of one piece, while `unit_price` is that of the whole sold unit: a box of 12 costs 12
   * times this.
   */
  cost_price: number;
}

export interface SoldLine extends Goods {
  quantity: number;
  /**
   * Discount and tax apply to the whole line, whatever its quantity.
   */
  discount: number;
  tax: number;
}

/**
 * A payment keeps its own session, terminal and day, because a credit sale can be settled on a
 * later day and at another terminal than it was sold.
 */
interface Money {
  payment_method_id: number;
  amount: number;
  session_id: number;
  terminal_id: number;
  day: string;
}

/** A sale in the reference model, with which the reports of the server are compared. */
export interface ExpectedSale {
  sale_id: number;
  day: string;
  location_id: number;
  terminal_id: number;
  session_id: number;
  isCancelled: boolean;
  lines: SoldLine[];
  payments: Money[];
}

/**
 * Two boxes at 27,000 with a discount of 150.25 and a tax of 190 make 54,000 - 150.25 + 190 =
 * 54,039.75.
 */
export const totalOf = ({ lines }: { lines: readonly SoldLine[] }) =>
  roundMoney(
    lines.reduce((sum, line) => sum + line.quantity * line.unit_price - line.discount + line.tax, 0),
  );
export const paidOf = ({ payments }: ExpectedSale) =>
  roundMoney(payments.reduce((sum, { amount }) => sum + amount, 0));
/**
 * Tax is no profit and is left out. Costs count by piece: one box at 27,000 without discount
 * yields 27,000 - 1,799.5 * 12 = 5,406. The result is not rounded.
 */
export const profitOf = ({ lines }: ExpectedSale) =>
  lines.reduce(
    (sum, line) =>
      sum + line.quantity * line.unit_price - line.discount - line.cost_price * line.quantity * line.units,
    0,
  );

interface Counter {
  location_id: number;
  terminal_id: number;
  /**
   * 0 until `beginDay` opens the first session, then the id of the latest one.
   */
  session_id: number;
}

/**
 * Reads the clock at each call, so that records follow the day that the test has set.
 */
const today = () => formatBusinessDateTime().slice(0, 10);

/**
 * Reference model: a shop with two terminals at two locations, which keeps its own record of all sales and payments.
 * Tests run random `actions` on it over several days, and compare the reports of the server with that record.
 */
export async function aRememberingShop(pick: Pick) {
  const shop = await aShop({
    products: [
      { price: 1000, cost: 600, stock: 1e6 },
      { price: 2550, cost: 1799.5, stock: 1e6 },
    ],
  });
  const { company_id, cash, card, client_id } = shop;
  let owner: Person = shop.owner;
  const [rice = 0, coffee = 0] = shop.products;
  const { presentation_id } = await ProductPresentation.create({
    company_id,
    product_id: coffee,
    name: 'Caja',
    equivalence_units: 12,
    sale_price: 27_000,
  });
  const offered: Goods[] = [
    { product_id: rice, units: 1, unit_price: 1000, cost_price: 600 },
    { product_id: coffee, units: 1, unit_price: 2550, cost_price: 1799.5 },
    { product_id: coffee, presentation_id, units: 12, unit_price: 27_000, cost_price: 1799.5 },
  ];
  // The second location gets 1e5 pieces of each product. `stockAt` starts from the sum of both, so
  // these numbers must change together.
  const second = await Location.create({ company_id, name: 'Bodega' });
  await owner.post('/api/stockMovements', {
    ...{ product_id: rice, location_id: second.location_id, quantity: 1e5 },
    ...{ movement_type: 'IN', reference_type: 'OPENING_STOCK' },
  });
  await owner.post('/api/stockMovements', {
    ...{ product_id: coffee, location_id: second.location_id, quantity: 1e5 },
    ...{ movement_type: 'IN', reference_type: 'OPENING_STOCK' },
  });
  const counters: Counter[] = [];
  for (const location_id of [shop.location_id, second.location_id]) {
    const { body } = await owner.post('/api/pos-cash/terminals', {
      location_id,
      terminal_name: `Caja ${location_id}`,
      registers: [{ name: 'Cajón', payment_method_ids: [cash, card] }],
    });
    counters.push({ location_id, terminal_id: body.data.terminal_id, session_id: 0 });
  }
  const sales: ExpectedSale[] = [];
  /** Register sessions in the order in which they were opened. */
  const sessions: { session_id: number; terminal_id: number; day: string }[] = [];
  const activeSales = () => sales.filter(sale => !sale.isCancelled);

  /** Closes all registers and opens them again. The test has set the clock to the new day before. */
  async function beginDay() {
    // The session of the day before has expired.
    owner = await signIn(owner.email, owner.password);
    for (const counter of counters) {
      // On the first day there is no session to close. Sales copy the session id when they are
      // made, so replacing it here leaves earlier records as they were.
      if (counter.session_id) await owner.post(`/api/pos-cash/sessions/${counter.session_id}/close`);
      const { body } = await owner.post('/api/pos-cash/sessions/open', { terminal_id: counter.terminal_id });
      counter.session_id = body.data.session.session_id;
      sessions.push({ session_id: counter.session_id, terminal_id: counter.terminal_id, day: today() });
    }
  }

  const aLine = (): SoldLine => ({
    ...pick(...offered),
    quantity: pick(1, 2, 3),
    discount: pick(0, 0, 150.25),
    tax: pick(0, 190),
  });
  // Drops the two fields that only the model needs. A box is still recognizable by its
  // `presentation_id`.
  const toSaleItem = ({ units: _, cost_price: __, ...line }: SoldLine) => line;
  // Pays all in cash, or a third in cash and the rest by card: 2,550 becomes 850 and 1,700. The
  // card part is the difference, so that both add up to the amount. Parts of 0 are dropped, which
  // leaves a single payment if all is cash.
  const splitPayment = (amount: number, { session_id, terminal_id }: Counter): Money[] => {
    const inCash = pick(amount, roundMoney(amount / 3));
    const parts = [
      { payment_method_id: cash, amount: inCash },
      { payment_method_id: card, amount: roundMoney(amount - inCash) },
    ];
    return parts
      .filter(part => part.amount > 0)
      .map(part => ({ ...part, session_id, terminal_id, day: today() }));
  };
  const asPayments = (money: readonly Money[]) =>
    money.map(({ payment_method_id, amount }) => ({ payment_method_id, amount }));

  async function sell(isLent = false) {
    const counter = pick(...counters);
    const { session_id: _, ...place } = counter;
    const sale: ExpectedSale = {
      ...counter,
      ...{ sale_id: 0, day: today(), isCancelled: false, payments: [] },
      lines: pick([aLine()], [aLine(), aLine()]),
    };
    // A sale on credit keeps an empty list of payments until `settle` adds some.
    if (!isLent) sale.payments = splitPayment(totalOf(sale), counter);
    const { body, status } = await owner.post('/api/pos-cash/sales', {
      ...place,
      client_id,
      payment_status: isLent ? 'PENDING' : 'PAID',
      payments: asPayments(sale.payments),
      saleItems: sale.lines.map(toSaleItem),
    });
    if (status !== 201) throw new Error(`The sale was refused: ${body.message}`);
    // Recorded only once the server has accepted the sale and given it an id. A refusal ends the
    // test run with an error instead.
    sales.push({ ...sale, sale_id: body.data.sale.sale_id });
  }

  /** Pays the open balance of a sale or half of it, at any terminal. */
  async function settle() {
    // Balances of up to 1 count as settled, so repeated halving comes to an end: 1,000 leaves 500,
    // then 250, and so on.
    const sale = pick(...activeSales().filter(each => totalOf(each) - paidOf(each) > 1));
    if (!sale) return;
    const left = roundMoney(totalOf(sale) - paidOf(sale));
    const counter = pick(...counters);
    const money = splitPayment(pick(left, roundMoney(left / 2)), counter);
    const { status, body } = await owner.post(`/api/pos-cash/sales/${sale.sale_id}/settle`, {
      terminal_id: counter.terminal_id,
      payments: asPayments(money),
    });
    if (status !== 200) throw new Error(`The payment was refused: ${body.message}`);
    sale.payments.push(...money);
  }

  async function cancel() {
    const sale = pick(...activeSales());
    if (!sale) return;
    await owner.post(`/api/pos-sales/${sale.sale_id}/cancel`);
    // The sale stays in the record with its lines and payments. `activeSales` skips it from now
    // on, so no later action picks it and its pieces count as stock again.
    sale.isCancelled = true;
  }

  /** Adds a line to a paid sale of any day. The line is paid in cash today. */
  async function addLine() {
    // Afterwards the sale has two payments, so neither this action nor `returnPiece` picks it
    // again.
    const paid = activeSales().filter(each => paidOf(each) === totalOf(each) && each.payments.length === 1);
    const sale = pick(...paid);
    if (!sale) return;
    const path = `/api/pos-sales/${sale.sale_id}`;
    const line: SoldLine = { ...(offered[0] as Goods), quantity: 1, discount: 0, tax: 0 };
    const kept = await readLines(path);
    // The added payment belongs to the session that is open now at the sale's terminal, which may
    // be a later one than that of the sale.
    const { session_id = 0 } = counters.find(each => each.terminal_id === sale.terminal_id) ?? {};
    const payments = [...asPayments(sale.payments), { payment_method_id: cash, amount: 1000 }];
    const { status } = await owner.put(path, { saleItems: [...kept, toSaleItem(line)], payments });
    // The server refuses changes of settled credit sales.
    if (status !== 200) return;
    sale.lines.push(line);
    const { terminal_id } = sale;
    sale.payments.push({ payment_method_id: cash, amount: 1000, session_id, terminal_id, day: today() });
  }

  // Repeats the id of each line as `sold_item_id`, since the callers send these lines back with
  // their change.
  const readLines = async (path: string): Promise<{ item_id: number; quantity: number }[]> =>
    (await owner.get(path)).body.data.saleItems.map((item: { item_id: number }) => ({
      ...item,
      sold_item_id: item.item_id,
    }));

  /** Takes back one unit of a paid sale. The refund comes from the register session that received the payment. */
  async function returnPiece() {
    const isOpen = ({ session_id }: Money) => counters.some(counter => counter.session_id === session_id);
    // Needs a first line of at least two units, so that one remains, and a single payment from a
    // session that is still open. `beginDay` replaces the sessions, which rules out payments of
    // earlier days.
    const sale = pick(
      ...activeSales().filter(
        ({ lines: [line], payments: [money, ...more] }) =>
          line && line.quantity > 1 && money && isOpen(money) && more.length === 0,
      ),
    );
    const [[line], [money]] = [sale?.lines ?? [], sale?.payments ?? []];
    if (!sale || !line || !money || money.amount !== totalOf(sale)) return;
    const path = `/api/pos-sales/${sale.sale_id}`;
    const [first, ...others] = await readLines(path);
    const saleItems = [{ ...first, quantity: line.quantity - 1 }, ...others];
    // Three boxes paid with 81,000 become two with 54,000. Discount and tax of the line stay as
    // they are, so the payment still equals the total.
    const amount = roundMoney(money.amount - line.unit_price);
    const payments = asPayments([{ ...money, amount }]);
    const { status } = await owner.put(path, { saleItems, payments });
    if (status !== 200) return;
    // `line` and `money` are the objects in the record itself, so these changes show up in
    // `sales`. After a refusal they are not reached.
    line.quantity -= 1;
    money.amount = amount;
  }

  /** Expected stock of a location: initial stock without the pieces sold there. */
  const stockAt = (location_id: number) =>
    activeSales()
      .filter(sale => sale.location_id === location_id)
      .flatMap(({ lines }) => lines)
      .reduce(
        (left, { quantity, units }) => left - quantity * units,
        location_id === shop.location_id ? 2e6 : 2e5,
      );

  // Repeated entries in `actions` give paid sales more weight: three of eight, against one for
  // each other action.
  return {
    company_id,
    stockAt,
    cash,
    card,
    counters,
    sales,
    sessions,
    beginDay,
    actions: [
      () => sell(),
      () => sell(),
      () => sell(),
      () => sell(true),
      settle,
      cancel,
      addLine,
      returnPiece,
    ],
    // Looks up `owner` at each call, and so uses the latest sign-in of `beginDay`.
    get: async (path: string) => (await owner.get(path)).body,
  };
}

export type RememberingShop = Awaited<ReturnType<typeof aRememberingShop>>;
