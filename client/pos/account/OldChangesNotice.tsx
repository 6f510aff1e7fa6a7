import { useState } from 'react';
import { useLocation } from 'react-router';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { Notice } from '../../shell/ui/Signs.tsx';
import type { Cart } from '../cart/useCart.ts';
import { isUnchangedSale } from './restoredSale.ts';
import type { SaleTabs } from './useSaleTabs.ts';

interface OldChangesNoticeProps {
  tabs: SaleTabs;
  cart: Pick<Cart, 'discardChanges'>;
}

/**
 * Notice that a saved sale was opened with changes from before, which the cashier may have given up. Offers the sale as it
 * is stored.
 */
export function OldChangesNotice({ tabs: { active, sent }, cart }: OldChangesNoticeProps) {
  const { t } = useTexts();
  const { key, state } = useLocation();
  const [settledVisit, settle] = useState<string>();
  const hasOldChanges = state?.hasOldChanges && state.accountId === active.id && !isUnchangedSale(active);
  if (!hasOldChanges || sent || settledVisit === key) return null;
  const { discardChanges } = cart;
  const discard = () => {
    discardChanges?.();
    settle(key);
  };
  return (
    <Notice tone="warn">
      <div className="marks">
        {t('saleEdit.oldChanges')}
        {discardChanges && <Button onClick={discard}>{t('saleEdit.discard')}</Button>}
      </div>
    </Notice>
  );
}
