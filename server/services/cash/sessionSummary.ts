/*
 * Reads what a register session has received and held, as rows by payment method and as totals.
 * `getSessionSummary` finds the session within what the user may see, then adds names, method
 * rows, totals and fund data. The received amounts are summed from the stored payments at each
 * read, not taken from the session's rows, so the result follows later changes of sales.
 * `getSessionMethods` does not check visibility itself: its callers must have found the session
 * for the user first.
 */
import { roundMoney } from '../../../shared/amounts.ts';
import { difference, roundToCurrency } from '../../../shared/money.ts';
import { db } from '../../lib/database.ts';
import { RegisterSession } from '../../model/cash/registerSession.ts';
import { RegisterSessionMethod } from '../../model/cash/registerSessionMethod.ts';
import { readKey } from '../../utils/input.ts';
import { findCurrency } from '../access/companyService.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { findTerminalNames } from '../terminals/terminalNames.ts';
import { limitToAccessibleTerminals } from '../terminals/terminalVisibility.ts';
import { getFundBalances, listFundMovements } from './fundMovementReading.ts';

/** Condition for the sessions that the user may see, at one terminal if it is given. */
export async function visibleSessions(user: RequestUser, terminal?: unknown) {
  const { company_id } = user;
  // A terminal that cannot be read as a key is treated like none given.
  const key = readKey(terminal);
  const terminals = await limitToAccessibleTerminals(key ? [key] : [], user);
  return { company_id, terminal_id: terminals.length > 0 ? terminals : undefined };
}

/** Amounts of a session by payment method. Empty if the session does not exist or the user may not see it. */
export async function getSessionSummary(sessionId: unknown, user: RequestUser) {
  const session = await RegisterSession.findOne({
    where: { session_id: readKey(sessionId) ?? 0, ...(await visibleSessions(user)) },
    include: {
      closer: { columns: ['username', 'full_name'] },
    },
  });
  // This result has no `funds` or `fundMovements`, so callers must not count on them.
  if (!session) return { session: null, methods: [], totals: null };
  const { closer, ...row } = session;
  const names = await findTerminalNames(session.company_id, [session.terminal_id]);
  const currency = await findCurrency(session.company_id);
  const methods = await getSessionMethods(session.session_id, currency);
  const ofSession = { session_id: session.session_id };
  return {
    session: {
      ...row,
      terminal_name: names.get(session.terminal_id) ?? null,
      closed_by_name: closer?.full_name || closer?.username || null,
    },
    methods,
    totals: totalsOf(methods, currency),
    funds: await getFundBalances(user.company_id, ofSession),
    fundMovements: await listFundMovements(user.company_id, { ...ofSession, limit: 20 }),
  };
}

/**
 * Registers of a session with the amounts received by their payment methods, including deleted methods and registers.
 */
export async function getSessionMethods(session_id: number, currency: string) {
  const sold = await findReceivedByMethod(session_id);
  const held = await RegisterSessionMethod.findAll({
    where: { session_id },
    include: { register: { columns: ['register_name'] }, paymentMethod: { columns: ['name', 'type'] } },
    order: { session_method_id: 'asc' },
  });
  // The name stored in the session's row wins over the register's present name, so renaming a
  // register leaves older sessions as they were.
  return held.map(({ register, paymentMethod, ...method }) => {
    const { amount, sales } = sold.get(method.payment_method_id) ?? { amount: 0, sales: 0 };
    // Rounded like displayed amounts, because the cashier compares it with the count.
    const received = roundToCurrency(amount, currency);
    // Null means not counted yet, which differs from a count of 0, so the difference stays null
    // too. Otherwise it is calculated again here and replaces the stored one, which may predate a
    // change of the payments.
    const real = method.real_amount;
    return {
      ...method,
      register_name: method.register_name ?? register?.register_name ?? '',
      payment_method_name: paymentMethod?.name ?? '',
      payment_method_type: paymentMethod?.type ?? null,
      sold_amount: received,
      net_sales_amount: received,
      total_sales: sales,
      difference_amount: real === null ? null : difference(real, received, currency),
    };
  });
}

/** Amount and number of sales of a session by payment method. */
async function findReceivedByMethod(session_id: number) {
  // Two payments of 30 and 20 for one sale by the same method give an amount of 50 and one sale.
  // Cancelled sales add nothing.
  const rows = await db.select<{ method: number; amount: number; sales: number }>(
    `SELECT payments.payment_method_id AS method, SUM(payments.amount) AS amount,
       COUNT(DISTINCT payments.sale_id) AS sales
     FROM pos_sale_payments AS payments JOIN pos_sales AS sales ON sales.sale_id = payments.sale_id
     WHERE payments.session_id = ? AND sales.status <> 'CANCELLED' GROUP BY payments.payment_method_id`,
    [session_id],
  );
  return new Map(rows.map(({ method, amount, sales }) => [method, { amount: roundMoney(amount), sales }]));
}

type Amount = 'opening_amount' | 'expected_amount' | 'sold_amount' | 'real_amount' | 'total_sales';

/**
 * Missing amounts count as 0 here, so a session that is not counted yet has a total difference as
 * large as its sales, while its rows show null. `total_sales` adds up the counts by method: a sale
 * paid partly in cash and partly by card counts as 2.
 */
function totalsOf(methods: readonly Record<Amount, number | null>[], currency: string) {
  const sum = (name: Amount) => roundMoney(methods.reduce((total, method) => total + (method[name] ?? 0), 0));
  const [real_amount, sold_amount] = [sum('real_amount'), sum('sold_amount')];
  return {
    opening_amount: sum('opening_amount'),
    expected_amount: sum('expected_amount'),
    sold_amount,
    net_sales_amount: sold_amount,
    real_amount,
    total_sales: sum('total_sales'),
    difference_amount: difference(real_amount, sold_amount, currency),
  };
}
