/*
 * Loads a saved sale, puts it into the accounts of its terminal and moves on to the sale screen.
 * The work happens in one effect, which first refuses sales that cannot be changed, then waits for
 * a confirmation if the sale was already replaced, and only then writes to the store. What it
 * renders is just a waiting state and that question.
 */
import { useQuery } from '@tanstack/react-query';
import { ArrowLeft, ReceiptText } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useNavigate, useParams } from 'react-router';
import { forAccount, saleScreenAddress } from '../../operations/openSaleScreen.ts';
import { toastService } from '../../shell/notifications.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { ConfirmationDialog } from '../../shell/ui/Dialog.tsx';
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
  // With `gcTime` 0 the result is dropped when the screen is left, so opening the sale again does
  // not start from an old copy.
  const { data: sale, isError } = useQuery({
    queryKey: ['/pos-sales', 'opened', id],
    queryFn: () => readSavedSale(Number(id)),
    gcTime: 0,
  });
  /** Valid sale that has replaced a cancelled one. Selling the same again would double goods and money. */
  const replacement = sale?.replaced_by;
  // Keeps the invoice number that was confirmed, not just a yes, so a different replacement has to
  // be confirmed again.
  const [confirmed, confirm] = useState<string>();
  // Without a replacement both sides are undefined, so nothing is asked. With one, it stays true
  // until that very number is confirmed.
  const mustAsk = replacement?.invoice_number !== confirmed;

  useEffect(() => {
    // Replaces the history entry, so going back does not return to this screen and run into the
    // same refusal.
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
    // Stands after the refusals, so confirming cannot bypass them, and before the store is
    // touched. Confirming changes `mustAsk`, which runs the effect again.
    if (mustAsk) return;
    accountsStoreOf(String(terminal.terminal_id))
      .change(applyPosSaleRestore(sale))
      .then(after => {
        // A missing result counts as a failure; navigating anyway would open the sale screen
        // without the restored sale.
        if (!after) return refuse(t('saleEdit.failed'));
        const account = after.tabs.find(({ id }) => id === after.activeTabId);
        // If the active tab is not found, this is false and `isUnchangedSale` is not called.
        // Otherwise it tells the sale screen that the restored account differs from the saved
        // sale.
        const hasOldChanges = account?.restoreMovement !== undefined && !isUnchangedSale(account);
        const options = forAccount(after.activeTabId, hasOldChanges);
        navigate(saleScreenAddress(terminal), { replace: true, ...options });
      });
  }, [sale, isError, mustAsk, navigate, t]);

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
      {sale && replacement && mustAsk && (
        <ConfirmationDialog
          title={t('saleEdit.replaced')}
          action={t('saleEdit.sellAgain')}
          onConfirm={() => confirm(replacement.invoice_number)}
          onClose={() => navigate(SALES, { replace: true })}
        >
          {t('saleEdit.replacedNote', {
            invoice: sale.invoice_number,
            replacement: replacement.invoice_number,
          })}
        </ConfirmationDialog>
      )}
    </main>
  );
}
