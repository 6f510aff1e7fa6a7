import { useQuery } from '@tanstack/react-query';
import { ArrowLeft, ReceiptText } from 'lucide-react';
import { useEffect } from 'react';
import { useNavigate, useParams } from 'react-router';
import { forAccount, saleScreenAddress } from '../../operations/openSaleScreen.ts';
import { toastService } from '../../shell/notifications.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { Empty } from '../../shell/ui/Signs.tsx';
import { accountsStoreOf } from './accounts.ts';
import { applyPosSaleRestore, isUnchangedSale, lockReasonOf } from './restoredSale.ts';
import { readSavedSale } from './useReopenedSale.ts';

const SALES = '/pos-orders';

/** Opens a saved sale on the sale screen of its terminal, where it can be changed. */
export default function EditPosSaleScreen() {
  const { id } = useParams();
  const { t } = useTexts();
  const navigate = useNavigate();
  const { data: sale, isError } = useQuery({
    queryKey: ['/pos-sales', 'opened', id],
    queryFn: () => readSavedSale(Number(id)),
    gcTime: 0,
  });

  useEffect(() => {
    const refuse = (reason: string) => {
      toastService.error(t('common.error'), reason);
      navigate(SALES, { replace: true });
    };
    if (isError) return refuse(t('saleEdit.failed'));
    if (!sale) return;
    const { terminal, saleItems } = sale;
    if (!terminal || sale.is_terminal_gone) return refuse(t('saleEdit.noTerminal'));
    if (saleItems.length === 0) return refuse(t('saleEdit.noItems'));
    if (lockReasonOf(sale) === 'settledCreditLocked') return refuse(t('posOrders.settledCreditLockedDesc'));
    accountsStoreOf(String(terminal.terminal_id))
      .change(applyPosSaleRestore(sale))
      .then(after => {
        if (!after) return refuse(t('saleEdit.failed'));
        const account = after.tabs.find(({ id }) => id === after.activeTabId);
        const hasOldChanges = account?.restoreMovement !== undefined && !isUnchangedSale(account);
        const options = forAccount(after.activeTabId, hasOldChanges);
        navigate(saleScreenAddress(terminal), { replace: true, ...options });
      });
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
