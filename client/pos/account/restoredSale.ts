import { isSettlementNote } from '../../../server/utils/settlementNotes.ts';
import { besideLinesOf, lineOf } from '../bill/bill.ts';
import {
  addedGoods,
  createPosTab,
  hasData,
  nextTableName,
  type PosTab,
  type SavedSale,
} from '../bill/posTab.ts';
import type { PosSale } from '../records.ts';
import type { Change } from './accounts.ts';

type PaidSale = Pick<PosSale, 'payment_status' | 'payments'>;

/** Lent and then paid on account: such a sale changes no more. */
export const isSettledCredit = ({ payment_status, payments }: PaidSale) =>
  payment_status === 'PAID' && payments.some(({ notes }) => isSettlementNote(notes));

/** What somebody has done with a sale, so that it changes no more. */
export function endOf(sale: PaidSale & Pick<PosSale, 'status'>) {
  if (sale.status === 'CANCELLED') return 'saleCancelled';
  return isSettledCredit(sale) ? 'settledCreditLocked' : undefined;
}

/** The account of a saved sale. A cancelled one gave back its goods and its money, and opens as a new sale. */
export function saleToPosTab(sale: SavedSale): PosTab {
  const { sale_id, invoice_number, client_id } = sale;
  if (sale.status !== 'CANCELLED')
    return { ...createPosTab(`Factura ${invoice_number}`), restoreMovement: sale };
  const { discount, tax } = besideLinesOf(sale);
  return {
    ...createPosTab(''),
    // Whoever asks for it twice has it once.
    id: `cancelled:${sale_id}`,
    cartItems: sale.saleItems.map(lineOf),
    selectedClientId: client_id && !sale.is_client_gone ? String(client_id) : '',
    notes: sale.notes ?? '',
    orderLevelDiscount: discount,
    orderLevelTax: tax,
  };
}

/** Brings a saved sale to the front. Its account may be open already. */
export function applyPosSaleRestore(sale: SavedSale): Change {
  const opened = saleToPosTab(sale);
  const follow = takeReading(sale);
  return state => {
    const { tabs } = follow(state);
    const known = tabs.find(tab => tab.id === opened.id || tab.restoreMovement?.sale_id === sale.sale_id);
    if (known) return { tabs, activeTabId: known.id };
    // Where nothing was open, there is only the account that waits for a first guest.
    const others = tabs.length > 1 ? tabs : tabs.filter(hasData);
    const tab = { ...opened, name: opened.name || nextTableName(others) };
    return { tabs: [...others, tab], activeTabId: tab.id };
  };
}

/**
 * Lets the account of a saved sale follow it. What was added stays there, or by itself where the sale changes no more.
 * While nobody knows what became of a charge, the account stays as it was sent.
 */
export function takeReading(sale: SavedSale): Change {
  return state => {
    const { tabs } = state;
    const account = tabs.find(
      ({ restoreMovement, attempt }) => restoreMovement?.sale_id === sale.sale_id && !attempt,
    );
    if (!account?.restoreMovement || !isNews(sale, account.restoreMovement)) return state;
    const next = endOf(sale) ? leaveSale(account, tabs) : [{ ...account, restoreMovement: sale }];
    return { ...state, tabs: tabs.flatMap(tab => (tab === account ? next : tab)) };
  };
}

function isNews(sale: SavedSale, known: SavedSale) {
  const textOf = (reading: SavedSale) => JSON.stringify({ ...reading, readAt: 0 });
  // The clock of the device may have been set back since.
  const isOlder = sale.readAt < known.readAt && known.readAt <= Date.now();
  return !isOlder && (known.readAt === 0 || textOf(sale) !== textOf(known));
}

/** What was added to a sale is still to be sold. */
function leaveSale(account: PosTab, tabs: readonly PosTab[]): PosTab[] {
  const cartItems = addedGoods(account);
  const { restoreMovement: _, ...rest } = account;
  return cartItems.length > 0 ? [{ ...rest, name: nextTableName(tabs), cartItems }] : [];
}
