import { extractInvoice } from '../../services/integrations/invoiceOcrService.ts';
import { answerResult, uploadsOf } from './answerResult.ts';

export const InvoiceOcrController = {
  extract: answerResult({ log: 'Invoice OCR error:', message: 'No fue posible leer la factura.' }, request =>
    extractInvoice(request.user, uploadsOf(request)[0]),
  ),
};
