import { db } from '../lib/database.ts';
import { updateMismatch } from '../services/invoicing/invoiceMismatch.ts';
import { getSaleById } from '../services/sales/saleReading.ts';

/**
 * Finds the invoices of earlier versions that no longer match their sale. Only the activity log tells which sales were
 * changed or cancelled.
 */
export async function compareInvoicesWithSales(added: ReadonlySet<string>): Promise<void> {
  if (!added.has('dian_documents.needs_credit_note')) return;
  const changed = await db.select<{ sale_id: number; company_id: number }>(
    `SELECT sale_id, company_id FROM pos_sales
     WHERE sale_id IN (SELECT sale_id FROM dian_documents WHERE document_type = 'INVOICE' AND sent_at IS NOT NULL)
       AND EXISTS (SELECT 1 FROM logs
         WHERE entity_id = pos_sales.sale_id AND entity_type = 'pos_sale' AND action = 'update')`,
  );
  for (const { sale_id, company_id } of changed) await updateMismatch(await getSaleById(sale_id, company_id));
}
