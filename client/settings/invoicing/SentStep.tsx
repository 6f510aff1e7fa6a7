import { Lock } from 'lucide-react';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Notice } from '../../shell/ui/Signs.tsx';
import { DocumentsTable } from './DocumentsTable.tsx';
import { MAX_DOCUMENTS } from './electronicInvoicingApi.ts';
import { SetupSection } from './SetupSection.tsx';
import { useInvoicingContext } from './useInvoicingSetup.ts';

/** Status of the company's documents. */
export function SentStep() {
  const { t } = useTexts();
  const { isReady, documents } = useInvoicingContext();
  return (
    <SetupSection
      layout="table"
      title={t('invoicing.documents.title')}
      note={t('invoicing.documents.shown', { max: MAX_DOCUMENTS })}
    >
      {!isReady && (
        <Notice tone="warn" icon={Lock}>
          <strong>{t('invoicing.documents.locked')}</strong>
          <p>{t('invoicing.documents.lockedNote')}</p>
        </Notice>
      )}
      <DocumentsTable kind="documents" rows={documents.data} />
    </SetupSection>
  );
}
