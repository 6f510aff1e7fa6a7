import { extractInvoice } from '../../services/integrations/invoiceOcrService.ts';
import { answerResult, uploadsOf } from './answerResult.ts';

export const InvoiceOcrController = {
  extract: answerResult(request => extractInvoice(request.user, uploadsOf(request)[0]), {
    log: 'Invoice OCR error:',
    message: 'No fue posible leer la factura.',
  }),
};
