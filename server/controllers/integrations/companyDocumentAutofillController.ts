/*
 * Passes uploaded documents to the autofill service. `process` hands over all uploads with the
 * user and the request's token, or an empty text without one; `processSoftware` takes only the
 * first upload, which may be undefined.
 */
import { tokenOf } from '../../middleware/authenticate.ts';
import {
  processDocuments,
  processSoftwareDocument,
} from '../../services/integrations/companyDocumentAutofillService.ts';
import { integrationHandler, uploadsOf } from './integrationHandlers.ts';

const FAILURE_TEXTS = {
  log: 'Company document autofill error:',
  message: 'No fue posible procesar los documentos.',
};

export const CompanyDocumentAutofillController = {
  process: integrationHandler(FAILURE_TEXTS, request =>
    processDocuments(request.user, uploadsOf(request), tokenOf(request) ?? ''),
  ),
  processSoftware: integrationHandler(FAILURE_TEXTS, request =>
    processSoftwareDocument(uploadsOf(request)[0]),
  ),
};
