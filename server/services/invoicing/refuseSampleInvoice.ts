import { isDeepStrictEqual } from 'node:util';
import { sampleTestInvoicePayload } from '../../../shared/sampleInvoice.ts';
import { HttpError } from '../../lib/errors.ts';
import { DianDocument } from '../../model/invoicing/dianDocument.ts';
import { readList } from '../../utils/input.ts';
import { findCompanyRecord } from '../companyRecords.ts';
import { invoiceFromForm } from './invoiceFromForm.ts';
import type { InvoiceInput } from './invoiceMapping.ts';
import type { CompanyRecord } from './remoteCompany.ts';

const SAMPLE_REFUSED =
  'En producción no se factura el ejemplo. Elige una venta o escribe los datos de la factura.';

interface Draft {
  sale_id?: number | null;
  payload: InvoiceInput;
  corrected_document_id?: unknown;
}

/**
 * Refuses the goods of the sample invoice in production, where every document is a real one. Only a note may contain them,
 * to take back an invoice that does.
 */
export async function refuseSampleInvoice(
  { company_id, dian_environment }: CompanyRecord,
  { sale_id, payload, corrected_document_id }: Draft,
) {
  if (dian_environment !== 'PRODUCTION' || sale_id || !hasSampleGoods(payload)) return;
  const corrected = await findCompanyRecord(DianDocument, corrected_document_id, company_id);
  if (!corrected || !hasSampleGoods(corrected.payload)) throw new HttpError(400, SAMPLE_REFUSED);
}

function hasSampleGoods({ invoice_lines }: InvoiceInput): boolean {
  const [sample] = readList(invoiceFromForm(sampleTestInvoicePayload).invoice_lines);
  return readList(invoice_lines).some(line => isDeepStrictEqual(line, sample));
}
