import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { type DocumentType, isNote } from '../../../shared/documentTypes.ts';
import { sampleTestInvoicePayload } from '../../../shared/sampleInvoice.ts';
import { useNotifyingMutation } from '../../shell/outbox/useOutboxMutation.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { DIAN_NOTIFICATIONS, hasStoredCertificate } from './configuration.ts';
import {
  type DianDocument,
  dueTextOf,
  findReplacedInvoice,
  hasFailed,
  isAccepted,
  visibleDocumentErrors,
} from './documents.ts';
import { type DocumentAction, electronicInvoicingApi } from './electronicInvoicingApi.ts';
import type { useInvoicingForm } from './useInvoicingForm.ts';

/** Initial values of the form for test documents. */
const FIRST_TEST = {
  type: 'INVOICE' as DocumentType,
  /** ID or receipt number of a sale. Empty for a document that only consists of the payload. */
  sale: '',
  isSigned: true,
  /** ID of the invoice that a note corrects. */
  correctedId: '',
  /** JSON text, editable by the user. */
  payload: JSON.stringify(sampleTestInvoicePayload, null, 2),
  /** Payload from which a document without a sale was created. */
  usedPayload: '',
};

type TestDocument = typeof FIRST_TEST;

/** Applies a change of the form. A payload that names the client of another document is not used for a sale. */
function changedTest(test: TestDocument, change: Partial<TestDocument>): TestDocument {
  const isForeign = change.sale && test.payload === test.usedPayload;
  return { ...test, ...(isForeign && { payload: FIRST_TEST.payload }), ...change };
}

/** Form after a document was created. The sale is cleared, because another press would replace its invoice. */
const nextTest = (created: TestDocument): TestDocument =>
  created.sale.trim()
    ? { ...created, sale: '', correctedId: '', payload: FIRST_TEST.payload }
    : { ...created, usedPayload: created.payload };

/**
 * Payload of the next document. Until another one is typed, a new invoice begins with the customer of the invoice that it
 * replaces, unless the sale has moved to another client.
 */
function payloadOf({ sale, payload }: TestDocument, documents: DianDocument[] = []): string {
  const replaced = findReplacedInvoice(documents, sale);
  if (!replaced || payload !== FIRST_TEST.payload) return payload;
  const { client, is_of_other_client } = replaced;
  // With empty fields for what the earlier customer lacks.
  const next = { ...sampleTestInvoicePayload.client, ...(!is_of_other_client && client) };
  return JSON.stringify({ client: next }, null, 2);
}

/** Polling interval in milliseconds while an e-mail is being sent. */
const MAIL_POLL_MS = 2000;
const isBeingMailed = ({ email_status }: DianDocument) => email_status === 'SENDING';

/** The server names the refused field in its error. */
const isAboutSale = (error: Error | null) =>
  (error as { data?: { field?: string } } | null)?.data?.field === 'sale';

interface DocumentActionRequest {
  id: number;
  action: DocumentAction;
  seen?: Pick<DianDocument, 'total_amount'>;
}

/** Queries and actions for the company's electronic documents. */
export function useInvoicingDocuments({
  saveChanges,
}: Pick<ReturnType<typeof useInvoicingForm>, 'saveChanges'>) {
  const { t, explain } = useTexts();
  const [test, setTest] = useState(FIRST_TEST);
  const documents = useQuery({
    queryKey: ['/dian/documents'],
    queryFn: async () => (await electronicInvoicingApi.listDocuments()).data,
    // Polls while an e-mail is being sent, to show its result.
    refetchInterval: ({ state }) => (state.data?.some(isBeingMailed) ? MAIL_POLL_MS : false),
  });

  /** Throws if the document was refused or failed, although the request itself succeeded. */
  const requireNotRefused = (document: DianDocument) => {
    if (!hasFailed(document)) return;
    const reasons = visibleDocumentErrors(document).map(explain);
    throw new Error(reasons.join(' · ') || t('invoicing.documents.refused'));
  };

  const readPayload = ({ payload }: TestDocument): object => {
    try {
      return payload.trim() ? JSON.parse(payload) : {};
    } catch (error) {
      throw new Error(t('invoicing.tests.badPayload', { reason: (error as Error).message }));
    }
  };

  const createTestDocument = useNotifyingMutation(async (test: TestDocument) => {
    if (!hasStoredCertificate(await saveChanges())) throw new Error(t('invoicing.tests.noCertificate'));
    const body = {
      document_type: test.type,
      payload: readPayload(test),
      auto_sign: test.isSigned,
      ...(isNote(test.type) && { corrected_document_id: Number(test.correctedId) }),
    };
    const { data } = await electronicInvoicingApi.createDocument(body, test.sale.trim());
    setTest(nextTest(test));
    // The sale was invoiced before, and another e-mail address was typed.
    return isAccepted(data)
      ? t('invoicing.tests.mailed', { invoice: data.full_number ?? '' })
      : t('invoicing.tests.created');
  }, DIAN_NOTIFICATIONS);

  const runDocumentAction = useNotifyingMutation(async ({ id, action, seen }: DocumentActionRequest) => {
    const { data } = await electronicInvoicingApi.runDocumentAction(id, action, seen);
    requireNotRefused(data);
    return dueTextOf(data, t) ?? t('invoicing.documents.done');
  }, DIAN_NOTIFICATIONS);

  const checkZipKeyStatus = useNotifyingMutation(async ({ zipKey, id }: { zipKey: string; id?: number }) => {
    const { data } = await electronicInvoicingApi.validateZipKey(zipKey.trim(), id);
    const { is_valid, status_description, status_message } = data?.response ?? {};
    const result = status_description || status_message || t('invoicing.tests.zipKeyChecked');
    if (String(is_valid).toLowerCase() === 'false') throw new Error(result);
    if (data?.document) requireNotRefused(data.document);
    return result;
  }, DIAN_NOTIFICATIONS);

  const { error: refusal, variables: refused } = createTestDocument;
  const running = [runDocumentAction, checkZipKeyStatus].find(
    mutation => mutation.isPending && mutation.variables.id,
  );
  return {
    documents,
    test: { ...test, payload: payloadOf(test, documents.data) },
    changeTest: (change: Partial<TestDocument>) => setTest(current => changedTest(current, change)),
    createTestDocument,
    /** Error about the chosen sale, until another one is typed. */
    saleError: refused?.sale === test.sale && isAboutSale(refusal) ? refusal?.message : undefined,
    runDocumentAction,
    checkZipKeyStatus,
    /** ID of the document with a running action. */
    actingOn: running?.variables?.id,
  };
}
