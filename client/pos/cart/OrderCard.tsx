import { Check, History, Plus, ShoppingCart } from 'lucide-react';
import type { ReactNode } from 'react';
import { removeEntry } from '../../shell/outbox/outboxEntries.ts';
import { explainNotStored, explainUnknown, isNotStored } from '../../shell/outbox/requestStatus.ts';
import { useMoney } from '../../shell/session/companySettings.ts';
import { usePermissions } from '../../shell/session/permissions.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { Empty, Notice } from '../../shell/ui/Signs.tsx';
import type { SaleTabs } from '../account/useSaleTabs.ts';
import { isPartPaid } from '../bill/bill.ts';
import { nameOf } from '../bill/cart.ts';
import { canSplitPayment, initialPaymentRows, setSplitPayments } from '../bill/payments.ts';
import { ChangeDue, type ChangeDueProps } from '../checkout/ChangeDue.tsx';
import { RefundNotice } from '../RefundNotice.tsx';
import { useFocusFallback } from '../useFocusFallback.ts';
import { CartLineRow } from './CartLineRow.tsx';
import type { ChargeButton } from './chargeButton.ts';
import type { Cart } from './useCart.ts';
import { stopAfterRefusal } from './useCommitOnBlur.ts';
import './cart.css';

interface OrderCardProps {
  tabs: SaleTabs;
  cart: Cart;
  chargeButton: ChargeButton;
  onCharge: () => void;
  onOpen: (dialog: 'products' | 'checkout') => void;
  /** Change of the last sale, until the next order begins. */
  changeDue: ChangeDueProps;
  /** Tabs of the accounts. */
  tabBar: ReactNode;
  /** Notices. Shown below the order, because they come and go while its buttons are pressed. */
  children: ReactNode;
}

/** The order of the selected account. The button that charges it is always visible. */
export function OrderCard(props: OrderCardProps) {
  const { tabs, cart, chargeButton, changeDue, tabBar, children, onCharge, onOpen } = props;
  const { t } = useTexts();
  const money = useMoney();
  const { hasFullAccess } = usePermissions();
  const fallbackFocus = useFocusFallback();
  const { active: bill, sent } = tabs;
  const { name, restoreMovement } = bill;
  const { lines, counted, isLocked } = cart;
  const count = lines.length;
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
      {tabBar}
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
        {counted && count > 0 && (
          <span key={counted.key}>
            {t('sale.counted', { product: nameOf(counted), count: counted.quantity })}
          </span>
        )}
      </p>
      <div className="cart">
        <RefundNotice account={bill} />
        <ChangeDue amount={changeDue.amount} account={changeDue.account} />
        {restoreMovement && (
          <Notice tone="brand" icon={History}>
            <strong>{t('sale.restored', { invoice: restoreMovement.invoice_number })}</strong>
            <p>
              {t(isPartPaid(restoreMovement) ? 'sale.partPaidNote' : 'sale.restoredNote')}{' '}
              {t(hasFullAccess ? 'sale.returnNote' : 'sale.returnNoteForOthers')}
            </p>
            {bill.changeablePayments.length > 0 && canSplitPayment(bill) && (
              <Button {...stopAfterRefusal} disabled={isLocked || !chargeButton.action} onClick={splitAgain}>
                {t('sale.changePayment')}
              </Button>
            )}
          </Notice>
        )}
        {sent?.fate.state === 'unknown' && (
          <Notice tone="warn">{explainUnknown(sent.fate, t, t('sale.unknownNote'))}</Notice>
        )}
        {sent?.fate.state === 'stored' && <Notice tone="good">{t('sale.storedNote')}</Notice>}
        {sent && isNotStored(sent.fate) && (
          <Notice tone="warn">
            <strong>{explainNotStored(sent.fate, t)}</strong>
            <p>{t('sale.notStoredNote')}</p>
            <Button onClick={() => removeEntry(sent)}>{t('sale.takeBack')}</Button>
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
      {children}
      <footer>
        <button
          type="button"
          className="charge"
          {...stopAfterRefusal}
          // A disabled button would miss the press that commits the correction of a line.
          disabled={!chargeButton.action && !cart.problem}
          aria-disabled={!chargeButton.action}
          onClick={onCharge}
        >
          <Check aria-hidden />
          {t(`sale.${chargeButton.text}`)}
          {chargeButton.amount !== undefined && <span className="money">{money(chargeButton.amount)}</span>}
        </button>
      </footer>
    </main>
  );
}
