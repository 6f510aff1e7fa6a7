import { db } from '../lib/database.ts';

/**
 * Assigns a location to register sessions of versions that did not store it: that of the session's first sale, or else
 * that of its terminal, or else that of the terminal's last sale.
 */
export async function assignSessionLocations(added: ReadonlySet<string>): Promise<void> {
  if (!added.has('pos_register_sessions.location_id')) return;
  const soldBy = (sales: string) => `(SELECT location_id FROM pos_sales WHERE ${sales} LIMIT 1)`;
  await db.run(
    `UPDATE pos_register_sessions SET location_id = COALESCE(
       ${soldBy('register_session_id = pos_register_sessions.session_id ORDER BY sale_id')},
       (SELECT location_id FROM pos_terminals WHERE terminal_id = pos_register_sessions.terminal_id),
       ${soldBy(`company_id = pos_register_sessions.company_id
         AND terminal_id = pos_register_sessions.terminal_id ORDER BY sale_date DESC`)})`,
  );
}
