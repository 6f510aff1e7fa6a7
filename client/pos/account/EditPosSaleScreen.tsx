import { ArrowLeft, ReceiptText } from 'lucide-react';
import { useEffect } from 'react';
import { useNavigate, useParams } from 'react-router';
import { saleScreenAddress } from '../../operations/openSaleScreen.ts';
import { toastService } from '../../shell/notifications.ts';
import { useRecord } from '../../shell/records/lists.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { Empty } from '../../shell/ui/Signs.tsx';
import type { PosSale } from '../records.ts';
import { queuePosSaleRestore } from './posTabsStorage.ts';

const SALES = '/pos-orders';

/** Leads a saved sale to the screen that sells, where it is changed. */
export default function EditPosSaleScreen() {
  const { id } = useParams();
  const { t } = useTexts();
  const navigate = useNavigate();
  const { data: sale, isError } = useRecord<PosSale>('/pos-sales', Number(id));

  useEffect(() => {
    const refuse = (reason: 'failed' | 'noTerminal' | 'noItems') => {
      toastService.error(t('common.error'), t(`saleEdit.${reason}`));
      navigate(SALES, { replace: true });
    };
    if (isError) return refuse('failed');
    if (!sale) return;
    if (!sale.terminal || sale.is_terminal_gone) return refuse('noTerminal');
    if (sale.saleItems.length === 0) return refuse('noItems');
    if (!queuePosSaleRestore(String(sale.terminal.terminal_id), sale)) return refuse('failed');
    navigate(saleScreenAddress(sale.terminal), { replace: true });
  }, [sale, isError, navigate, t]);

  return (
    <main className="card">
      <Empty
        icon={ReceiptText}
        title={t(sale ? 'saleEdit.opening' : 'saleEdit.loading')}
        action={
          <Button icon={ArrowLeft} onClick={() => navigate(SALES)}>
            {t('saleEdit.back')}
          </Button>
        }
      >
        {t('saleEdit.note')}
      </Empty>
    </main>
  );
}
