import { User } from '../../model/access/user.ts';
import { type SalesTotals, sumSalesTotals } from './salesTotals.ts';

/** Returns a function that gives the name of a user by key. Deleted users keep their names. */
export async function findUserNames(keys: readonly (number | null)[]) {
  const known = [...new Set(keys)].filter(key => key !== null);
  const users = await User.findByKeys(known, { columns: ['user_id', 'full_name', 'username'] });
  const names = new Map(users.map(user => [user.user_id, user.full_name || user.username]));
  return (key: number | null) => names.get(key ?? 0) || `Usuario ${key ?? 0}`;
}

/** Sales totals of each cashier, the highest first. */
export async function getSalesByCashier(sold: readonly SalesTotals[]) {
  const known = [...Map.groupBy(sold, row => row.cashier_id)].filter(([cashier]) => cashier !== null);
  const nameOf = await findUserNames(known.map(([cashier]) => cashier));
  const rows = known.map(([cashier_id, own]) => {
    const { totalOrders: total_sales, salesAmount: total_sold, profit: total_profit } = sumSalesTotals(own);
    return { cashier_id, cashier_name: nameOf(cashier_id), total_sales, total_sold, total_profit };
  });
  return rows.toSorted((a, b) => b.total_sold - a.total_sold || a.cashier_name.localeCompare(b.cashier_name));
}
