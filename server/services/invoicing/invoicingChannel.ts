import { settings } from '../../config/settings.ts';
import type { RecordOf } from '../../lib/model/types.ts';
import type { DianDocument } from '../../model/invoicing/dianDocument.ts';
import { billingChannel } from './billingChannel.ts';
import { practiceChannel } from './practiceChannel.ts';
import type { CompanyRecord } from './remoteCompany.ts';

export type DocumentRecord = RecordOf<typeof DianDocument>;
/** Document without its files, as lists read it. */
export type ListedDocument = Omit<DocumentRecord, 'files'>;

export interface Certificate {
  file: Buffer;
  name: string;
  password: string;
}

/** Interface of the services that sign documents, send them to the tax authority and report their status. */
export interface InvoicingChannel {
  /** True if accepted documents do not reach the tax authority. */
  isPractice: boolean;
  /** Stores the certificate for signing documents. */
  takeCertificate(company: CompanyRecord, certificate: Certificate): Promise<unknown>;
  hasCertificate(company: CompanyRecord): Promise<boolean>;
  /** Throws if the company lacks required data. Returns it with its account at the billing service. */
  requireReady(company: CompanyRecord): Promise<CompanyRecord>;
  send(company: CompanyRecord, document: DocumentRecord): Promise<unknown>;
  /**
   * Status of the document. Null if the billing service says that it does not have the document, undefined if it cannot
   * tell. Neither proves that the document never arrived.
   */
  findState(company: CompanyRecord, document: DocumentRecord): Promise<unknown>;
  findZipKeyState(company: CompanyRecord, zipKey: string): Promise<unknown>;
}

export const invoicingChannel = (): InvoicingChannel =>
  settings.dianBilling.isStandIn ? practiceChannel : billingChannel;
