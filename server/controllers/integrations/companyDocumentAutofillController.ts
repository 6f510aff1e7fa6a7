import { tokenOf } from '../../middleware/authenticate.ts';
import {
  processDocuments,
  processSoftwareDocument,
} from '../../services/integrations/companyDocumentAutofillService.ts';
import { answerResult, uploadsOf } from './answerResult.ts';

const FAILING = {
  log: 'Company document autofill error:',
  message: 'No fue posible procesar los documentos.',
};

export const CompanyDocumentAutofillController = {
  process: answerResult(FAILING, request =>
    processDocuments(request.user, uploadsOf(request), tokenOf(request) ?? ''),
  ),
  processSoftware: answerResult(FAILING, request => processSoftwareDocument(uploadsOf(request)[0])),
};
