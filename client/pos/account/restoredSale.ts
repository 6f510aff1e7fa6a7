import { isSettlementNote } from '../../../shared/settlementNotes.ts';
import { sentFor } from '../../shell/sending/sent.ts';
import { besideLinesOf, lineOf } from '../bill/bill.ts';
import {
  addedGoods,
  createPosTab,
  hasData,
  nextTableName,
  type PosTab,
  type SavedSale,
} from '../bill/posTab.ts';
import type { PosSale } from '../sale.ts';
import type { Change } from './accounts.ts';

/** Lent and then paid on account: such a sale changes no more. */
export const isSettledCredit = ({ payment_status, payments }: PosSale) =>
  payment_status === 'PAID' && payments.some(({ notes }) => isSettlementNote(notes));

/** After a return to a backup, another sale may get the key and the number of one that is open here, but not its moment. */
export const isSameSale = (sale: SavedSale, known: SavedSale) =>
  sale.sale_id === known.sale_id &&
  sale.invoice_number === known.invoice_number &&
  // Of one that was never read, an earlier version knew the number alone.
  (known.readAt === 0 || sale.sale_date === known.sale_date);

/** What somebody has done with a sale, so that it changes no more. */
export function endOf(sale: PosSale) {
  if (sale.status === 'CANCELLED') return 'saleCancelled';
  return isSettledCredit(sale) ? 'settledCreditLocked' : undefined;
}

/** The account of a saved sale. A cancelled one gave back its goods and its money, and opens as a new sale. */
export function saleToPosTab(sale: SavedSale): PosTab {
  const { invoice_number, client_id } = sale;
  if (sale.status !== 'CANCELLED')
    return { ...createPosTab(`Factura ${invoice_number}`), restoreMovement: sale };
  const { discount, tax } = besideLinesOf(sale);
  return {
    ...createPosTab(''),
    // Whoever asks for it twice has it once, as long as some of its goods are there.
    cartItems: sale.saleItems.map(item => ({
      ...lineOf(item),
      key: `cancelled:${sale.sale_date}:${item.item_id}`,
      // They are as large as they were.
      sold_item_id: item.item_id,
    })),
    selectedClientId: client_id && !sale.is_client_gone ? String(client_id) : '',
    notes: sale.notes ?? '',
    orderLevelDiscount: discount,
    orderLevelTax: tax,
  };
}

/** Brings a saved sale to the front. Its account may be open already. */
export function applyPosSaleRestore(sale: SavedSale): Change {
  const opened = saleToPosTab(sale);
  const keys = opened.cartItems.map(({ key }) => key);
  const follow = takeReading(sale);
  return state => {
    const { tabs } = follow(state);
    const known = tabs.find(
      ({ restoreMovement, cartItems }) =>
        (restoreMovement && isSameSale(sale, restoreMovement)) ||
        cartItems.some(({ key }) => keys.includes(key)),
    );
    if (known) return { tabs, activeTabId: known.id };
    // Where nothing was open, there is only the account that waits for a first guest.
    const others = tabs.length > 1 ? tabs : tabs.filter(hasData);
    const tab = { ...opened, name: opened.name || nextTableName(others) };
    return { tabs: [...others, tab], activeTabId: tab.id };
  };
}

/**
 * Lets the account of a saved sale follow it. What was added stays there, or by itself where the sale changes no more, or
 * is another one. An account that was sent stays as it was sent.
 */
export function takeReading(sale: SavedSale): Change {
  return state => {
    const tabs = state.tabs.flatMap(tab => {
      const { restoreMovement: known } = tab;
      if (known?.sale_id !== sale.sale_id || !isNews(sale, known) || sentFor(tab.id)) return tab;
      const isOver = endOf(sale) || !isSameSale(sale, known);
      return isOver ? leaveSale(tab, state.tabs) : { ...tab, restoreMovement: sale };
    });
    const isSame = tabs.length === state.tabs.length && tabs.every((tab, at) => tab === state.tabs[at]);
    return isSame ? state : { ...state, tabs };
  };
}

function isNews(sale: SavedSale, known: SavedSale) {
  const textOf = (reading: SavedSale) => JSON.stringify({ ...reading, readAt: 0 });
  // The clock of the device may have been set back since.
  const isOlder = sale.readAt < known.readAt && known.readAt <= Date.now();
  return !isOlder && textOf(sale) !== textOf(known);
}

/** What was added to a sale is still to be sold. */
function leaveSale(account: PosTab, tabs: readonly PosTab[]): PosTab[] {
  const cartItems = addedGoods(account);
  const { restoreMovement: _, ...rest } = account;
  return cartItems.length > 0 ? [{ ...rest, name: nextTableName(tabs), cartItems }] : [];
}
