import { useState } from 'react';
import { type DocumentType, isNote } from '../../../shared/documentTypes.ts';
import { sampleTestInvoicePayload } from '../../../shared/sampleInvoice.ts';
import { useReading } from '../../shell/records/useReading.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { hasStoredCertificate } from './configuration.ts';
import { type DianDocument, hasFailed, visibleDocumentErrors } from './documents.ts';
import { type DocumentAction, electronicInvoicingApi } from './electronicInvoicingApi.ts';
import { readNow, type useInvoicingForm } from './useInvoicingForm.ts';
import { useTask } from './useTask.ts';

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
  /** What happens instead where the document would be a real one. */
  onReal?: () => void;
}

/** The electronic documents of the company, and what can be done with them. */
export function useInvoicingDocuments(
  showError: (message: string | undefined) => void,
  { stored, readStored }: Pick<ReturnType<typeof useInvoicingForm>, 'stored' | 'readStored'>,
) {
  const { t, explain } = useTexts();
  const [test, setTest] = useState(FIRST_TEST);
  const documents = useReading<DianDocument[]>(['/dian/documents'], '/dian/documents?limit=100', {
    gcTime: 0,
    // Whoever has sent an invoice wants to see whether its mail went out.
    refetchInterval: ({ state }) => (state.data?.some(isBeingMailed) ? MAIL_PAUSE : false),
  });

  /** The list shows what has become of a document, also where the answer was lost. */
  const whileListed = async <Answer>(answer: Promise<Answer>) => {
    try {
      return await answer;
    } finally {
      await documents.refetch();
    }
  };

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

  const createTestDocument = useTask(showError, async (test: TestDocument) => {
    if (!hasStoredCertificate(await readStored())) throw new Error(t('invoicing.tests.noCertificate'));
    const body = {
      document_type: test.type,
      payload: readPayload(test),
      auto_sign: test.isSigned,
      ...(isNote(test.type) && { corrected_document_id: Number(test.correctedId) }),
    };
    await whileListed(electronicInvoicingApi.createDocument(body, test.sale.trim()));
    return t('invoicing.tests.created');
  });

  const runDocumentAction = useTask(showError, async ({ id, action, onReal }: Deed) => {
    // Another window may have gone to production since. Where that cannot be read, nothing is done.
    if (onReal && (await readNow(stored)).environment !== 'HABILITATION') {
      onReal();
      return undefined;
    }
    const { data } = await whileListed(electronicInvoicingApi.runDocumentAction(id, action));
    requireNotRefused(data);
    return t(`invoicing.documents.${data.credit_note_due ? 'creditNoteDue' : 'done'}`);
  });

  const checkZipKeyStatus = useTask(showError, async ({ zipKey, id }: { zipKey: string; id?: number }) => {
    const { data } = await whileListed(electronicInvoicingApi.validateZipKey(zipKey.trim(), id));
    const { is_valid, status_description, status_message } = data?.response ?? {};
    const result = status_description || status_message || t('invoicing.tests.zipKeyChecked');
    if (String(is_valid).toLowerCase() === 'false') throw new Error(result);
    if (data?.document) requireNotRefused(data.document);
    return result;
  });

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
