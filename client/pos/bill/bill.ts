import { roundMoney, roundQuantity, saleLevelAmounts } from '../../../shared/amounts.ts';
import { difference, roundToCurrency } from '../../../shared/money.ts';
import type { SessionPaymentMethod } from '../../operations/openRegister.ts';
import type { SaleItem } from '../sale.ts';
import { type CartLine, newLine, orderTotal, ratesOf } from './cart.ts';
import { sumOf } from './money.ts';
import type { Payment, PosTab, SavedSale } from './posTab.ts';

/** Lines and amounts of an account, derived from its saved sale and its changes. Only the account itself is stored. */
export type Bill = ReturnType<typeof billOf>;

/** Props of all dialogs that take payments for a bill. */
export interface BillDialogProps {
  bill: Bill;
  methods: readonly SessionPaymentMethod[];
  onEdit: (change: (tab: PosTab) => PosTab) => void;
  onClose: () => void;
}

export function billOf(tab: PosTab, currency: string) {
  const { restoreMovement: sale, orderLevelDiscount, orderLevelTax, splitGuests } = tab;
  const lines = linesOf(tab);
  const orderLevelAmounts = sale
    ? orderLevelAmountsOf(sale)
    : { discount: orderLevelDiscount, tax: orderLevelTax };
  const total = roundToCurrency(orderTotal(lines, orderLevelAmounts), currency);
  const received = sale?.payments ?? [];
  // Payments that a closed register has counted, or a credit has received, can no longer change.
  const isFinal = (payment: (typeof received)[number]) => payment.is_counted || isOnCredit(tab);
  const finalPayments = received.filter(isFinal).map(toPayment);
  const changeablePayments = received.filter(payment => !isFinal(payment)).map(toPayment);
  const guestPayments = splitGuests.flatMap(({ payments }) => payments.map(toPayment));
  const leftAfter = (payments: readonly Payment[]) => difference(total, sumOf(payments), currency);
  return {
    ...tab,
    currency,
    lines,
    /** Discount and tax of the whole order, in addition to those of its lines. */
    orderLevelAmounts,
    /** Rounded to what the screens display and customers pay. The server also keeps the cents of a peso. */
    total,
    received,
    finalPayments,
    changeablePayments,
    guestPayments,
    /** Total minus the payments that the checkout does not change. */
    rest: leftAfter([...finalPayments, ...guestPayments]),
    /** Amount still to be paid; negative if a saved sale has to give money back. */
    balance: leftAfter([...finalPayments, ...changeablePayments, ...guestPayments]),
  };
}

export const isOnCredit = ({ restoreMovement }: PosTab) => restoreMovement?.payment_status === 'PENDING';

/** True for a sale on credit with payments. Its debt can only grow, so its sold items keep their price. */
export const isPartPaid = (sale: SavedSale | undefined) =>
  sale?.payment_status === 'PENDING' && sale.payments.length > 0;

const toPayment = ({ payment_method_id, amount }: Payment): Payment => ({ payment_method_id, amount });

/**
 * Discount and tax of the whole order. Includes the rounding differences of the stored lines, so that lines and order
 * add up to the total of the saved sale.
 */
export function orderLevelAmountsOf(sale: SavedSale) {
  const { discount, tax } = saleLevelAmounts(sale, sale.saleItems);
  const left = roundMoney(sale.total_amount - orderTotal(sale.saleItems.map(soldLineOf), { discount, tax }));
  return { discount: discount + Math.max(0, -left), tax: tax + Math.max(0, left) };
}

/** Lines of the saved sale, including the quantities added to them, followed by the new lines. */
export function linesOf({ restoreMovement: sale, cartItems: added }: PosTab): CartLine[] {
  if (!sale) return added;
  const sold = sale.saleItems.map(soldLineOf);
  const keys = new Set(sold.map(({ key }) => key));
  const lines = sold.map(line => {
    const addition = added.find(({ key }) => key === line.key);
    if (!addition) return line;
    const source = isPartPaid(sale) ? line : addition;
    const { unit_price, discount_rate = line.discount_rate, tax_rate = line.tax_rate } = source;
    const quantity = roundQuantity(line.quantity + addition.quantity);
    const { typed_quantity, typed_prices } = addition;
    return { ...line, unit_price, discount_rate, tax_rate, quantity, typed_quantity, typed_prices };
  });
  // A sale changed on another device has lines with new keys. Quantities added to the old ones become separate lines.
  return [...lines, ...added.filter(({ key, quantity }) => !keys.has(key) && quantity > 0)];
}

const soldLineOf = (item: SaleItem): CartLine => ({
  ...cartLineOf(item),
  key: String(item.item_id),
  sold_item_id: item.item_id,
  restored_quantity: item.quantity,
});

/** Cart line for an item of a saved sale, at the price for which it was sold. */
export function cartLineOf(item: SaleItem): CartLine {
  const { product_id, quantity, unit_price, cost_price, presentation } = item;
  const product = {
    image: null,
    unit: null,
    ...item.product,
    product_id,
    selling_price: unit_price,
    name: item.product?.name ?? `Producto #${product_id}`,
    item_type: item.item_type ?? item.product?.item_type ?? 'product',
  };
  return { ...newLine(product, presentation, unit_price), ...ratesOf(item), quantity, cost_price };
}
