import { Router } from 'express';
import { CompanyDocumentAutofillController } from '../../controllers/integrations/companyDocumentAutofillController.ts';
import { InvoiceOcrController } from '../../controllers/integrations/invoiceOcrController.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { withFiles } from '../../middleware/formReader.ts';

const companyDocuments = withFiles({ field: 'documents', most: 2, megabytes: 8 });
const softwareDocument = withFiles({ field: 'pdf', megabytes: 8 });
const invoice = withFiles({ field: 'invoice', megabytes: 10 });

export const companyDocumentAutofillRoutes = Router()
  .use(authenticate)
  .post('/auto-fill', companyDocuments(CompanyDocumentAutofillController.process));

export const pdfRoutes = Router()
  .use(authenticate)
  .post('/extract-text-software', softwareDocument(CompanyDocumentAutofillController.processSoftware));

export const invoiceOcrRoutes = Router()
  .use(authenticate)
  .post('/extract', invoice(InvoiceOcrController.extract));
