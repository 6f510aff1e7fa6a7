import type { Request } from 'express';
import { HttpError } from '../../lib/errors.ts';
import { getCompany } from '../../services/access/companyService.ts';
import {
  createDocument,
  createFromSale,
  refreshStatus,
  sendDocument,
  signDocument,
} from '../../services/invoicing/dianDocumentService.ts';
import {
  getConfiguration,
  updateConfiguration,
  uploadCertificate,
} from '../../services/invoicing/dianSetupService.ts';
import { listDocuments } from '../../services/invoicing/documentList.ts';
import { listMunicipalities } from '../../services/invoicing/municipalities.ts';
import { validateZipKey } from '../../services/invoicing/zipKeyService.ts';
import { readKey } from '../../utils/input.ts';
import { plainHandler, requireCompany } from '../answer.ts';
import { readCertificateForm } from './certificateForm.ts';

/** These requests may name their company, and no other than the user's own. */
function requireOwnCompany(request: Request): number {
  const companyId = requireCompany(request);
  const named = [request.query.company_id, request.body?.company_id].filter(Boolean);
  if (named.every(id => readKey(id) === companyId)) return companyId;
  throw new HttpError(404, 'Company not found');
}

type Work = (companyId: number, request: Request) => Promise<unknown>;

/** Makes a handler of the work that finds the data of its answer, for which the billing service may be asked. */
const dataOf = (work: Work, success: { message: string; status?: number }) =>
  plainHandler(
    {
      log: 'Electronic invoicing error:',
      message: 'Internal server error in electronic invoicing',
    },
    async request => ({ ...success, data: await work(requireOwnCompany(request), request) }),
  );

const READ = { message: 'Electronic invoicing read successfully' };
const SAVED = { message: 'Electronic invoicing saved successfully' };
const CREATED = { status: 201, message: 'Electronic document created successfully' };

export const DianController = {
  getDivipolaCatalog: dataOf(listMunicipalities, READ),
  getConfiguration: dataOf(getConfiguration, READ),
  updateConfiguration: dataOf((companyId, { body }) => updateConfiguration(companyId, body ?? {}), SAVED),
  uploadCertificate: dataOf(async (companyId, request) => {
    await uploadCertificate(await getCompany(companyId), readCertificateForm(request));
    return getConfiguration(companyId);
  }, SAVED),

  listDocuments: dataOf((companyId, { query }) => listDocuments(companyId, query.limit), READ),
  createDocument: dataOf(
    (companyId, { body, user }) => createDocument(companyId, body ?? {}, user.user_id),
    CREATED,
  ),
  createFromSale: dataOf(
    (companyId, { params, body, user }) => createFromSale(companyId, params.saleId, body ?? {}, user.user_id),
    CREATED,
  ),
  signDocument: dataOf((companyId, { params }) => signDocument(companyId, params.id), SAVED),
  sendDocument: dataOf((companyId, { params }) => sendDocument(companyId, params.id), SAVED),
  refreshStatus: dataOf((companyId, { params }) => refreshStatus(companyId, params.id), READ),
  validateZipKey: dataOf(
    (companyId, { body }) => validateZipKey(companyId, body?.zip_key, body?.document_id),
    READ,
  ),
};
