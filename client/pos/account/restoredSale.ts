import { isSettlementNote } from '../../../shared/settlementNotes.ts';
import { findAccountEntry } from '../../shell/outbox/outboxEntries.ts';
import { cartLineOf, linesOf, orderLevelAmountsOf } from '../bill/bill.ts';
import {
  addedGoods,
  createPosTab,
  hasData,
  nextTableName,
  type PosTab,
  type SavedSale,
} from '../bill/posTab.ts';
import type { PosSale } from '../sale.ts';
import type { AccountsUpdate } from './accounts.ts';

/** True for a sale on credit that was paid on account. It can no longer be changed. */
export const isSettledCredit = ({ payment_status, payments }: PosSale) =>
  payment_status === 'PAID' && payments.some(({ notes }) => isSettlementNote(notes));

/** Compares the date too: after restoring a backup, another sale can get the id and number of one that is open here. */
export const isSameSale = (sale: SavedSale, known: SavedSale) =>
  sale.sale_id === known.sale_id &&
  sale.invoice_number === known.invoice_number &&
  // A migrated account has no date until its sale is read.
  (known.readAt === 0 || sale.sale_date === known.sale_date);

/** Text key of the reason why a sale can no longer be changed; undefined if it can. */
export function lockReasonOf(sale: PosSale) {
  if (sale.status === 'CANCELLED') return 'saleCancelled';
  return isSettledCredit(sale) ? 'settledCreditLocked' : undefined;
}

/** Account for a saved sale. A cancelled one has returned its goods and its money, and opens as a new sale. */
export function saleToPosTab(sale: SavedSale): PosTab {
  const { invoice_number, client_id } = sale;
  if (sale.status !== 'CANCELLED')
    return { ...createPosTab(`Factura ${invoice_number}`), restoreMovement: sale };
  const { discount, tax } = orderLevelAmountsOf(sale);
  return {
    ...createPosTab(''),
    // These keys identify the account if the sale is opened again, as long as it has one of the lines.
    cartItems: sale.saleItems.map(item => ({
      ...cartLineOf(item),
      key: `cancelled:${sale.sale_date}:${item.item_id}`,
      // Keeps the size of the presentation that was sold.
      sold_item_id: item.item_id,
    })),
    selectedClientId: client_id && !sale.is_client_gone ? String(client_id) : '',
    notes: sale.notes ?? '',
    orderLevelDiscount: discount,
    orderLevelTax: tax,
    cancelledSale: sale,
  };
}

/** True for the account of a saved or cancelled sale whose lines are still as they were sold. */
export function isUnchangedSale(tab: PosTab): boolean {
  const sale = tab.restoreMovement ?? tab.cancelledSale;
  const textOf = (account: PosTab) => JSON.stringify(linesOf(account));
  return sale !== undefined && textOf(tab) === textOf(saleToPosTab(sale));
}

/** Opens an account for a saved sale, or selects the one that is open already. */
export function applyPosSaleRestore(sale: SavedSale): AccountsUpdate {
  const opened = saleToPosTab(sale);
  const keys = opened.cartItems.map(({ key }) => key);
  const refresh = refreshSavedSale(sale);
  return state => {
    const { tabs } = refresh(state);
    const known = tabs.find(
      ({ restoreMovement, cartItems }) =>
        (restoreMovement && isSameSale(sale, restoreMovement)) ||
        cartItems.some(({ key }) => keys.includes(key)),
    );
    if (known) {
      const { cancelledSale } = opened;
      // The cashier may have learned that the cancelled sale was replaced.
      const isUpdated = cancelledSale && !findAccountEntry(known.id);
      return {
        tabs: isUpdated ? tabs.map(tab => (tab === known ? { ...tab, cancelledSale } : tab)) : tabs,
        activeTabId: known.id,
      };
    }
    // Replaces the empty account that a terminal has when no other is open.
    const others = tabs.length > 1 ? tabs : tabs.filter(hasData);
    const tab = { ...opened, name: opened.name || nextTableName(others) };
    return { tabs: [...others, tab], activeTabId: tab.id };
  };
}

/**
 * Updates the account of a saved sale to a new reading. If the sale can no longer be changed, or is another one, lines
 * that were added to it move to an account of their own. An account in the outbox stays unchanged.
 */
export function refreshSavedSale(sale: SavedSale): AccountsUpdate {
  return state => {
    const tabs = state.tabs.flatMap(tab => {
      const { restoreMovement: known } = tab;
      if (known?.sale_id !== sale.sale_id || !hasChanged(sale, known) || findAccountEntry(tab.id)) return tab;
      const isOver = lockReasonOf(sale) || !isSameSale(sale, known);
      return isOver ? detachFromSale(tab, state.tabs) : { ...tab, restoreMovement: sale };
    });
    const isSame = tabs.length === state.tabs.length && tabs.every((tab, index) => tab === state.tabs[index]);
    return isSame ? state : { ...state, tabs };
  };
}

function hasChanged(sale: SavedSale, known: SavedSale) {
  const textOf = (reading: SavedSale) => JSON.stringify({ ...reading, readAt: 0 });
  // A `readAt` in the future does not count: the device's clock was set back since.
  const isOlder = sale.readAt < known.readAt && known.readAt <= Date.now();
  return !isOlder && textOf(sale) !== textOf(known);
}

/** Account with the lines that were added to a sale and are not sold yet; none if there are no such lines. */
function detachFromSale(account: PosTab, tabs: readonly PosTab[]): PosTab[] {
  const cartItems = addedGoods(account);
  const { restoreMovement: _, ...rest } = account;
  return cartItems.length > 0 ? [{ ...rest, name: nextTableName(tabs), cartItems }] : [];
}
