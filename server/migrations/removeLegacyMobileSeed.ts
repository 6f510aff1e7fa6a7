import { db } from '../lib/database.ts';

/** Company and user that early versions of the mobile app created at installation, and that were never usable. */
const SEED_COMPANY = 'Lumidora Local';
const SEED_EMAIL = 'admin@lumidora.local';

type Log = (message: string, error?: unknown) => void;

/**
 * Removes the old seed records, unless the company has other users or sales. Runs on databases that still lack newer
 * columns, so the queries name only columns that they need.
 */
export async function removeLegacyMobileSeed(log: Log): Promise<void> {
  const company = await find(
    'SELECT company_id AS id FROM companies WHERE name = ? AND email = ?',
    SEED_COMPANY,
    SEED_EMAIL,
  );
  const user = await find('SELECT user_id AS id FROM users WHERE email = ?', SEED_EMAIL);
  if (!company && !user) return;

  const otherUser = await find(
    'SELECT user_id AS id FROM users WHERE company_id = ? AND email <> ?',
    company,
    SEED_EMAIL,
  );
  if (otherUser) return log('legacy mobile seed retained because company has other users');
  if (await find('SELECT sale_id AS id FROM pos_sales WHERE company_id = ?', company)) {
    return log('legacy mobile seed retained because company has sold');
  }

  if (user) {
    await attempt('legacy seed user role cleanup failed', 'DELETE FROM user_roles WHERE user_id = ?', user);
    await attempt('legacy seed user cleanup failed', 'DELETE FROM users WHERE user_id = ?', user);
  }
  if (company)
    await attempt(
      'legacy seed company cleanup failed',
      'DELETE FROM companies WHERE company_id = ?',
      company,
    );
  log('legacy mobile seed removed');

  async function attempt(failure: string, sql: string, id: number) {
    await db.run(sql, [id]).catch((error: unknown) => log(failure, error));
  }
}

async function find(sql: string, ...values: unknown[]): Promise<number | undefined> {
  const [row] = await db.select<{ id: number }>(`${sql} LIMIT 1`, values);
  return row?.id;
}
