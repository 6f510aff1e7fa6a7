/*
 * Takes uploaded documents and hands them to controllers that extract data from them. Each router
 * requires sign-in before its files are read. Unlike upload middleware placed in front of a
 * handler, `withFiles` wraps the controller itself.
 */
import { Router } from 'express';
import { CompanyDocumentAutofillController } from '../../controllers/integrations/companyDocumentAutofillController.ts';
import { InvoiceOcrController } from '../../controllers/integrations/invoiceOcrController.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { withFiles } from '../../middleware/formReader.ts';

/**
 * The form field must be called `documents` and may hold up to two files.
 */
const withCompanyDocuments = withFiles({ field: 'documents', most: 2, megabytes: 8 });
const withSoftwareDocument = withFiles({ field: 'pdf', megabytes: 8 });
const withInvoice = withFiles({ field: 'invoice', megabytes: 10 });

export const companyDocumentAutofillRoutes = Router()
  .use(authenticate)
  .post('/auto-fill', withCompanyDocuments(CompanyDocumentAutofillController.process));

/**
 * Shares its controller with the autofill route, despite the separate router.
 */
export const pdfRoutes = Router()
  .use(authenticate)
  .post('/extract-text-software', withSoftwareDocument(CompanyDocumentAutofillController.processSoftware));

export const invoiceOcrRoutes = Router()
  .use(authenticate)
  .post('/extract', withInvoice(InvoiceOcrController.extract));
