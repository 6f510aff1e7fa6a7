import type { Contact } from '../../catalog/catalogTypes.ts';
import { newId } from '../../shell/records/newId.ts';
import type { PosSale } from '../sale.ts';
import type { CartLine } from './cart.ts';

/** Row of a split payment, as typed. If it is the only one, it just selects the payment method of the bill. */
export interface SplitPayment {
  id: string;
  /** Undefined until a method is chosen. */
  payment_method_id: number | undefined;
  amount: string;
}

export interface Payment {
  payment_method_id: number;
  amount: number;
}

/** Guest who pays a share of a product. */
export interface SplitGuest {
  id: string;
  name: string;
  /** Share as typed. If empty, the guest gets an equal part of the rest. */
  amount: string;
  /** Share when a guest last paid. It never grows from then on: what the table orders later is not split yet. */
  fixedShare?: number | undefined;
  payments: (Payment & { id: string })[];
}

/** Saved sale as last read, and when it was requested. `readAt` is 0 for a migrated account, until its sale is read. */
export type SavedSale = PosSale & { readAt: number };

/** Open account (tab) of a customer. Stored on the device until it is paid, so members must keep their names. */
export interface PosTab {
  id: string;
  name: string;
  /** Lines added on this device. For a line of the saved sale, only the difference to it. */
  cartItems: CartLine[];
  selectedClientId: string;
  /**
   * The selected client. After a backup is restored, another one can get the same key, but not the same `created_at`.
   * Accounts of an earlier version have only the key.
   */
  selectedClient?: Partial<Pick<Contact, 'client_id' | 'name' | 'created_at'>> | undefined;
  notes: string;
  orderLevelDiscount: number;
  orderLevelTax: number;
  /** Payment methods and amounts, as typed so far. */
  splitPayments: SplitPayment[];
  /** Amount for which `splitPayments` were typed. If it has changed, they no longer apply. */
  splitTotal?: number | undefined;
  /** True if the lines have changed since `splitPayments` were typed, perhaps for another customer. */
  hasOldPayments?: boolean | undefined;
  /** Guests who share a product of the bill. */
  splitGuests: SplitGuest[];
  /** Key of the line that they share. */
  splitSourceKey?: string | undefined;
  /** Amount that they shared when the first of them paid. What the table has ordered since is not split. */
  sharedAmount?: number | undefined;
  /** Saved sale that was reopened, as last read from the server. Changes are in the other members. */
  restoreMovement?: SavedSale | undefined;
  /**
   * Cancelled sale that is sold again by this account. Its payments have to be given back. If another sale has replaced it
   * before (`replaced_by`), the cashier knows that.
   */
  cancelledSale?: SavedSale | undefined;
}

/** New account. The default name is that of a terminal's first account. */
export const createPosTab = (name = 'Mesa 1'): PosTab => ({ id: newId(), name, ...emptyAccount() });

/** Content of an account without purchases. */
export const emptyAccount = () => ({
  cartItems: [],
  selectedClientId: '',
  selectedClient: undefined,
  notes: '',
  orderLevelDiscount: 0,
  orderLevelTax: 0,
  splitPayments: [],
  splitGuests: [],
  cancelledSale: undefined,
});

export function nextTableName(tabs: readonly PosTab[]): string {
  const taken = new Set(tabs.map(tab => tab.name.trim().toLowerCase()));
  let number = 1;
  while (taken.has(`mesa ${number}`)) number += 1;
  return `Mesa ${number}`;
}

/** Client with this key, as selected or as named by the sale of the account; undefined if only the key is known. */
export const clientOf = (
  { selectedClient, restoreMovement, cancelledSale }: PosTab,
  client_id: number | null,
) =>
  [selectedClient, restoreMovement?.client, cancelledSale?.client].find(
    client => client?.client_id === client_id,
  );

/** Lines that are not sold yet, and would be lost with the account. */
export const addedGoods = ({ cartItems }: PosTab) => cartItems.filter(({ quantity }) => quantity > 0);

/** True if closing the account would lose something. */
export const hasData = ({ cartItems, restoreMovement }: PosTab) =>
  cartItems.length > 0 || restoreMovement !== undefined;
