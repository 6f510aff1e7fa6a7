import { answerOf } from './billingClient.ts';
import type { MailSettings } from './invoiceMessage.ts';
import type { DocumentRecord } from './invoicingChannel.ts';

/** The billing service's answer may hold the files of a document, each as a text under its kind. */
const MARK = '_base64';

export const filesIn = (answer: Record<string, unknown>): Record<string, string> =>
  Object.fromEntries(
    Object.entries(answer).flatMap(([name, content]) =>
      name.endsWith(MARK) && typeof content === 'string' ? [[name, content]] : [],
    ),
  );

export const withoutFiles = (reply: unknown): unknown =>
  JSON.parse(JSON.stringify(reply, (name, value) => (name.endsWith(MARK) ? undefined : value)));

/** What the billing service said, as it said it. */
export function wholeAnswer({ dian_response, files }: DocumentRecord): unknown {
  Object.assign(answerOf(dian_response), files);
  return dian_response;
}

const KINDS = ['pdf', 'xml', 'zip'] as const;

/** The files that the company wants to send with an invoice, and the kinds of those that nobody has. */
export function attachmentsOf({ files, full_number }: DocumentRecord, own: MailSettings) {
  // The ZIP goes along only where somebody has chosen it.
  const kinds = KINDS.filter(kind => own[`invoice_email_attach_${kind}`] ?? kind !== 'zip');
  const contentOf = (kind: string) => files?.[kind + MARK];
  return {
    attachments: kinds.filter(contentOf).map(kind => ({
      filename: `${full_number ?? 'factura'}.${kind}`,
      content: contentOf(kind),
      encoding: 'base64',
    })),
    missing: kinds.filter(kind => !contentOf(kind)),
  };
}
