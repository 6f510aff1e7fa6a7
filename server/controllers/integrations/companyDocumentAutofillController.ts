import { tokenOf } from '../../middleware/authenticate.ts';
import {
  processDocuments,
  processSoftwareDocument,
} from '../../services/integrations/companyDocumentAutofillService.ts';
import { answerResult, uploadsOf } from './answerResult.ts';

const FAILURE_TEXTS = {
  log: 'Company document autofill error:',
  message: 'No fue posible procesar los documentos.',
};

export const CompanyDocumentAutofillController = {
  process: answerResult(FAILURE_TEXTS, request =>
    processDocuments(request.user, uploadsOf(request), tokenOf(request) ?? ''),
  ),
  processSoftware: answerResult(FAILURE_TEXTS, request => processSoftwareDocument(uploadsOf(request)[0])),
};
