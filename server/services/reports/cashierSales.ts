import { User } from '../../model/access/user.ts';
import { addUpReceived, type Received } from './receivedMoney.ts';
import type { Report } from './reportSales.ts';

/** The names of users by their keys; a user who was deleted keeps what he did. */
export async function findUserNames(keys: readonly (number | null)[]) {
  const user_id = [...new Set(keys)].flatMap(key => key ?? []);
  const users = await User.findAll({ where: { user_id }, columns: ['user_id', 'full_name', 'username'] });
  const names = new Map(users.map(user => [user.user_id, user.full_name || user.username]));
  return (key: number | null) => names.get(key ?? 0) || `Usuario ${key ?? 0}`;
}

interface CashierFigures {
  cashier_id: number | null;
  total_sales: number;
  total_sold: number;
  total_profit: number;
}

/** The cashiers with their names, who sold most first. */
export async function nameCashiers(rows: readonly CashierFigures[]) {
  const known = rows.filter(row => row.cashier_id !== null);
  const nameOf = await findUserNames(known.map(row => row.cashier_id));
  return known
    .map(({ cashier_id, ...figures }) => ({ cashier_id, cashier_name: nameOf(cashier_id), ...figures }))
    .toSorted((a, b) => b.total_sold - a.total_sold || a.cashier_name.localeCompare(b.cashier_name));
}

/** What came in for the sales of each cashier. */
export async function getReceivedByCashier(report: Report, received: readonly Received[]) {
  const rows = await addUpReceived(report, received, 'cashier_id');
  return nameCashiers(
    rows.map(({ key, sales, amount, profit }) => ({
      cashier_id: key,
      total_sales: sales,
      total_sold: amount,
      total_profit: profit,
    })),
  );
}
