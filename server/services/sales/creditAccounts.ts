/*
 * Reports what clients owe: a searchable list of accounts, the total debt, and the sales of a
 * client with their payments. Balances are calculated in each query with the SQL pieces of
 * `saleDebts.ts`. The accounts and the total build on `owedSalesSql`, while open credits and
 * history read whole sales through `findSales`. The statements share named parameters, so the
 * values passed must include those of `findParameters`. Sales without a client are handled under
 * the client id 0 throughout.
 */
import { roundMoney } from '../../../shared/amounts.ts';
import { digitsOf } from '../../../shared/money.ts';
import { db } from '../../lib/database.ts';
import { containing } from '../../lib/model/conditions.ts';
import { formatBusinessDateTimeForApi } from '../../utils/businessTime.ts';
import { doublePageInfo, type Page, rowRangeOf } from '../../utils/pagination.ts';
import { findCurrency } from '../access/companyService.ts';
import { findTerminalNames } from '../terminals/terminalNames.ts';
import { findReceivedPayments } from './receivedPayments.ts';
import { debtSql, onCreditSql, receivedAmountSql } from './saleDebts.ts';

/** Query for sales with outstanding debt. */
const owedSalesSql = `SELECT unpaid.* FROM (
    SELECT COALESCE(sales.client_id, 0) AS client_id, sales.invoice_number,
      ${debtSql} AS balance
    FROM pos_sales AS sales WHERE sales.company_id = :companyId AND ${onCreditSql}
  ) AS unpaid WHERE unpaid.balance > 0`;

/** Parameters of all statements below that depend on the company. */
const findParameters = async (companyId: number) => ({
  companyId,
  digits: digitsOf(await findCurrency(companyId)),
});

/** Debt of a client. */
export interface CreditAccount {
  /** 0 for all sales without a client. */
  client_id: number;
  /**
   * This and the next three fields are null for the account with id 0, to which no client is
   * joined.
   */
  name: string | null;
  phone: string | null;
  email: string | null;
  created_at: string | null;
  /** Number of unpaid sales. */
  sales: number;
  /**
   * Rounded to two decimals; 0 for clients who have paid everything.
   */
  balance: number;
}

/** Clients with debts, followed by clients who have paid everything. */
function accountsSql() {
  // Each use names the same parameter, so one search value serves all columns.
  const matches = (column: string) => db.sql.isLike(column, ':search');
  // The first half sums unpaid sales by client, the second adds clients who owe nothing but have a
  // sale that is not cancelled. NOT IN keeps the halves apart and depends on `owedSalesSql`
  // turning a missing client into 0: a single NULL in that list would leave the second half empty.
  // An invoice that matches only marks the account, so a client who owes 30 and 20 still shows 50
  // when the search finds one of the two. The text ends in a chain of OR, so a further condition
  // would need parentheses around it.
  return `(
      SELECT owed.client_id, clients.name, clients.phone, clients.email, clients.created_at, COUNT(*) AS sales,
        ROUND(SUM(owed.balance), 2) AS balance,
        MAX(CASE WHEN ${matches('owed.invoice_number')} THEN 1 ELSE 0 END) AS has_invoice
      FROM (${owedSalesSql}) AS owed LEFT JOIN clients ON clients.client_id = owed.client_id
      GROUP BY owed.client_id, clients.name, clients.phone, clients.email, clients.created_at
      UNION ALL
      SELECT clients.client_id, clients.name, clients.phone, clients.email, clients.created_at, 0, 0, 0 FROM clients
      WHERE clients.company_id = :companyId AND clients.deleted_at IS NULL
        AND clients.client_id NOT IN (SELECT owed.client_id FROM (${owedSalesSql}) AS owed)
        AND EXISTS (SELECT 1 FROM pos_sales AS sales WHERE sales.company_id = :companyId
          AND sales.client_id = clients.client_id AND sales.status <> 'CANCELLED')
    ) AS accounts
    WHERE has_invoice = 1 OR ${matches('name')} OR ${matches('phone')} OR ${matches('email')}`;
}

/**
 * A page of the clients and their debts, the highest first. The search covers client data and the invoice numbers of
 * unpaid sales.
 */
export async function listCreditAccounts(companyId: number, page: Page, search: string) {
  const scope = await findParameters(companyId);
  const values = { ...scope, search: containing(search).value, ...rowRangeOf(page) };
  // The page and the count use the same text, so that the number of pages fits the list.
  const accounts = accountsSql();
  // The client id comes last to make the order unique. Otherwise clients with equal balance and
  // name could appear on two pages or on none.
  const data = await db.select<CreditAccount>(
    `SELECT client_id, name, phone, email, created_at, sales, balance FROM ${accounts}
     ORDER BY balance DESC, ${db.sql.sortText('name')}, client_id LIMIT :limit OFFSET :offset`,
    values,
  );
  return { data, pagination: doublePageInfo(page, await countRows(accounts, values)) };
}

/**
 * Counts whatever may follow FROM, including an alias and a WHERE clause. `rows` becomes part of
 * the statement, so input from a request belongs in `values`.
 */
async function countRows(rows: string, values: Record<string, unknown>): Promise<number> {
  const [found] = await db.select<{ count: number }>(`SELECT COUNT(*) AS count FROM ${rows}`, values);
  return found?.count ?? 0;
}

/** Total debt to the company, with the number of clients and sales. */
export async function getDebtTotals(companyId: number) {
  // The sum of no rows is NULL, hence the 0 for a company without debts. All sales without a
  // client count as one client: debts of 10 and 5 from one client and 4 from a sale without one
  // give a balance of 19, 2 clients and 3 sales.
  const [totals] = await db.select<Record<'balance' | 'clients' | 'sales', number>>(
    `SELECT COALESCE(ROUND(SUM(balance), 2), 0) AS balance, COUNT(DISTINCT client_id) AS clients, COUNT(*) AS sales
     FROM (${owedSalesSql}) AS owed`,
    await findParameters(companyId),
  );
  return totals;
}

/**
 * A sale as the query returns it, before `findSales` formats the date, rounds `paid` and adds the
 * payments.
 */
interface SaleRow {
  sale_id: number;
  invoice_number: string;
  sale_date: string;
  client_id: number | null;
  client_name: string | null;
  /** Null if the terminal was deleted. Its name is kept. */
  terminal_id: number | null;
  terminal_name: string | null;
  total_amount: number;
  status: string;
  payment_status: string;
  paid: number;
  balance: number;
}

/**
 * Reads sales with their payments. `where` is inserted as text and may go on with ORDER BY and
 * LIMIT; it has to use the table aliases of this query. The result keeps the order of the query.
 */
async function findSales(where: string, values: Record<string, number> & { companyId: number }) {
  const sales = await db.select<SaleRow>(
    `SELECT sales.sale_id, sales.invoice_number, sales.sale_date, sales.client_id, clients.name AS client_name,
       CASE WHEN terminals.deleted_at IS NULL THEN terminals.terminal_id END AS terminal_id,
       terminals.terminal_name, sales.total_amount, sales.status, sales.payment_status,
       ${receivedAmountSql} AS paid, ${debtSql} AS balance
     FROM pos_sales AS sales
     LEFT JOIN clients ON clients.client_id = sales.client_id
     LEFT JOIN pos_terminals AS terminals ON terminals.terminal_id = sales.terminal_id
     WHERE ${where}`,
    values,
  );
  // Only sales that have received money are looked up; the others get an empty list of payments.
  const paidIds = sales.filter(({ paid }) => paid > 0).map(({ sale_id }) => sale_id);
  const received = Map.groupBy(await findReceivedPayments(paidIds), ({ sale_id }) => sale_id);
  const names = await findTerminalNames(
    values.companyId,
    sales.map(({ terminal_id }) => terminal_id),
  );
  // The id of a deleted terminal is null here and is looked up as 0, so the name from the join
  // remains unless the map has an entry for 0.
  return sales.map(sale => ({
    ...sale,
    terminal_name: names.get(sale.terminal_id ?? 0) ?? sale.terminal_name,
    sale_date: formatBusinessDateTimeForApi(sale.sale_date),
    payments: (received.get(sale.sale_id) ?? []).map(payment => ({
      sale_payment_id: payment.sale_payment_id,
      amount: payment.amount,
      whole_amount: payment.whole_amount,
      notes: payment.notes,
      received_at: formatBusinessDateTimeForApi(payment.received_at),
    })),
    paid: roundMoney(sale.paid),
  }));
}

/** Condition for the sales of a client; 0 stands for sales without a client. */
const ofClientSql = (clientId: number) =>
  clientId ? 'sales.client_id = :clientId' : 'sales.client_id IS NULL';

/** Unpaid sales of a client, the oldest first. */
export async function listOpenCredits(companyId: number, clientId: number) {
  const sales = await findSales(
    `sales.company_id = :companyId AND ${onCreditSql} AND ${ofClientSql(clientId)}
     ORDER BY sales.sale_date, sales.sale_id`,
    { ...(await findParameters(companyId)), clientId },
  );
  // A sale on credit whose debt is settled passes the SQL condition and is dropped here by its
  // calculated balance.
  return sales.filter(({ balance }) => balance > 0);
}

/**
 * A page of the sales of one client or of all, the newest first. Sales without a client are included only while they
 * are unpaid.
 */
export async function listCreditHistory(companyId: number, page: Page, clientId: number | undefined) {
  // Without a client id the history covers all clients, whereas 0 selects the sales without one.
  // The parentheses keep the OR from bypassing the conditions before it.
  const bought = `sales.company_id = :companyId ${clientId === undefined ? '' : `AND ${ofClientSql(clientId)}`}
    AND sales.status <> 'CANCELLED' AND (sales.client_id IS NOT NULL OR sales.payment_status = 'PENDING')`;
  // The 0 only fills the parameter: the SQL names `:clientId` just for an id other than 0.
  const values = { ...(await findParameters(companyId)), clientId: clientId ?? 0, ...rowRangeOf(page) };
  // Order and limit are added here and not in `bought`, because the count below needs the bare
  // condition.
  const data = await findSales(`${bought} ORDER BY sales.sale_id DESC LIMIT :limit OFFSET :offset`, values);
  const count = await countRows(`pos_sales AS sales WHERE ${bought}`, values);
  return { data, pagination: doublePageInfo(page, count) };
}
