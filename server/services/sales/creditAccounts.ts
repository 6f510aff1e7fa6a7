import { roundMoney } from '../../../shared/amounts.ts';
import { digitsOf } from '../../../shared/money.ts';
import { db } from '../../lib/database.ts';
import { containing } from '../../lib/model/conditions.ts';
import { formatBusinessDateTimeForApi } from '../../utils/businessTime.ts';
import { doublePageInfo, type Page } from '../../utils/pagination.ts';
import { findCurrency } from '../access/companyService.ts';
import { findReceived } from './receivedPayments.ts';
import { DEBT, ON_CREDIT, RECEIVED } from './saleDebts.ts';

/** The sales for which somebody owes money. */
const OWED = `SELECT unpaid.* FROM (
    SELECT COALESCE(sales.client_id, 0) AS client_id, sales.invoice_number,
      ${DEBT} AS balance
    FROM pos_sales AS sales WHERE sales.company_id = :companyId AND ${ON_CREDIT}
  ) AS unpaid WHERE unpaid.balance > 0`;

/** What the statement needs to know of the company. */
const scopeOf = async (companyId: number) => ({ companyId, digits: digitsOf(await findCurrency(companyId)) });

/** What a client owes. */
export interface CreditAccount {
  /** 0 for all who gave no name. */
  client_id: number;
  name: string | null;
  phone: string | null;
  email: string | null;
  /** How many sales are open. */
  sales: number;
  balance: number;
}

/** Those who owe, and after them the clients who have paid everything. */
function accountsFound() {
  const matches = (column: string) => db.sql.isLike(column, ':search');
  return `(
      SELECT owed.client_id, clients.name, clients.phone, clients.email, COUNT(*) AS sales,
        ROUND(SUM(owed.balance), 2) AS balance,
        MAX(CASE WHEN ${matches('owed.invoice_number')} THEN 1 ELSE 0 END) AS has_invoice
      FROM (${OWED}) AS owed LEFT JOIN clients ON clients.client_id = owed.client_id
      GROUP BY owed.client_id, clients.name, clients.phone, clients.email
      UNION ALL
      SELECT clients.client_id, clients.name, clients.phone, clients.email, 0, 0, 0 FROM clients
      WHERE clients.company_id = :companyId AND clients.deleted_at IS NULL
        AND clients.client_id NOT IN (SELECT owed.client_id FROM (${OWED}) AS owed)
        AND EXISTS (SELECT 1 FROM pos_sales AS sales WHERE sales.company_id = :companyId
          AND sales.client_id = clients.client_id AND sales.status <> 'CANCELLED')
    ) AS accounts
    WHERE has_invoice = 1 OR ${matches('name')} OR ${matches('phone')} OR ${matches('email')}`;
}

/** A page of what the clients owe, the highest debt first. The search knows them, and their open sales. */
export async function listCreditAccounts(companyId: number, page: Page, search: string) {
  const scope = await scopeOf(companyId);
  const values = { ...scope, search: containing(search).value, ...sliceOf(page) };
  const accounts = accountsFound();
  const data = await db.select<CreditAccount>(
    `SELECT client_id, name, phone, email, sales, balance FROM ${accounts}
     ORDER BY balance DESC, ${db.sql.sortText('name')}, client_id LIMIT :limit OFFSET :offset`,
    values,
  );
  return { data, pagination: doublePageInfo(page, await countOf(accounts, values)) };
}

const sliceOf = ({ page, limit }: Page) => ({ limit, offset: (page - 1) * limit });

async function countOf(rows: string, values: Record<string, unknown>): Promise<number> {
  const [found] = await db.select<{ count: number }>(`SELECT COUNT(*) AS count FROM ${rows}`, values);
  return found?.count ?? 0;
}

/** What is owed to the company, by how many and for how many sales. */
export async function getDebtTotals(companyId: number) {
  const [totals] = await db.select<Record<'balance' | 'clients' | 'sales', number>>(
    `SELECT COALESCE(ROUND(SUM(balance), 2), 0) AS balance, COUNT(DISTINCT client_id) AS clients, COUNT(*) AS sales
     FROM (${OWED}) AS owed`,
    await scopeOf(companyId),
  );
  return totals;
}

interface SaleRow {
  sale_id: number;
  invoice_number: string;
  sale_date: string;
  client_id: number | null;
  client_name: string | null;
  /** None when the terminal was deleted, which keeps its name. */
  terminal_id: number | null;
  terminal_name: string | null;
  total_amount: number;
  status: string;
  payment_status: string;
  paid: number;
  balance: number;
}

async function findSales(where: string, values: Record<string, number>) {
  const sales = await db.select<SaleRow>(
    `SELECT sales.sale_id, sales.invoice_number, sales.sale_date, sales.client_id, clients.name AS client_name,
       CASE WHEN terminals.deleted_at IS NULL THEN terminals.terminal_id END AS terminal_id,
       terminals.terminal_name, sales.total_amount, sales.status, sales.payment_status,
       ${RECEIVED} AS paid, ${DEBT} AS balance
     FROM pos_sales AS sales
     LEFT JOIN clients ON clients.client_id = sales.client_id
     LEFT JOIN pos_terminals AS terminals ON terminals.terminal_id = sales.terminal_id
     WHERE ${where}`,
    values,
  );
  const paidIds = sales.filter(({ paid }) => paid > 0).map(({ sale_id }) => sale_id);
  const received = Map.groupBy(await findReceived(paidIds), ({ sale_id }) => sale_id);
  return sales.map(sale => ({
    ...sale,
    sale_date: formatBusinessDateTimeForApi(sale.sale_date),
    payments: (received.get(sale.sale_id) ?? []).map(({ sale_payment_id, amount, received_at }) => ({
      sale_payment_id,
      amount,
      received_at: formatBusinessDateTimeForApi(received_at),
    })),
    paid: roundMoney(sale.paid),
  }));
}

/** The sales of a client; 0 stands for those who gave no name. */
const boughtBy = (clientId: number) => (clientId ? 'sales.client_id = :clientId' : 'sales.client_id IS NULL');

/** All that a client has not paid yet, the oldest sale first. */
export async function listOpenCredits(companyId: number, clientId: number) {
  const sales = await findSales(
    `sales.company_id = :companyId AND ${ON_CREDIT} AND ${boughtBy(clientId)}
     ORDER BY sales.sale_date, sales.sale_id`,
    { ...(await scopeOf(companyId)), clientId },
  );
  return sales.filter(({ balance }) => balance > 0);
}

/**
 * A page of what a client has bought, or of what all clients have, the newest first. What somebody without a name has
 * bought is a credit only while it is unpaid.
 */
export async function listCreditHistory(companyId: number, page: Page, clientId: number | undefined) {
  const bought = `sales.company_id = :companyId ${clientId === undefined ? '' : `AND ${boughtBy(clientId)}`}
    AND sales.status <> 'CANCELLED' AND (sales.client_id IS NOT NULL OR sales.payment_status = 'PENDING')`;
  const values = { ...(await scopeOf(companyId)), clientId: clientId ?? 0, ...sliceOf(page) };
  const data = await findSales(`${bought} ORDER BY sales.sale_id DESC LIMIT :limit OFFSET :offset`, values);
  const count = await countOf(`pos_sales AS sales WHERE ${bought}`, values);
  return { data, pagination: doublePageInfo(page, count) };
}
