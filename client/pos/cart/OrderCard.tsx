import { Check, History, Plus, ShoppingCart } from 'lucide-react';
import type { ReactNode } from 'react';
import { useMoney } from '../../shell/session/companySettings.ts';
import { usePermissions } from '../../shell/session/permissions.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { Empty, Notice } from '../../shell/ui/Signs.tsx';
import { orderTotal } from '../bill/cart.ts';
import { isFixed, isPartPaid, type PosTab } from '../bill/posTab.ts';
import { balanceOf, hasFreeMoney, readsAsNothing } from '../bill/received.ts';
import { useLostFocus } from '../useLostFocus.ts';
import './cart.css';

interface OrderCardProps {
  tab: PosTab;
  isSending: boolean;
  /** Whether there is something to charge, and a place for the money. */
  mayCharge: boolean;
  onCharge: () => void;
  /** Divides anew what an open register holds of a saved sale. */
  onDivide: () => void;
  /** Shows the products, where they do not stand beside the order. */
  onAddProducts: () => void;
  /** What stands over the order: accounts, and whatever keeps from selling. */
  above: ReactNode;
  /** The lines of the order. */
  children: ReactNode;
}

/** What is being bought, with the button that ends it always in sight. */
export function OrderCard(props: OrderCardProps) {
  const { tab, isSending, mayCharge, onCharge, onDivide, onAddProducts, above, children } = props;
  const { t } = useTexts();
  const money = useMoney();
  const { hasFullAccess } = usePermissions();
  const place = useLostFocus();
  const { attempt, restoreMovement, cartItems } = tab;
  const count = cartItems.length;
  const isLocked = isSending || isFixed(tab);
  const total = money(orderTotal(tab));
  const balance = balanceOf(tab);
  const isPaid = restoreMovement !== undefined && readsAsNothing(balance, money);
  const chargeText = () => {
    if (isSending) return t('sale.sending');
    if (attempt) return t('sale.sendAgain');
    if (isPaid) return t('sale.save');
    return t(balance < 0 ? 'sale.giveBack' : 'sale.charge');
  };
  const addButton = (text: string) => (
    <Button className="phone-only" icon={Plus} disabled={isLocked} onClick={onAddProducts}>
      {text}
    </Button>
  );
  return (
    <main ref={place} tabIndex={-1} className="order">
      {above}
      <header>
        <ShoppingCart aria-hidden />
        <div>
          <h2>
            <small className="note">{t('sale.order')}</small>
            {tab.name}
          </h2>
          <p className="note not-phone">{count === 0 ? t('sale.emptyNote') : t('sale.count', { count })}</p>
        </div>
        {addButton(t('sale.products'))}
        <p className="money not-phone">{total}</p>
      </header>
      <div className="cart">
        {restoreMovement && (
          <Notice tone="brand" icon={History}>
            <strong>{t('sale.restored', { invoice: restoreMovement.invoice_number })}</strong>
            <p>
              {t(isPartPaid(tab) ? 'sale.partPaidNote' : 'sale.restoredNote')}{' '}
              {t(hasFullAccess ? 'sale.returnNote' : 'sale.returnNoteForOthers')}
            </p>
            {hasFreeMoney(tab) && (
              <Button disabled={isLocked || !mayCharge} onClick={onDivide}>
                {t('sale.changePayment')}
              </Button>
            )}
          </Notice>
        )}
        {attempt && !isSending && <Notice tone="warn">{t('sale.unknownNote')}</Notice>}
        {count === 0 ? (
          <Empty icon={ShoppingCart} title={t('sale.empty')} action={addButton(t('sale.addProduct'))}>
            {t('sale.emptyNote')}
          </Empty>
        ) : (
          <ul>{children}</ul>
        )}
      </div>
      <footer>
        <button
          type="button"
          className="charge"
          disabled={isSending || (!attempt && !mayCharge)}
          onClick={onCharge}
        >
          <Check aria-hidden />
          {chargeText()}
          {!isPaid && <span className="money">{money(Math.abs(balance))}</span>}
        </button>
      </footer>
    </main>
  );
}
