import { Check, History, Plus, ShoppingCart } from 'lucide-react';
import type { ReactNode } from 'react';
import { removeEntry } from '../../shell/outbox/outboxEntries.ts';
import { explainNotStored, isNotStored } from '../../shell/outbox/requestStatus.ts';
import { useMoney } from '../../shell/session/companySettings.ts';
import { usePermissions } from '../../shell/session/permissions.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { Empty, Notice } from '../../shell/ui/Signs.tsx';
import type { SaleTabs } from '../account/useSaleTabs.ts';
import { isPartPaid } from '../bill/bill.ts';
import { nameOf } from '../bill/cart.ts';
import { canSplitPayment, initialPaymentRows, setSplitPayments } from '../bill/payments.ts';
import { useFocusFallback } from '../useFocusFallback.ts';
import { CartLineRow } from './CartLineRow.tsx';
import type { Cart } from './useCart.ts';
import { stopAfterRefusal } from './useCommitOnBlur.ts';
import './cart.css';

interface OrderCardProps {
  tabs: SaleTabs;
  cart: Cart;
  /** True if the order can be charged or saved now. */
  mayCharge: boolean;
  /** Money to give back when the order is saved; 0 while it cannot be. */
  refund: number;
  onCharge: () => void;
  onOpen: (dialog: 'products' | 'checkout') => void;
  /** Shown above the order: the tabs of the accounts, and notices that explain why nothing can be sold. */
  children: ReactNode;
}

/** The order of the selected account. The button that charges it is always visible. */
export function OrderCard({ tabs, cart, mayCharge, refund, onCharge, onOpen, children }: OrderCardProps) {
  const { t } = useTexts();
  const money = useMoney();
  const { hasFullAccess } = usePermissions();
  const fallbackFocus = useFocusFallback();
  const { active: bill, sent } = tabs;
  const { name, restoreMovement, balance } = bill;
  const { lines, added, isLocked } = cart;
  const count = lines.length;
  const fate = sent?.fate;
  const isStored = fate?.state === 'stored';
  const isToSendAgain = fate !== undefined && isNotStored(fate);
  const isPaid = restoreMovement !== undefined && balance <= 0 && refund === 0;
  const chargeText = () => {
    if (isStored) return t('sale.showReceipt');
    if (isLocked) return t(isToSendAgain ? 'sale.sendAgain' : 'sale.sending');
    if (isPaid) return t('sale.save');
    return t(refund > 0 ? 'sale.giveBack' : 'sale.charge');
  };
  /** For phones, where the products are not beside the order. */
  const addButton = (text: string) => (
    <Button className="phone-only" icon={Plus} disabled={isLocked} onClick={() => onOpen('products')}>
      {text}
    </Button>
  );
  /** Lets the cashier split the payments again that an open register holds for a saved sale. */
  const splitAgain = () => {
    tabs.edit(setSplitPayments(bill, ...initialPaymentRows(bill)));
    onOpen('checkout');
  };
  return (
    <main ref={fallbackFocus} tabIndex={-1} className="order">
      {children}
      <header className="with-sign">
        <ShoppingCart aria-hidden />
        <div>
          <h2 className="two-lines">
            <small className="note">{t('sale.order')}</small>
            {name}
          </h2>
          <p className="note not-phone">{count === 0 ? t('sale.emptyNote') : t('sale.count', { count })}</p>
        </div>
        {addButton(t('sale.products'))}
        <p className="money title strong not-phone">{money(bill.total)}</p>
      </header>
      <p className="unseen" aria-live="polite">
        {added && (
          <span key={added.key}>{t('sale.added', { product: nameOf(added), count: added.quantity })}</span>
        )}
      </p>
      <div className="cart">
        {restoreMovement && (
          <Notice tone="brand" icon={History}>
            <strong>{t('sale.restored', { invoice: restoreMovement.invoice_number })}</strong>
            <p>
              {t(isPartPaid(restoreMovement) ? 'sale.partPaidNote' : 'sale.restoredNote')}{' '}
              {t(hasFullAccess ? 'sale.returnNote' : 'sale.returnNoteForOthers')}
            </p>
            {bill.changeablePayments.length > 0 && canSplitPayment(bill) && (
              <Button {...stopAfterRefusal} disabled={isLocked || !mayCharge} onClick={splitAgain}>
                {t('sale.changePayment')}
              </Button>
            )}
          </Notice>
        )}
        {fate?.state === 'unknown' && <Notice tone="warn">{t('sale.unknownNote')}</Notice>}
        {isStored && <Notice tone="good">{t('sale.storedNote')}</Notice>}
        {isToSendAgain && (
          <Notice tone="warn">
            <strong>{explainNotStored(fate, t)}</strong>
            <p>{t('sale.notStoredNote')}</p>
            <Button onClick={() => sent && removeEntry(sent)}>{t('sale.takeBack')}</Button>
          </Notice>
        )}
        {count === 0 ? (
          <Empty icon={ShoppingCart} title={t('sale.empty')} action={addButton(t('sale.addProduct'))} />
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
          {...stopAfterRefusal}
          disabled={isLocked ? !isStored && !isToSendAgain : !mayCharge}
          onClick={onCharge}
        >
          <Check aria-hidden />
          {chargeText()}
          {!isPaid && !isStored && <span className="money">{money(refund || Math.max(0, balance))}</span>}
        </button>
      </footer>
    </main>
  );
}
