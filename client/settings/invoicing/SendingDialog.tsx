import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { Dialog } from '../../shell/ui/Dialog.tsx';
import type { DianDocument } from './documents.ts';

interface SendingDialogProps {
  document: DianDocument;
  onConfirm: () => void;
  onClose: () => void;
}

/** Asks before a real document goes out, which nobody can take back. */
export function SendingDialog({ document, onConfirm, onClose }: SendingDialogProps) {
  const { t } = useTexts();
  const money = useMoney();
  const { document_type, full_number, customer_name, total_amount } = document;
  const send = () => {
    onConfirm();
    onClose();
  };
  return (
    <Dialog
      title={t('invoicing.documents.send')}
      onClose={onClose}
      footer={
        <>
          <Button onClick={onClose}>{t('common.cancel')}</Button>
          <Button kind="primary" onClick={send}>
            {t('invoicing.documents.send')}
          </Button>
        </>
      }
    >
      <p>
        {t('invoicing.documents.sending', {
          document: `${t(`invoicing.tests.types.${document_type}`)} ${full_number ?? ''}`,
          client: customer_name,
          total: money(total_amount),
        })}
      </p>
      <p className="note">{t('invoicing.documents.sendingNote')}</p>
    </Dialog>
  );
}
