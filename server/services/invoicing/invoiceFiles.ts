import { answerOf } from './billingClient.ts';
import type { MailSettings } from './invoiceMessage.ts';
import type { DocumentRecord } from './invoicingChannel.ts';

/** The billing service's answer may hold the files of a document, each as a text under its kind. */
const MARK = '_base64';

/** The files that the company wants to send with an invoice, and the kinds of those that nobody has. */
export function filesOf({ dian_response, full_number }: DocumentRecord, own: MailSettings) {
  const answer = answerOf(dian_response);
  const kinds = wantedKinds(own);
  const isThere = (kind: string) => typeof answer[kind + MARK] === 'string';
  return {
    attachments: kinds.filter(isThere).map(kind => ({
      filename: `${full_number ?? 'factura'}.${kind}`,
      content: answer[kind + MARK] as string,
      encoding: 'base64',
    })),
    missing: kinds.filter(kind => !isThere(kind)),
  };
}

function wantedKinds(own: MailSettings): string[] {
  const choices = {
    pdf: own.invoice_email_attach_pdf ?? true,
    xml: own.invoice_email_attach_xml ?? true,
    zip: own.invoice_email_attach_zip ?? false,
  };
  return Object.entries(choices).flatMap(([kind, isWanted]) => (isWanted ? [kind] : []));
}

/** The answer for a list of documents, which nobody could load with all their files. */
export const withoutFiles = (reply: unknown): unknown =>
  JSON.parse(JSON.stringify(reply, (name, value) => (name.endsWith(MARK) ? undefined : value)));
