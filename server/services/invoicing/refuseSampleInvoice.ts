import { isDeepStrictEqual } from 'node:util';
import { sampleTestInvoicePayload } from '../../../shared/sampleInvoice.ts';
import { HttpError } from '../../lib/errors.ts';
import { invoiceFromForm } from './invoiceFromForm.ts';
import type { DocumentRecord } from './invoicingChannel.ts';
import type { CompanyRecord } from './remoteCompany.ts';

const SAMPLE_REFUSED =
  'En producción no se factura el ejemplo. Elige una venta o escribe los datos de la factura.';

/** Refuses the unchanged sample invoice in production, where every document is a real one. */
export function refuseSampleInvoice(
  { dian_environment }: CompanyRecord,
  { sale_id, payload }: Partial<Pick<DocumentRecord, 'sale_id' | 'payload'>>,
) {
  if (dian_environment !== 'PRODUCTION' || sale_id) return;
  if (!isDeepStrictEqual(payload, invoiceFromForm(sampleTestInvoicePayload))) return;
  throw new HttpError(400, SAMPLE_REFUSED);
}
