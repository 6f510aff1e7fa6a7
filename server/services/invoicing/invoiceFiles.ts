import { documentIn } from './billingClient.ts';
import type { MailSettings } from './composeInvoiceEmail.ts';
import type { DocumentRecord } from './invoicingChannel.ts';

/** Suffix of the response members that contain a file of the document as Base64, such as `pdf_base64`. */
const FILE_SUFFIX = '_base64';

export const filesIn = (answer: Record<string, unknown>): Record<string, string> =>
  Object.fromEntries(
    Object.entries(answer).flatMap(([name, content]) =>
      name.endsWith(FILE_SUFFIX) && typeof content === 'string' ? [[name, content]] : [],
    ),
  );

export const withoutFiles = (reply: unknown): unknown =>
  JSON.parse(JSON.stringify(reply, (name, value) => (name.endsWith(FILE_SUFFIX) ? undefined : value)));

/** Restores the billing service's response, whose files are stored in a column of their own. */
export function replyWithFiles({ dian_response, files }: DocumentRecord): unknown {
  Object.assign(documentIn(dian_response), files);
  return dian_response;
}

const FILE_KINDS = ['pdf', 'xml', 'zip'] as const;

/** Attachments chosen by the company, and the chosen file types that the billing service did not deliver. */
export function attachmentsOf({ files, full_number }: DocumentRecord, own: MailSettings) {
  // PDF and XML are attached by default, the ZIP file only if the company has chosen it.
  const kinds = FILE_KINDS.filter(kind => own[`invoice_email_attach_${kind}`] ?? kind !== 'zip');
  const contentOf = (kind: string) => files?.[kind + FILE_SUFFIX];
  return {
    attachments: kinds.filter(contentOf).map(kind => ({
      filename: `${full_number ?? 'factura'}.${kind}`,
      content: contentOf(kind),
      encoding: 'base64',
    })),
    missing: kinds.filter(kind => !contentOf(kind)),
  };
}
