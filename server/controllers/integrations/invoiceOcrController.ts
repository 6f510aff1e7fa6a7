/*
 * Reads an invoice from the first upload; further ones are ignored, and without any the service
 * receives undefined.
 */
import { extractInvoice } from '../../services/integrations/invoiceOcrService.ts';
import { integrationHandler, uploadsOf } from './integrationHandlers.ts';

export const InvoiceOcrController = {
  extract: integrationHandler(
    { log: 'Invoice OCR error:', message: 'No fue posible leer la factura.' },
    request => extractInvoice(request.user, uploadsOf(request)[0]),
  ),
};
