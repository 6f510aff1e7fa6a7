import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { Dialog } from '../../shell/ui/Dialog.tsx';
import { TextArea } from '../../shell/ui/Field.tsx';
import { CreateTestButton } from './CreateTestButton.tsx';
import { useInvoicing } from './useInvoicingSetup.ts';

/** What the next test document says. */
export function PayloadDialog({ onClose }: { onClose: () => void }) {
  const { t } = useTexts();
  const { isReady, test, changeTest } = useInvoicing();
  return (
    <Dialog
      title={t('invoicing.tests.payloadTitle')}
      className="payload"
      onClose={onClose}
      footer={
        <>
          <Button onClick={onClose}>{t('common.close')}</Button>
          <CreateTestButton kind="primary" />
        </>
      }
    >
      <div className="form">
        <p className="note whole">{t('invoicing.tests.payloadHelp')}</p>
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
      </div>
    </Dialog>
  );
}
