import { db } from '../../lib/database.ts';
import { RegisterSession } from '../../model/cash/registerSession.ts';
import { roundMoney } from '../../utils/amounts.ts';
import { readKey } from '../../utils/input.ts';
import { limitTerminals, type TerminalUser } from '../sales/terminalVisibility.ts';
import { getFundBalances, listFundMovements } from './fundMovementReading.ts';

interface MethodRow {
  session_method_id: number;
  session_id: number;
  register_id: number;
  payment_method_id: number;
  opening_amount: number;
  expected_amount: number;
  real_amount: number | null;
  opening_note: string | null;
  closing_note: string | null;
  created_at: string;
  updated_at: string;
  register_name: string;
  payment_method_name: string;
  payment_method_type: string | null;
}

/** The condition of the sessions of a company that somebody may read; with a terminal, of those that it had. */
export async function visibleSessions(user: TerminalUser, company_id: number, terminal?: unknown) {
  const key = readKey(terminal);
  const terminals = await limitTerminals(key ? [key] : [], user, company_id);
  return { company_id, terminal_id: terminals.length > 0 ? terminals : undefined };
}

/**
 * What a session holds, method by method; nothing of it for a session that the company does not have, or that the user
 * who asks may not read.
 */
export async function getSessionSummary(sessionId: unknown, companyId: number, user?: TerminalUser) {
  const readable = user ? await visibleSessions(user, companyId) : { company_id: companyId };
  const session = await RegisterSession.findOne({
    where: { session_id: readKey(sessionId) ?? 0, ...readable },
    include: {
      terminal: { columns: ['terminal_name'] },
      closer: { columns: ['username', 'full_name'] },
    },
  });
  if (!session) return { session: null, methods: [], totals: null };
  const { terminal, closer, ...row } = session;
  const methods = await getSessionMethods(session);
  const ofSession = { session_id: session.session_id };
  return {
    session: {
      ...row,
      terminal_name: terminal?.terminal_name ?? null,
      closed_by_name: closer?.full_name || closer?.username || null,
    },
    methods,
    totals: totalsOf(methods),
    funds: await getFundBalances(companyId, ofSession),
    fundMovements: await listFundMovements(companyId, { ...ofSession, limit: 20 }),
  };
}

/** The registers of a session, with what it sold by the payment method of each. */
export async function getSessionMethods(session: Period) {
  const sold = await findSold(session);
  return (await findMethods(session.session_id)).map(method => {
    const { amount, sales } = sold.get(method.payment_method_id) ?? { amount: 0, sales: 0 };
    const real = method.real_amount;
    return {
      ...method,
      sold_amount: amount,
      net_sales_amount: amount,
      total_sales: sales,
      difference_amount: real === null ? null : roundMoney(real - amount),
    };
  });
}

/** In the order of the registers. Money stays visible when its method or register is gone. */
function findMethods(sessionId: number): Promise<MethodRow[]> {
  return db.select(
    `SELECT held.session_method_id, held.session_id, held.register_id, held.payment_method_id, held.opening_amount,
       held.expected_amount, held.real_amount, held.opening_note, held.closing_note, held.created_at, held.updated_at,
       COALESCE(held.register_name, registers.register_name, '') AS register_name,
       COALESCE(methods.name, '') AS payment_method_name, methods.type AS payment_method_type
     FROM pos_register_session_methods AS held
     LEFT JOIN pos_registers AS registers ON registers.register_id = held.register_id
     LEFT JOIN payment_methods AS methods ON methods.payment_method_id = held.payment_method_id
     WHERE held.session_id = ?
     ORDER BY held.session_method_id`,
    [sessionId],
  );
}

interface Period {
  session_id: number;
  company_id: number;
  terminal_id: number;
  opened_at: string;
  closed_at: string | null;
}

/** The end of the session before this one. A sale of that very second is counted there, and only there. */
const EARLIER_END = `COALESCE((SELECT closed_at FROM pos_register_sessions
  WHERE terminal_id = :terminal_id AND status = 'CLOSED' AND session_id < :session_id
  ORDER BY session_id DESC LIMIT 1), '1000-01-01 00:00:00')`;

/**
 * What the session sold by each payment method. A payment counts in the session that received it; one without a
 * session, in that which was open on its terminal at the time of the sale.
 */
async function findSold({ session_id, company_id, terminal_id, opened_at, closed_at }: Period) {
  const rows = await db.select<{ method: number; amount: number; sales: number }>(
    `SELECT method, SUM(amount) AS amount, COUNT(DISTINCT sale_id) AS sales FROM (
       SELECT payments.payment_method_id AS method, payments.amount, payments.sale_id
       FROM pos_sale_payments AS payments JOIN pos_sales AS sales ON sales.sale_id = payments.sale_id
       WHERE payments.session_id = :session_id AND sales.status <> 'CANCELLED'
       UNION ALL
       SELECT COALESCE(payments.payment_method_id, sales.payment_method_id),
         COALESCE(payments.amount, sales.total_amount), sales.sale_id
       FROM pos_sales AS sales LEFT JOIN pos_sale_payments AS payments ON payments.sale_id = sales.sale_id
       WHERE sales.company_id = :company_id AND sales.terminal_id = :terminal_id
         AND sales.sale_date BETWEEN :opened_at AND :closed_at AND sales.sale_date > ${EARLIER_END}
         AND sales.status <> 'CANCELLED'
         AND payments.session_id IS NULL
         AND (payments.sale_payment_id IS NOT NULL OR sales.payment_status = 'PAID')
     ) AS sold GROUP BY method`,
    { session_id, company_id, terminal_id, opened_at, closed_at: closed_at ?? '9999-12-31 23:59:59' },
  );
  return new Map(rows.map(({ method, amount, sales }) => [method, { amount: roundMoney(amount), sales }]));
}

type Amounts = Record<'opening_amount' | 'expected_amount' | 'sold_amount' | 'total_sales', number> & {
  real_amount: number | null;
};

function totalsOf(methods: readonly Amounts[]) {
  const sum = (name: keyof Amounts) =>
    roundMoney(methods.reduce((total, method) => total + (method[name] ?? 0), 0));
  const [real_amount, sold_amount] = [sum('real_amount'), sum('sold_amount')];
  return {
    opening_amount: sum('opening_amount'),
    expected_amount: sum('expected_amount'),
    sold_amount,
    net_sales_amount: sold_amount,
    real_amount,
    total_sales: sum('total_sales'),
    difference_amount: roundMoney(real_amount - sold_amount),
  };
}
