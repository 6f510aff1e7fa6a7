/*
 * Stands in for the billing service without any network request. The certificate is reduced to a
 * flag in the settings, readiness is checked against the company's own data, and sending or
 * querying a document yields the same accepted reply.
 */
import { DianSettings } from '../../model/invoicing/dianSettings.ts';
import { mapInvoice } from './invoiceMapping.ts';
import type { DocumentRecord, InvoicingChannel } from './invoicingChannel.ts';
import { hasExpiredCertificate, readinessOf, requireReady } from './readiness.ts';

const NOTE = 'Modo de práctica: nada llega a la DIAN.';

/**
 * Built from the submission key alone, so `send` and a later `findState` for the same attempt
 * report identical identifiers.
 */
const acceptedReply = ({ submission_key }: DocumentRecord) => ({
  status: 'ACCEPTED',
  uuid: `PRACTICA-${submission_key}`,
  dian_track_id: submission_key,
  message: NOTE,
});

const hasCertificate = async (company_id: number) =>
  (await DianSettings.count({ company_id, has_practice_certificate: true })) > 0 &&
  !(await hasExpiredCertificate(company_id));

/** Simulated billing service for practice mode: accepts every complete document without sending it. */
export const practiceChannel: InvoicingChannel = {
  isPractice: true,

  async takeCertificate({ company_id }) {
    // Only the flag is kept; the certificate's file and password are ignored.
    await DianSettings.upsert({ company_id, has_practice_certificate: true });
    return { message: NOTE };
  },

  hasCertificate: ({ company_id }) => hasCertificate(company_id),

  async requireReady(company) {
    // Placeholders fill the two columns that only a real link provides, so they are not listed as
    // missing. They go into a copy, and the company is returned without them.
    const link = { dian_company_id: 1, dian_api_key: NOTE };
    const dian_certificate_uploaded = await hasCertificate(company.company_id);
    requireReady(readinessOf({ ...company, ...link, dian_certificate_uploaded }));
    return company;
  },

  async send(_company, document) {
    // Called only for its exception: a payload that cannot be mapped must not get the accepted
    // reply.
    mapInvoice(document.payload);
    return acceptedReply(document);
  },

  findState: async (_company, document) => acceptedReply(document),

  findZipKeyState: async () => ({ is_valid: 'true', status_description: NOTE, status_message: NOTE }),
};
