import { amountsBesideLines, roundMoney, roundQuantity } from '../../../shared/amounts.ts';
import { asWritten, difference } from '../../../shared/money.ts';
import type { SessionMethod } from '../../operations/openRegister.ts';
import type { SaleItem } from '../sale.ts';
import { type CartLine, newLine, orderTotal, ratesOf } from './cart.ts';
import { sumOf } from './money.ts';
import type { Payment, PosTab, SavedSale } from './posTab.ts';

/** An account as it stands, worked out of its saved sale and of what was changed here. Only the account is kept. */
export type Bill = ReturnType<typeof billOf>;

/** What every dialog needs that takes money for a bill. */
export interface BillDialogProps {
  bill: Bill;
  methods: readonly SessionMethod[];
  onEdit: (change: (tab: PosTab) => PosTab) => void;
  onClose: () => void;
}

export function billOf(tab: PosTab, currency: string) {
  const { restoreMovement: sale, orderLevelDiscount, orderLevelTax, splitGuests } = tab;
  const lines = linesOf(tab);
  const beside = sale ? besideLinesOf(sale) : { discount: orderLevelDiscount, tax: orderLevelTax };
  const total = asWritten(orderTotal(lines, beside), currency);
  const received = sale?.payments ?? [];
  // What a closed register has counted, or a credit has received, stays as it is.
  const isFinal = (payment: (typeof received)[number]) => payment.is_counted || isOnCredit(tab);
  const final = received.filter(isFinal).map(plain);
  const free = received.filter(payment => !isFinal(payment)).map(plain);
  const leftAfter = (payments: readonly Payment[]) => difference(total, sumOf(payments), currency);
  return {
    ...tab,
    currency,
    lines,
    beside,
    /** What people read, and pay. The server keeps the cents of a peso. */
    total,
    received,
    final,
    free,
    /** What is paid beside the money that stays. */
    rest: leftAfter(final),
    /** What is still to be paid; below zero where a saved sale gives money back. */
    balance: leftAfter([...final, ...free, ...splitGuests.flatMap(({ payments }) => payments)]),
  };
}

export const isOnCredit = ({ restoreMovement }: PosTab) => restoreMovement?.payment_status === 'PENDING';

/** A debt that has received money only grows: what it has sold keeps its price. */
export const isPartPaid = (sale: SavedSale | undefined) =>
  sale?.payment_status === 'PENDING' && sale.payments.length > 0;

const plain = ({ payment_method_id, amount }: Payment): Payment => ({ payment_method_id, amount });

/** With it the lines of a saved sale come to its total again: each of them was rounded when it was stored. */
export function besideLinesOf(sale: SavedSale) {
  const { discount, tax } = amountsBesideLines(sale, sale.saleItems);
  const left = roundMoney(sale.total_amount - orderTotal(sale.saleItems.map(soldLine), { discount, tax }));
  return { discount: discount + Math.max(0, -left), tax: tax + Math.max(0, left) };
}

/** The lines of a saved sale with what came on top of them, and then what is new. */
export function linesOf({ restoreMovement: sale, cartItems: added }: PosTab): CartLine[] {
  if (!sale) return added;
  const sold = sale.saleItems.map(soldLine);
  const keys = new Set(sold.map(({ key }) => key));
  const lines = sold.map(line => {
    const more = added.find(({ key }) => key === line.key);
    if (!more) return line;
    const source = isPartPaid(sale) ? line : more;
    const { unit_price, discount_rate = line.discount_rate, tax_rate = line.tax_rate } = source;
    const quantity = roundQuantity(line.quantity + more.quantity);
    const { typed_quantity, typed_prices } = more;
    return { ...line, unit_price, discount_rate, tax_rate, quantity, typed_quantity, typed_prices };
  });
  // Where somebody else has changed the sale since, its lines have other keys: what was added stands by itself then.
  return [...lines, ...added.filter(({ key, quantity }) => !keys.has(key) && quantity > 0)];
}

const soldLine = (item: SaleItem): CartLine => ({
  ...lineOf(item),
  key: String(item.item_id),
  sold_item_id: item.item_id,
  restored_quantity: item.quantity,
});

/** The goods of a saved line, at the price that they were sold for. */
export function lineOf(item: SaleItem): CartLine {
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
