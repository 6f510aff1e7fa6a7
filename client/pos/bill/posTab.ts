import { newId } from '../../shell/records/newId.ts';
import type { PosSale } from '../sale.ts';
import type { CartLine } from './cart.ts';

/** One row of a divided payment, as it is typed. A single one only says by which method the bill is paid. */
export interface SplitPayment {
  id: string;
  /** None until somebody has chosen one. */
  payment_method_id: number | undefined;
  amount: string;
}

export interface Payment {
  payment_method_id: number;
  amount: number;
}

/** One of the persons who share a product of the bill. */
export interface SplitGuest {
  id: string;
  name: string;
  /** The share, where somebody has typed one or begun to pay it. All others share equally what is left. */
  amount: string;
  payments: (Payment & { id: string })[];
}

/** A saved sale as the server gave it, and when the device asked for it: 0 while it has only its number. */
export type SavedSale = PosSale & { readAt: number };

/** A customer's account at the counter. It lives on the device until it is paid. */
export interface PosTab {
  id: string;
  name: string;
  /** What was put in here. Of a line that the saved sale has too, only what came on top of it. */
  cartItems: CartLine[];
  selectedClientId: string;
  notes: string;
  orderLevelDiscount: number;
  orderLevelTax: number;
  /** How the bill is paid, as far as somebody has typed it. */
  splitPayments: SplitPayment[];
  /** The sum that was divided so. Another one is divided anew. */
  splitTotal?: number | undefined;
  /** The persons who share a product of the bill. */
  splitGuests: SplitGuest[];
  /** The line that they share. */
  splitSourceKey?: string | undefined;
  /** The saved sale that was opened again, as it was read last. Nobody changes it here. */
  restoreMovement?: SavedSale | undefined;
}

/** A new account: the first one of a counter, unless it gets another name. */
export const createPosTab = (name = 'Mesa 1'): PosTab => ({ id: newId(), name, ...emptyAccount() });

/** What an account holds before anybody has bought anything. */
export const emptyAccount = () => ({
  cartItems: [],
  selectedClientId: '',
  notes: '',
  orderLevelDiscount: 0,
  orderLevelTax: 0,
  splitPayments: [],
  splitGuests: [],
});

export function nextTableName(tabs: readonly PosTab[]): string {
  const taken = new Set(tabs.map(tab => tab.name.trim().toLowerCase()));
  let number = 1;
  while (taken.has(`mesa ${number}`)) number += 1;
  return `Mesa ${number}`;
}

/** What is still to be sold, and would be lost with the account. */
export const addedGoods = ({ cartItems }: PosTab) => cartItems.filter(({ quantity }) => quantity > 0);

/** Whether something would be lost with the account. */
export const hasData = ({ cartItems, restoreMovement }: PosTab) =>
  cartItems.length > 0 || restoreMovement !== undefined;
