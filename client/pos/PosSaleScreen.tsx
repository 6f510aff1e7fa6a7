import { ArrowLeft, Check, LayoutGrid, Plus, ShoppingCart, Wallet, X } from 'lucide-react';
import { useCallback, useEffect, useRef, useState } from 'react';
import { useNavigate, useParams } from 'react-router';
import { RequestError, request } from '../shell/api.ts';
import { useSettings } from '../shell/companySettings.ts';
import { formatMoney } from '../shell/formatting.ts';
import { refresh } from '../shell/lists.ts';
import { toastService } from '../shell/notifications.ts';
import { roleNamesOf } from '../shell/permissions.ts';
import type { Presentation, Product } from '../shell/records.ts';
import { useSession } from '../shell/session.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Button, IconButton } from '../shell/ui/Button.tsx';
import { Dialog } from '../shell/ui/Dialog.tsx';
import { Empty, Notice } from '../shell/ui/Signs.tsx';
import { CartLineRow } from './CartLineRow.tsx';
import { CloseRegisterDialog, OpenRegisterDialog } from './CashSessionDialog.tsx';
import { CheckoutDialog } from './CheckoutDialog.tsx';
import { amountsOf, type CartLine, fallsShort, isSameGood, newLine, totalOf } from './cart.ts';
import { newId } from './newId.ts';
import { ProductPicker } from './ProductPicker.tsx';
import type { Payment } from './payments.ts';
import { type Attempt, type PosTab, useTabs } from './posTabsStorage.ts';
import { ReceiptPrintDialog } from './ReceiptPrintDialog.tsx';
import { useCounter } from './register.ts';
import { SaleTabBar } from './SaleTabBar.tsx';
import './sale.css';

type Open =
  | { dialog: 'openRegister' | 'closeRegister' | 'checkout' | 'products' }
  | { dialog: 'presentations'; product: Product; presentations: Presentation[] }
  | { dialog: 'receipt'; saleId: number };

/** The counter: products on one side, what is being bought on the other. */
export default function PosSaleScreen() {
  const { terminalId = '' } = useParams();
  const { t } = useTexts();
  const { currency } = useSettings();
  const navigate = useNavigate();
  const user = useSession()?.user;
  const tabs = useTabs(terminalId);
  const counter = useCounter(terminalId);
  const [open, setOpen] = useState<Open>();
  const [showsTabs, setShowsTabs] = useState(false);
  const [isSending, setSending] = useState(false);
  const { active } = tabs;
  const { session, register } = counter;
  const lines = active.cartItems;
  const total = totalOf(lines);
  const isLocked = isSending || active.attempt !== undefined;
  const mayDecrease = counter.may('cart.quantity.decrease');
  const close = () => setOpen(undefined);

  // Nobody sells before the drawer was counted.
  const isClosed = register.data === null;
  const mayOpen = counter.may('session.open');
  useEffect(() => {
    if (isClosed && mayOpen) setOpen({ dialog: 'openRegister' });
  }, [isClosed, mayOpen]);

  const setLines = (cartItems: CartLine[]) => tabs.update(active.id, { cartItems });
  const addLine = (line: CartLine) => {
    const known = lines.find(each => isSameGood(each, line));
    const next = known ? { ...known, quantity: known.quantity + 1 } : line;
    if (fallsShort(next))
      return toastService.error(t('sale.noStock'), t('sale.noStockNote', { name: next.product.name }));
    setLines(known ? lines.map(each => (each === known ? next : each)) : [...lines, next]);
  };

  const pick = async (product: Product) => {
    if (product.item_type === 'service') return addLine(newLine(product));
    try {
      const path = `/product-presentations/by-product/${product.product_id}`;
      const presentations = (await request<Presentation[]>(path)).data.filter(each => each.is_active);
      if (presentations.length > 1) setOpen({ dialog: 'presentations', product, presentations });
      else latest.current.addLine(newLine(product, presentations[0]));
    } catch (error) {
      toastService.error(t('common.error'), (error as Error).message);
    }
  };
  // The tiles keep one function for good, which does what the screen would do now.
  const latest = useRef({ pick, addLine });
  latest.current = { pick, addLine };
  const onPick = useCallback((product: Product) => latest.current.pick(product), []);

  /** Sends a sale. Without an answer nobody knows whether it was stored, so it can only be sent again as it is. */
  const send = async (tab: PosTab, attempt: Attempt) => {
    setSending(true);
    try {
      tabs.update(tab.id, { attempt });
      const { data } = await request<{ sale: { sale_id: number } }>('/pos-cash/sales', {
        method: 'POST',
        body: { ...attempt.body, request_id: attempt.request_id },
      });
      tabs.close(tab.id);
      toastService.success(t('sale.done'));
      setOpen({ dialog: 'receipt', saleId: data.sale.sale_id });
      await refresh('/products', '/pos-cash/sessions', '/pos-sales', '/stockMovements');
    } catch (error) {
      const isRefused = error instanceof RequestError && error.status !== undefined && error.status <= 500;
      if (isRefused) tabs.update(tab.id, { attempt: undefined });
      toastService.error(t(isRefused ? 'common.error' : 'sale.unknown'), (error as Error).message);
    } finally {
      setSending(false);
    }
  };

  const charge = (payment_status: 'PAID' | 'PENDING', payments: Payment[]) => {
    close();
    const saleItems = lines.map(line => {
      const { product_id, presentation_id, quantity, unit_price } = line;
      const { discount, tax } = amountsOf(line);
      return { product_id, presentation_id, quantity, unit_price, discount, tax };
    });
    const body = {
      location_id: counter.terminal.data?.location_id,
      terminal_id: Number(terminalId),
      client_id: Number(active.selectedClientId) || undefined,
      total_amount: total,
      payment_status,
      payment_method_id: payments[0]?.payment_method_id,
      payments,
      saleItems,
    };
    return send(active, { request_id: newId(), body });
  };

  const canCharge = lines.length > 0 && session !== undefined && !lines.some(fallsShort);
  const picker = (
    <ProductPicker locationId={counter.terminal.data?.location_id} isDisabled={isLocked} onPick={onPick} />
  );

  return (
    <div className="sale">
      <header className="sale-bar">
        <IconButton icon={ArrowLeft} label={t('sale.back')} onClick={() => navigate('/pos-terminals')} />
        <h1 className="title">{t('sale.title')}</h1>
        <Button
          kind="quiet"
          icon={LayoutGrid}
          aria-pressed={showsTabs}
          onClick={() => setShowsTabs(!showsTabs)}
        >
          <span className="word">{t('sale.tabs')}</span>
          <span className="count">{tabs.tabs.length}</span>
        </Button>
        <Button
          kind="quiet"
          icon={Plus}
          aria-label={t('sale.newTab')}
          onClick={() => {
            tabs.add();
            setShowsTabs(true);
          }}
        >
          <span className="word">{t('sale.tab')}</span>
        </Button>
        <Button
          kind="quiet"
          tone={session ? 'warn' : 'good'}
          icon={Wallet}
          aria-label={t(session ? 'register.close' : 'register.open')}
          onClick={() => setOpen({ dialog: session ? 'closeRegister' : 'openRegister' })}
        >
          <span className="word">{t(session ? 'register.close' : 'register.open')}</span>
        </Button>
        <Button
          kind="quiet"
          tone="bad"
          icon={X}
          aria-label={t('sale.clear')}
          disabled={lines.length === 0 || isLocked || !mayDecrease}
          onClick={() => tabs.update(active.id, { cartItems: [], selectedClientId: '' })}
        >
          <span className="word">{t('sale.clear')}</span>
        </Button>
      </header>

      <main className="order">
        {showsTabs && <SaleTabBar {...tabs} />}
        <header>
          <ShoppingCart aria-hidden />
          <div>
            <h2>{t('sale.order')}</h2>
            <p className="note not-phone">{t('sale.count', { count: lines.length })}</p>
          </div>
          <Button
            className="phone-only"
            icon={Plus}
            disabled={isLocked}
            onClick={() => setOpen({ dialog: 'products' })}
          >
            {t('sale.products')}
          </Button>
          <p className="money not-phone">{formatMoney(total, currency)}</p>
        </header>
        {register.error && <Notice tone="bad">{register.error.message}</Notice>}
        {active.attempt && !isSending && <Notice tone="warn">{t('sale.unknownNote')}</Notice>}
        {lines.length === 0 ? (
          <div className="cart">
            <Empty icon={ShoppingCart} title={t('sale.empty')}>
              {t('sale.emptyNote')}
            </Empty>
          </div>
        ) : (
          <ul className="cart">
            {lines.map(line => (
              <CartLineRow
                key={`${active.id}:${line.product_id}:${line.presentation_id}`}
                line={line}
                isDisabled={isLocked}
                mayDecrease={mayDecrease}
                mayChangePrice={user !== undefined && roleNamesOf(user).includes('admin')}
                onChange={next => setLines(lines.map(each => (each === line ? next : each)))}
                onRemove={() => setLines(lines.filter(each => each !== line))}
              />
            ))}
          </ul>
        )}
        <footer>
          <button
            type="button"
            className="charge"
            disabled={isSending || (!active.attempt && !canCharge)}
            onClick={() => (active.attempt ? send(active, active.attempt) : setOpen({ dialog: 'checkout' }))}
          >
            <Check aria-hidden />
            {t(isSending ? 'sale.sending' : active.attempt ? 'sale.sendAgain' : 'sale.charge')}
            <span className="money">{formatMoney(total, currency)}</span>
          </button>
        </footer>
      </main>
      {picker}

      {open?.dialog === 'openRegister' && <OpenRegisterDialog terminalId={terminalId} onClose={close} />}
      {open?.dialog === 'closeRegister' && session && (
        <CloseRegisterDialog summary={session} onClose={close} />
      )}
      {open?.dialog === 'receipt' && <ReceiptPrintDialog saleId={open.saleId} onClose={close} />}
      {open?.dialog === 'products' && (
        <Dialog title={t('sale.products')} isOpen onClose={close}>
          {picker}
        </Dialog>
      )}
      {open?.dialog === 'presentations' && (
        <Dialog title={t('sale.presentations')} isOpen onClose={close}>
          <div className="form">
            {open.presentations.map(presentation => (
              <Button
                key={presentation.presentation_id}
                className="whole"
                onClick={() => {
                  addLine(newLine(open.product, presentation));
                  close();
                }}
              >
                {presentation.name}{' '}
                <span className="money">{formatMoney(presentation.sale_price, currency)}</span>
              </Button>
            ))}
          </div>
        </Dialog>
      )}
      {open?.dialog === 'checkout' && (
        <CheckoutDialog
          total={total}
          methods={session?.methods ?? []}
          maySellOnCredit={counter.may('sale.credit.create')}
          clientId={active.selectedClientId}
          onChooseClient={selectedClientId => tabs.update(active.id, { selectedClientId })}
          onCharge={payments => charge('PAID', payments)}
          onCredit={() => charge('PENDING', [])}
          onClose={close}
        />
      )}
    </div>
  );
}
