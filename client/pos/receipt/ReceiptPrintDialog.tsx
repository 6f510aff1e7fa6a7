import { Printer } from 'lucide-react';
import { useRecord } from '../../shell/records/lists.ts';
import { useSettings } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { Dialog } from '../../shell/ui/Dialog.tsx';
import { Failure, Notice, Skeleton } from '../../shell/ui/Signs.tsx';
import { ChangeDue } from '../checkout/ChangeDue.tsx';
import type { PosSale } from '../sale.ts';
import { Receipt } from './Receipt.tsx';

interface ReceiptPrintDialogProps {
  saleId: number;
  /** What the customer still waits for. It is no part of the paper. */
  changeDue?: number;
  /** What is to be done about the sale, beside the receipt. */
  notice?: string;
  hasAddress?: boolean;
  onClose: () => void;
}

/** Shows the receipt of a sale. It stays open when it was printed, for another copy. */
export function ReceiptPrintDialog(props: ReceiptPrintDialogProps) {
  const { saleId, changeDue = 0, notice, hasAddress, onClose } = props;
  const { t } = useTexts();
  const { currency } = useSettings();
  const sale = useRecord<PosSale>('/pos-sales', saleId);
  const { data, error, isPending } = sale;
  return (
    <Dialog
      title={t('receipt.title')}
      onClose={onClose}
      footer={
        <>
          <ChangeDue amount={changeDue} />
          <Button onClick={onClose}>{t('common.close')}</Button>
          <Button kind="primary" icon={Printer} disabled={!data} onClick={() => window.print()}>
            {t('common.print')}
          </Button>
        </>
      }
    >
      {notice && <Notice tone="warn">{notice}</Notice>}
      <p className="note">{t('receipt.note')}</p>
      {isPending && <Skeleton width="70%" />}
      {error && !data && <Failure of={sale} />}
      {/* What is printed is named after the page. */}
      {data && <title>{`Recibo POS - ${data.invoice_number}`}</title>}
      {data && <Receipt sale={data} currency={currency} hasAddress={hasAddress} />}
    </Dialog>
  );
}
