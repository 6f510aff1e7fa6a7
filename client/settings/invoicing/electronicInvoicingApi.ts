import type { DocumentType } from '../../../shared/documentTypes.ts';
import { request } from '../../shell/session/api.ts';
import type { DianSetupConfiguration } from './configuration.ts';
import { type DivipolaEntry, loadPublicDivipolaCatalog } from './divipola.ts';
import type { DianDocument, ZipKeyStatusResult } from './documents.ts';

export type DocumentAction = 'sign' | 'send' | 'status';

interface NewDocument {
  document_type: DocumentType;
  payload: object;
  auto_sign: boolean;
  corrected_document_id?: number;
}

/** The server returns no more documents. */
export const MAX_DOCUMENTS = 100;

const CONFIGURATION = '/dian/configuration';
const DOCUMENTS = '/dian/documents';

const read = <Data>(path: string) => request<Data>(path, { isUncached: true });

const post = <Data>(path: string, body?: object) =>
  request<Data>(path, { method: 'POST', asksOutside: true, body });

/** Electronic invoicing API, for the company of the signed-in user. */
export const electronicInvoicingApi = {
  /** Falls back to the public services if the server has no catalogue. */
  getDivipolaCatalog: (): Promise<DivipolaEntry[]> =>
    read<DivipolaEntry[]>('/dian/catalogs/divipola').then(
      ({ data }) => data ?? [],
      loadPublicDivipolaCatalog,
    ),
  getConfiguration: () => read<DianSetupConfiguration>(CONFIGURATION),
  updateConfiguration: (fields: DianSetupConfiguration) =>
    request<DianSetupConfiguration>(CONFIGURATION, { method: 'PUT', asksOutside: true, body: fields }),
  uploadCertificate(file: File, password: string) {
    const form = new FormData();
    form.append('password', password);
    form.append('certificate', file);
    return post<DianSetupConfiguration>('/dian/certificate', form);
  },
  listDocuments: () => read<DianDocument[]>(`${DOCUMENTS}?limit=${MAX_DOCUMENTS}`),
  /** Creates a document from a sale, given by its ID or receipt number, or only from the payload. */
  createDocument: (body: NewDocument, sale: string) =>
    post<DianDocument>(sale ? `${DOCUMENTS}/from-sale/${encodeURIComponent(sale)}` : DOCUMENTS, body),
  /** `seen` contains the displayed total of a document to send, which the server compares with the current one. */
  runDocumentAction: (id: number, action: DocumentAction, seen?: Pick<DianDocument, 'total_amount'>) =>
    post<DianDocument>(`${DOCUMENTS}/${id}/${action}`, seen),
  validateZipKey: (zip_key: string, document_id?: number) =>
    post<ZipKeyStatusResult>('/dian/zipkey/status', { zip_key, document_id }),
};
