import { Check, History, Plus, ShoppingCart } from 'lucide-react';
import type { ReactNode } from 'react';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { Empty, Notice } from '../../shell/ui/Signs.tsx';
import type { PosTab } from '../account/posTab.ts';
import { useLostFocus } from '../useLostFocus.ts';
import { orderTotal } from './cart.ts';
import './cart.css';

interface OrderCardProps {
  tab: PosTab;
  isSending: boolean;
  /** Whether there is something to charge, and a place for the money. */
  mayCharge: boolean;
  onCharge: () => void;
  /** Shows the products, where they do not stand beside the order. */
  onAddProducts: () => void;
  /** What stands over the order: accounts, and whatever keeps from selling. */
  above: ReactNode;
  /** The lines of the order. */
  children: ReactNode;
}

/** What is being bought, with the button that ends it always in sight. */
export function OrderCard(props: OrderCardProps) {
  const { tab, isSending, mayCharge, onCharge, onAddProducts, above, children } = props;
  const { t } = useTexts();
  const money = useMoney();
  const place = useLostFocus();
  const { attempt, restoreMovement, cartItems } = tab;
  const count = cartItems.length;
  const isLocked = isSending || attempt !== undefined;
  const total = money(orderTotal(tab));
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
          <p className="note not-phone">
            {count === 0 ? t('sale.emptyNote') : t(count === 1 ? 'sale.one' : 'sale.count', { count })}
          </p>
        </div>
        {addButton(t('sale.products'))}
        <p className="money not-phone">{total}</p>
      </header>
      <div className="cart">
        {restoreMovement && (
          <Notice tone="brand" icon={History}>
            <strong>{t('sale.restored', { invoice: restoreMovement.invoice_number })}</strong>
            <p>{t('sale.restoredNote')}</p>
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
          {t(isSending ? 'sale.sending' : attempt ? 'sale.sendAgain' : 'sale.charge')}
          <span className="money">{total}</span>
        </button>
      </footer>
    </main>
  );
}
