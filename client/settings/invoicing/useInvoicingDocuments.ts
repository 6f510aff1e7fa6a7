import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { type DocumentType, isNote } from '../../../shared/documentTypes.ts';
import { sampleTestInvoicePayload } from '../../../shared/sampleInvoice.ts';
import { useDeed } from '../../shell/records/changes.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { DIAN_WORDS, hasStoredCertificate } from './configuration.ts';
import { type DianDocument, hasFailed, visibleDocumentErrors } from './documents.ts';
import { type DocumentAction, electronicInvoicingApi } from './electronicInvoicingApi.ts';
import type { useInvoicingForm } from './useInvoicingForm.ts';

/** What the next test document is made of. */
const FIRST_TEST = {
  type: 'INVOICE' as DocumentType,
  /** Key or number; empty for a document that comes from the payload alone. */
  sale: '',
  isSigned: true,
  /** The invoice that a note corrects. */
  correctedId: '',
  /** JSON, as somebody types it. */
  payload: JSON.stringify(sampleTestInvoicePayload, null, 2),
};

type TestDocument = typeof FIRST_TEST;

/** How long the list waits for a mail that is on its way, in milliseconds. */
const MAIL_PAUSE = 2000;
const isBeingMailed = ({ email_status }: DianDocument) => email_status === 'SENDING';

/** The server says which field it refuses. */
const isAboutSale = (error: Error | null) =>
  (error as { data?: { field?: string } } | null)?.data?.field === 'sale';

interface Deed {
  id: number;
  action: DocumentAction;
}

/** The electronic documents of the company, and what can be done with them. */
export function useInvoicingDocuments({
  readStored,
}: Pick<ReturnType<typeof useInvoicingForm>, 'readStored'>) {
  const { t, explain } = useTexts();
  const [test, setTest] = useState(FIRST_TEST);
  const documents = useQuery({
    queryKey: ['/dian/documents'],
    queryFn: async () => (await electronicInvoicingApi.listDocuments()).data,
    // Whoever has sent an invoice wants to see whether its mail went out.
    refetchInterval: ({ state }) => (state.data?.some(isBeingMailed) ? MAIL_PAUSE : false),
  });

  /** The server has done what it was asked, and the document can be refused all the same. */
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

  const createTestDocument = useDeed(async (test: TestDocument) => {
    if (!hasStoredCertificate(await readStored())) throw new Error(t('invoicing.tests.noCertificate'));
    const body = {
      document_type: test.type,
      payload: readPayload(test),
      auto_sign: test.isSigned,
      ...(isNote(test.type) && { corrected_document_id: Number(test.correctedId) }),
    };
    await electronicInvoicingApi.createDocument(body, test.sale.trim());
    return t('invoicing.tests.created');
  }, DIAN_WORDS);

  const runDocumentAction = useDeed(async ({ id, action }: Deed) => {
    const { data } = await electronicInvoicingApi.runDocumentAction(id, action);
    requireNotRefused(data);
    return t(`invoicing.documents.${data.credit_note_due ? 'creditNoteDue' : 'done'}`);
  }, DIAN_WORDS);

  const checkZipKeyStatus = useDeed(async ({ zipKey, id }: { zipKey: string; id?: number }) => {
    const { data } = await electronicInvoicingApi.validateZipKey(zipKey.trim(), id);
    const { is_valid, status_description, status_message } = data?.response ?? {};
    const result = status_description || status_message || t('invoicing.tests.zipKeyChecked');
    if (String(is_valid).toLowerCase() === 'false') throw new Error(result);
    if (data?.document) requireNotRefused(data.document);
    return result;
  }, DIAN_WORDS);

  const { error: refusal, variables: refused } = createTestDocument;
  const running = [runDocumentAction, checkZipKeyStatus].find(deed => deed.isPending && deed.variables.id);
  return {
    documents,
    test,
    changeTest: (change: Partial<TestDocument>) => setTest(current => ({ ...current, ...change })),
    createTestDocument,
    /** Why there is no document of the sale that was named. */
    saleError: refused?.sale === test.sale && isAboutSale(refusal) ? refusal?.message : undefined,
    runDocumentAction,
    checkZipKeyStatus,
    /** The document on which something is being done. */
    actingOn: running?.variables?.id,
  };
}
