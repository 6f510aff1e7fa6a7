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
import type { PosSale, SaleItem } from '../sale.ts';
import type { Change } from './accounts.ts';

/** Lent and then paid on account: such a sale changes no more. */
export const isSettledCredit = ({ payment_status, payments }: PosSale) =>
  payment_status === 'PAID' && payments.some(({ notes }) => isSettlementNote(notes));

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
      ...ratesOf(item),
      key: `cancelled:${item.item_id}`,
      // They are as large as they were.
      sold_item_id: item.item_id,
    })),
    selectedClientId: client_id && !sale.is_client_gone ? String(client_id) : '',
    notes: sale.notes ?? '',
    orderLevelDiscount: discount,
    orderLevelTax: tax,
  };
}

/** Whoever brings back a part of the goods gets back that part of their tax, and of their discount no more. */
function ratesOf({ quantity, unit_price, discount, tax }: SaleItem) {
  const gross = quantity * unit_price;
  const rate = (part: number, whole: number) => (whole > 0 ? (part / whole) * 100 : 0);
  return { discount: 0, tax: 0, discount_rate: rate(discount, gross), tax_rate: rate(tax, gross - discount) };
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
        restoreMovement?.sale_id === sale.sale_id || cartItems.some(({ key }) => keys.includes(key)),
    );
    if (known) return { tabs, activeTabId: known.id };
    // Where nothing was open, there is only the account that waits for a first guest.
    const others = tabs.length > 1 ? tabs : tabs.filter(hasData);
    const tab = { ...opened, name: opened.name || nextTableName(others) };
    return { tabs: [...others, tab], activeTabId: tab.id };
  };
}

/**
 * Lets the account of a saved sale follow it. What was added stays there, or by itself where the sale changes no more.
 * An account that was sent stays as it was sent.
 */
export function takeReading(sale: SavedSale): Change {
  return state => {
    const { tabs } = state;
    const account = tabs.find(({ restoreMovement }) => restoreMovement?.sale_id === sale.sale_id);
    if (!account?.restoreMovement || !isNews(sale, account.restoreMovement)) return state;
    if (sentFor(account.id)) return state;
    const next = endOf(sale) ? leaveSale(account, tabs) : [{ ...account, restoreMovement: sale }];
    return { ...state, tabs: tabs.flatMap(tab => (tab === account ? next : tab)) };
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
