import { useTexts } from '../shell/texts/useTexts.ts';
import { Button } from '../shell/ui/Button.tsx';
import { Dialog } from '../shell/ui/Dialog.tsx';

interface InvoiceNoticeDialogProps {
  /** What has happened to the sale. */
  title: string;
  notice: string;
  onClose: () => void;
}

/** Stays until somebody has read what to do about the electronic invoice of a sale. */
export function InvoiceNoticeDialog({ title, notice, onClose }: InvoiceNoticeDialogProps) {
  const { t } = useTexts();
  return (
    <Dialog title={title} onClose={onClose} footer={<Button onClick={onClose}>{t('common.close')}</Button>}>
      {notice}
    </Dialog>
  );
}
