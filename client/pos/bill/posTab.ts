import { newId } from '../../shell/records/newId.ts';
import type { PosSale } from '../records.ts';
import type { SaleRequest } from '../sendSale.ts';
import type { CartLine } from './cart.ts';

/** What is still to be sent for a sale. After a lost answer it can only be sent again as it is. */
export interface Attempt {
  requests: SaleRequest[];
}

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

/** Money that one person has paid for a share. */
interface GuestPayment extends Payment {
  id: string;
}

/** One of the persons who share a product of the bill. */
export interface SplitGuest {
  id: string;
  name: string;
  /** The share, as it is typed. */
  amount: string;
  payments: GuestPayment[];
}

/** Money that a saved sale has received. */
export interface Received extends Payment {
  name: string | null;
  /** A closed register has counted it, so that it stays as it is. */
  is_counted: boolean;
}

/** The saved sale that was opened again. */
interface RestoreMovement {
  sale_id: number;
  invoice_number: string;
  payment_status: PosSale['payment_status'];
  /** None until the server has said it. */
  received?: Received[];
}

/** A customer's account at the counter. It lives on the device until it is paid. */
export interface PosTab {
  id: string;
  name: string;
  cartItems: CartLine[];
  selectedClientId: string;
  notes: string;
  orderLevelDiscount: number;
  orderLevelTax: number;
  /** How the bill is paid, as far as somebody has typed it. */
  splitPayments: SplitPayment[];
  /** The persons who share a product of the bill. */
  splitGuests: SplitGuest[];
  /** The line that they share. */
  splitSourceKey?: string | undefined;
  restoreMovement?: RestoreMovement | undefined;
  attempt?: Attempt | undefined;
  /** What the customer gets back once the sale is stored. */
  changeDue?: number;
}

export const createPosTab = (name: string): PosTab => ({ id: newId(), name, ...emptyAccount() });

/** What an account holds before anybody has bought anything. */
export const emptyAccount = () => ({
  cartItems: [],
  selectedClientId: '',
  notes: '',
  orderLevelDiscount: 0,
  orderLevelTax: 0,
  splitPayments: [],
  splitGuests: [],
  splitSourceKey: undefined,
});

export const isOnCredit = ({ restoreMovement }: PosTab) => restoreMovement?.payment_status === 'PENDING';

/** What was sent stays as it was sent, and a sale on credit that has received money only takes the rest. */
export const isFixed = (tab: PosTab) => tab.attempt !== undefined || isPartPaid(tab);

export const isPartPaid = (tab: PosTab) => isOnCredit(tab) && Boolean(tab.restoreMovement?.received?.length);

export function nextTableName(tabs: readonly PosTab[]): string {
  const taken = new Set(tabs.map(tab => tab.name.trim().toLowerCase()));
  let number = 1;
  while (taken.has(`mesa ${number}`)) number += 1;
  return `Mesa ${number}`;
}

/** Whether something would be lost with the account. */
export const hasData = (tab: PosTab) =>
  tab.cartItems.length > 0 ||
  tab.selectedClientId !== '' ||
  tab.notes !== '' ||
  tab.restoreMovement !== undefined ||
  tab.splitGuests.length > 0 ||
  tab.splitPayments.some(({ amount }) => amount !== '');
