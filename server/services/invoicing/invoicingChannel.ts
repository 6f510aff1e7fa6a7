import { settings } from '../../config/settings.ts';
import type { RecordOf } from '../../lib/model/types.ts';
import type { DianDocument } from '../../model/invoicing/dianDocument.ts';
import { billingChannel } from './billingChannel.ts';
import { practiceChannel } from './practiceChannel.ts';
import type { CompanyRecord } from './remoteCompany.ts';

export type DocumentRecord = RecordOf<typeof DianDocument>;
/** As a list reads it. */
export type ListedDocument = Omit<DocumentRecord, 'files'>;

export interface Certificate {
  file: Buffer;
  name: string;
  password: string;
}

/** Who signs documents, hands them to the tax authority and knows what has become of them. */
export interface InvoicingChannel {
  /** Nothing that it accepts reaches the tax authority. */
  isPractice: boolean;
  /** Takes the certificate with which it signs. */
  takeCertificate(company: CompanyRecord, certificate: Certificate): Promise<unknown>;
  hasCertificate(company: CompanyRecord): Promise<boolean>;
  /** Refuses a company that lacks something, and gives it as it is linked. */
  requireReady(company: CompanyRecord): Promise<CompanyRecord>;
  /** Signs the document and sends it. */
  send(company: CompanyRecord, document: DocumentRecord): Promise<unknown>;
  /** What has become of the document; nothing when nobody can tell, which does not prove that it never arrived. */
  findState(company: CompanyRecord, document: DocumentRecord): Promise<unknown>;
  findZipKeyState(company: CompanyRecord, zipKey: string): Promise<unknown>;
}

export const invoicingChannel = (): InvoicingChannel =>
  settings.dianBilling.isStandIn ? practiceChannel : billingChannel;
