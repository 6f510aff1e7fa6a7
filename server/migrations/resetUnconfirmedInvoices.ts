import { db } from '../lib/database.ts';

/**
 * Marks sent documents as failed if the billing service never confirmed their state. Earlier versions treated them as
 * sent.
 */
export async function resetUnconfirmedInvoices(added: ReadonlySet<string>): Promise<void> {
  if (!added.has('companies.dian_told')) return;
  await db.run(
    `UPDATE dian_documents SET status = 'ERROR' WHERE status = 'SENT' AND dian_response NOT LIKE '%"status"%'`,
  );
}
