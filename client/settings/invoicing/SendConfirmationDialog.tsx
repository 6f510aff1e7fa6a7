import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { FormDialog } from '../../shell/ui/FormDialog.tsx';
import { type DianDocument, describeClient } from './documents.ts';

interface SendingDialogProps {
  document: DianDocument;
  onConfirm: () => void;
  onClose: () => void;
}

/** Confirmation before a real document is sent, which cannot be undone. */
export function SendConfirmationDialog({ document, onConfirm, onClose }: SendingDialogProps) {
  const { t } = useTexts();
  const money = useMoney();
  const { document_type, full_number, customer_name, client, total_amount } = document;
  return (
    <FormDialog
      title={t('invoicing.documents.send')}
      submit={t('invoicing.documents.send')}
      onSubmit={() => {
        onConfirm();
        onClose();
      }}
      onClose={onClose}
    >
      <p className="whole">
        {t('invoicing.documents.sending', {
          document: `${t(`invoicing.tests.types.${document_type}`)} ${full_number ?? ''}`,
          client: describeClient({ ...client, name: customer_name }),
          total: money(total_amount),
        })}
      </p>
      <p className="note whole">{t('invoicing.documents.sendingNote')}</p>
    </FormDialog>
  );
}
