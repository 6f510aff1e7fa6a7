import { db } from '../lib/database.ts';
import { DianDocument } from '../model/invoicing/dianDocument.ts';
import { updateMismatch } from '../services/invoicing/invoiceMismatch.ts';
import { getSaleById } from '../services/sales/saleReading.ts';

/**
 * Finds the invoices of earlier versions that no longer match their sale, and refused notes in whose place a later one was
 * accepted. Only the activity log tells which sales were changed or cancelled.
 */
export async function compareInvoicesWithSales(added: ReadonlySet<string>): Promise<void> {
  if (!added.has('dian_documents.due')) return;
  const changed = await db.select<{ sale_id: number; company_id: number }>(
    `SELECT sale_id, company_id FROM pos_sales
     WHERE sale_id IN (SELECT sale_id FROM dian_documents WHERE document_type = 'INVOICE' AND sent_at IS NOT NULL)
       AND EXISTS (SELECT 1 FROM logs
         WHERE entity_id = pos_sales.sale_id AND entity_type = 'pos_sale' AND action = 'update')`,
  );
  for (const { sale_id, company_id } of changed) await updateMismatch(await getSaleById(sale_id, company_id));
  const replaced = await db.select<{ dian_document_id: number }>(
    `SELECT DISTINCT refused.dian_document_id FROM dian_documents AS refused
     JOIN dian_documents AS later ON later.corrected_document_id = refused.corrected_document_id
     WHERE refused.status = 'REJECTED' AND refused.is_submitted = 0 AND later.status = 'ACCEPTED'
       AND later.document_type = refused.document_type AND later.dian_document_id > refused.dian_document_id`,
  );
  const dian_document_id = replaced.map(note => note.dian_document_id);
  await DianDocument.update({ due: 'NOTHING' }, { dian_document_id });
}
