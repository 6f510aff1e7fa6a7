/*
 * Handles electronic invoicing for the user's own company: configuration, certificate, documents
 * and lookups. Each request passes through `dataHandler`, which settles the company first and then
 * gives its id and the request to the work. Since no transaction surrounds the work, steps already
 * stored remain if a later one fails.
 */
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
import { listCorrectableInvoices, listDocuments } from '../../services/invoicing/documentList.ts';
import { listMunicipalities } from '../../services/invoicing/municipalities.ts';
import { validateZipKey } from '../../services/invoicing/zipKeyService.ts';
import { readKey } from '../../utils/input.ts';
import { nonTransactionalHandler, requireCompany } from '../handler.ts';
import { readCertificateForm } from './certificateForm.ts';

/** The request can name a company, but only the user's own. */
function requireOwnCompany(request: Request): number {
  const companyId = requireCompany(request);
  // Missing values are dropped, so a request that names no company passes the check below with an
  // empty list.
  const named = [request.query.company_id, request.body?.company_id].filter(Boolean);
  // Query and body must both agree. For a user of company 7, a query with "7" and a body with 8
  // ends in the 404.
  if (named.every(id => readKey(id) === companyId)) return companyId;
  // Answers as if the company did not exist, so the response does not reveal whether it does.
  throw new HttpError(404, 'Company not found');
}

/**
 * A service function passed directly, such as `getConfiguration`, also receives the request as its
 * second argument. Giving it an optional second parameter would therefore change what happens
 * here.
 */
type Work = (companyId: number, request: Request) => Promise<unknown>;

/**
 * Creates a handler that responds with the result as `data`. It has no transaction, because the work may call the
 * billing service.
 */
const dataHandler = (work: Work, success: { message: string; status?: number }) =>
  nonTransactionalHandler(
    {
      log: 'Electronic invoicing error:',
      message: 'Internal server error in electronic invoicing',
    },
    async request => ({ ...success, data: await work(requireOwnCompany(request), request) }),
  );

/**
 * Without a `status` the response gets 200. Also used for the status refresh and the zip key
 * validation.
 */
const READ = { message: 'Electronic invoicing read successfully' };
const SAVED = { message: 'Electronic invoicing saved successfully' };
const CREATED = { status: 201, message: 'Electronic document created successfully' };

/**
 * Bodies default to an empty object where a service expects a form. Path ids and `limit` are
 * passed on as received, so the services have to parse them.
 */
export const DianController = {
  getDivipolaCatalog: dataHandler(listMunicipalities, READ),
  getConfiguration: dataHandler(getConfiguration, READ),
  updateConfiguration: dataHandler(
    (companyId, { body }) => updateConfiguration(companyId, body ?? {}),
    SAVED,
  ),
  uploadCertificate: dataHandler(async (companyId, request) => {
    // The upload needs the company record, not just its id. It is loaded before the form is read,
    // so its errors come first.
    await uploadCertificate(await getCompany(companyId), readCertificateForm(request));
    // Read after the upload, so the client receives the resulting configuration. If this read
    // fails, the request fails although the upload has been completed.
    return getConfiguration(companyId);
  }, SAVED),

  listDocuments: dataHandler((companyId, { query }) => listDocuments(companyId, query.limit), READ),
  listCorrectableInvoices: dataHandler(listCorrectableInvoices, READ),
  createDocument: dataHandler(
    (companyId, { body, user }) => createDocument(companyId, body ?? {}, user.user_id),
    CREATED,
  ),
  createFromSale: dataHandler(
    (companyId, { params, body, user }) => createFromSale(companyId, params.saleId, body ?? {}, user.user_id),
    CREATED,
  ),
  signDocument: dataHandler((companyId, { params }) => signDocument(companyId, params.id), SAVED),
  sendDocument: dataHandler(
    (companyId, { params, body }) => sendDocument(companyId, params.id, body?.total_amount),
    SAVED,
  ),
  refreshStatus: dataHandler((companyId, { params }) => refreshStatus(companyId, params.id), READ),
  validateZipKey: dataHandler(
    (companyId, { body }) => validateZipKey(companyId, body?.zip_key, body?.document_id),
    READ,
  ),
};
