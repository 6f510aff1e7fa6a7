import { Check, History, Plus, ShoppingCart } from 'lucide-react';
import type { ReactNode } from 'react';
import { forget, type Sent } from '../../shell/sending/sent.ts';
import { useMoney } from '../../shell/session/companySettings.ts';
import { usePermissions } from '../../shell/session/permissions.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { Empty, Notice } from '../../shell/ui/Signs.tsx';
import { type Bill, isOnCredit } from '../bill/bill.ts';
import { mayDivide } from '../bill/payments.ts';
import { useLostFocus } from '../useLostFocus.ts';
import { CartLineRow } from './CartLineRow.tsx';
import type { Cart } from './useCart.ts';
import './cart.css';

interface OrderCardProps {
  bill: Bill;
  cart: Cart;
  /** The charge that was sent, until somebody has read what became of it. */
  sent: Sent | undefined;
  /** Whether there is something to charge, and a place for the money. */
  mayCharge: boolean;
  /** Whether the user may give back money of a saved sale. */
  mayGiveBack: boolean;
  onCharge: () => void;
  /** Divides anew what an open register holds of a saved sale. */
  onDivide: () => void;
  /** Shows the products, where they do not stand beside the order. */
  onAddProducts: () => void;
  /** What stands over the order: accounts, and whatever keeps from selling. */
  children: ReactNode;
}

/** What is being bought, with the button that ends it always in sight. */
export function OrderCard(props: OrderCardProps) {
  const { bill, cart, sent, mayCharge, mayGiveBack, onCharge, onDivide, onAddProducts, children } = props;
  const { t } = useTexts();
  const money = useMoney();
  const { hasFullAccess } = usePermissions();
  const place = useLostFocus();
  const { name, restoreMovement, balance } = bill;
  const { lines, isLocked } = cart;
  const count = lines.length;
  const outcome = sent?.outcome;
  const isStored = outcome?.stored !== undefined;
  const isPaid = restoreMovement !== undefined && (balance === 0 || (balance < 0 && !mayGiveBack));
  const chargeText = () => {
    if (isStored) return t('sale.showReceipt');
    if (isLocked) return t(outcome ? 'sale.sendAgain' : 'sale.sending');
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
      {children}
      <header>
        <ShoppingCart aria-hidden />
        <div>
          <h2>
            <small className="note">{t('sale.order')}</small>
            {name}
          </h2>
          <p className="note not-phone">{count === 0 ? t('sale.emptyNote') : t('sale.count', { count })}</p>
        </div>
        {addButton(t('sale.products'))}
        <p className="money title strong not-phone">{money(bill.total)}</p>
      </header>
      <div className="cart">
        {restoreMovement && (
          <Notice tone="brand" icon={History}>
            <strong>{t('sale.restored', { invoice: restoreMovement.invoice_number })}</strong>
            <p>
              {t(isOnCredit(bill) && bill.final.length > 0 ? 'sale.partPaidNote' : 'sale.restoredNote')}{' '}
              {t(hasFullAccess ? 'sale.returnNote' : 'sale.returnNoteForOthers')}
            </p>
            {bill.free.length > 0 && mayDivide(bill) && (
              <Button disabled={isLocked || !mayCharge} onClick={onDivide}>
                {t('sale.changePayment')}
              </Button>
            )}
          </Notice>
        )}
        {sent?.isLost && !outcome && <Notice tone="warn">{t('sale.unknownNote')}</Notice>}
        {isStored && <Notice tone="good">{t('sale.storedNote')}</Notice>}
        {outcome && !outcome.stored && (
          <Notice tone="warn">
            <strong>{outcome.refusal?.message ?? t('sent.notStored')}</strong>
            <p>{t('sale.notStoredNote')}</p>
            <Button onClick={() => forget(sent)}>{t('sale.takeBack')}</Button>
          </Notice>
        )}
        {count === 0 ? (
          <Empty icon={ShoppingCart} title={t('sale.empty')} action={addButton(t('sale.addProduct'))}>
            {t('sale.emptyNote')}
          </Empty>
        ) : (
          <ul>
            {lines.map(line => (
              <CartLineRow key={`${bill.id}:${line.key}`} line={line} cart={cart} />
            ))}
          </ul>
        )}
      </div>
      <footer>
        <button
          type="button"
          className="charge"
          disabled={isLocked ? !outcome : !mayCharge}
          onClick={onCharge}
        >
          <Check aria-hidden />
          {chargeText()}
          {!isPaid && !isStored && <span className="money">{money(Math.abs(balance))}</span>}
        </button>
      </footer>
    </main>
  );
}
