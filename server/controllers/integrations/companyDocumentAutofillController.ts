import { tokenOf } from '../../middleware/authenticate.ts';
import {
  processDocuments,
  processSoftwareDocument,
} from '../../services/integrations/companyDocumentAutofillService.ts';
import { answerResult, uploadsOf } from './answerResult.ts';

const failing = {
  log: 'Company document autofill error:',
  message: 'No fue posible procesar los documentos.',
};

export const CompanyDocumentAutofillController = {
  process: answerResult(
    request => processDocuments(request.user, uploadsOf(request), tokenOf(request) ?? ''),
    failing,
  ),
  processSoftware: answerResult(request => processSoftwareDocument(uploadsOf(request)[0]), failing),
};
