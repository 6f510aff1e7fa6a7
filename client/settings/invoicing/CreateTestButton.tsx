import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { useInvoicing } from './useInvoicingSetup.ts';

/** It stands below the form and in the dialog of the payload, where it is the next step. */
export function CreateTestButton({ kind }: { kind?: 'primary' }) {
  const { t } = useTexts();
  const { isReady, isBusy, test, createTestDocument } = useInvoicing();
  return (
    <Button kind={kind} isBusy={isBusy} disabled={!isReady} onClick={() => createTestDocument.mutate(test)}>
      {t('invoicing.tests.create')}
    </Button>
  );
}
