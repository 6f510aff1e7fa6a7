import { useTexts } from '../../shell/texts/useTexts.ts';
import { TextArea } from '../../shell/ui/Field.tsx';
import { FormDialog } from '../../shell/ui/FormDialog.tsx';
import { useInvoicingContext } from './useInvoicingSetup.ts';

/** Editor for the JSON payload of the next test document. */
export function TestPayloadDialog({ onClose }: { onClose: () => void }) {
  const { t } = useTexts();
  const { isReady, isBusy, test, changeTest, createTestDocument } = useInvoicingContext();
  return (
    <FormDialog
      title={t('invoicing.tests.payloadTitle')}
      note={t('invoicing.tests.payloadHelp')}
      submit={t('invoicing.tests.create')}
      closing={t('common.close')}
      className="payload"
      saving={{ ...createTestDocument, isPending: isBusy }}
      isReady={isReady}
      onSubmit={() => createTestDocument.mutate(test, { onSuccess: onClose })}
      onClose={onClose}
    >
      <TextArea
        label={t('invoicing.tests.payload')}
        note={t('invoicing.tests.amounts')}
        className="input source"
        rows={18}
        spellCheck={false}
        disabled={!isReady}
        value={test.payload}
        onChange={event => changeTest({ payload: event.target.value })}
      />
    </FormDialog>
  );
}
