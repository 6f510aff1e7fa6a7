import { db } from '../../lib/database.ts';
import { stamp } from '../../lib/model/values.ts';
import { formatBusinessDateTime } from '../../utils/businessTime.ts';

/** Earlier versions forgot a client who was deleted. For the records that name him he stands there again by his number. */
export async function restoreDeletedClients(): Promise<void> {
  const values = { name: 'Cliente #', now: formatBusinessDateTime(), instant: stamp(db.dialect) };
  for (const table of ['pos_sales', 'quotations']) {
    await db.run(
      `INSERT INTO clients (client_id, company_id, name, deleted_at, created_at, updated_at)
       SELECT client_id, MIN(company_id), CONCAT(:name, client_id), :now, :instant, :instant
       FROM ${table} WHERE client_id NOT IN (SELECT client_id FROM clients) GROUP BY client_id`,
      values,
    );
  }
}
