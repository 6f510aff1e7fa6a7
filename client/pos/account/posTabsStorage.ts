import { hasJoinedAnotherServer } from '../../shell/start/device.ts';
import { readStored, store } from '../../shell/storage.ts';
import type { CartLine } from '../bill/cart.ts';
import { createPosTab, emptyAccount, type PosTab } from '../bill/posTab.ts';
import type { PosSale } from '../records.ts';
import { saleToPosTab } from './restoredSale.ts';

export interface PosTabsState {
  activeTabId: string;
  tabs: PosTab[];
}

export const posTabsKey = (terminalId: string) => `pos-tabs:${terminalId}`;
export const posSaleRestoreKey = (terminalId: string) => `pos-sale-restore:${terminalId}`;

/** There is always a tab to sell on. */
export function completeTabs(tabs: PosTab[], activeTabId: string): PosTabsState {
  const open = tabs.length > 0 ? tabs : [createPosTab('Mesa 1')];
  const active = open.find(tab => tab.id === activeTabId) ?? open[0];
  return { tabs: open, activeTabId: active?.id ?? '' };
}

/** Lines that an earlier version left here have no key, and persons who share one know it by its product. */
function withKeys(lines: readonly CartLine[]): CartLine[] {
  const keys = lines.map(
    ({ key, product_id, presentation }) => key ?? `${product_id}:${presentation?.presentation_id ?? 'base'}`,
  );
  return lines.map((line, index) => {
    const key = keys[index] as string;
    return { ...line, key: keys.indexOf(key) === index ? key : `${key}:${index}` };
  });
}

/** The accounts of a terminal as a text of the device's storage tells them. What cannot be read begins anew. */
export function readPosTabs(text: string | null): PosTabsState {
  try {
    const { tabs, activeTabId } = JSON.parse(text ?? '{}');
    const known: PosTab[] = Array.isArray(tabs) ? tabs.filter(tab => tab?.id) : [];
    return completeTabs(
      known.map(tab => ({
        ...emptyAccount(),
        ...tab,
        cartItems: withKeys(tab.cartItems ?? []),
        // An earlier version asked for the whole sum of a saved sale again, and filled it in here.
        ...(tab.restoreMovement && !tab.restoreMovement.received && { splitPayments: [] }),
      })),
      activeTabId,
    );
  } catch {
    return completeTabs([], '');
  }
}

/**
 * The accounts of a terminal. A device can join another server and leave it again, and there the same keys mean other
 * terminals and other goods: what was opened on one of the two waits until the device comes back.
 */
export function loadPosTabs(terminalId: string): PosTabsState {
  const key = posTabsKey(terminalId);
  const text = readStored(key);
  if (isOfThisServer(text)) return readPosTabs(text);
  const waiting = readStored(`${key}:waiting`);
  if (store(`${key}:waiting`, text)) store(key, waiting);
  return readPosTabs(waiting);
}

function isOfThisServer(text: string | null): boolean {
  try {
    const { isGuest = hasJoinedAnotherServer() } = JSON.parse(text ?? '{}');
    return isGuest === hasJoinedAnotherServer();
  } catch {
    return true;
  }
}

/** False when the device has no room: a sale must not be sent whose account could not be kept. */
export const savePosTabs = (terminalId: string, state: PosTabsState) =>
  store(posTabsKey(terminalId), JSON.stringify({ ...state, isGuest: hasJoinedAnotherServer() }));

/**
 * Asks the sale screen of a terminal to open a saved sale. A newer wish takes the place of one still waiting. False
 * when the device has no room for it.
 */
export const queuePosSaleRestore = (terminalId: string, sale: PosSale) =>
  store(posSaleRestoreKey(terminalId), JSON.stringify({ sale }));

export function readPosSaleRestore(terminalId: string): PosSale | undefined {
  try {
    return JSON.parse(readStored(posSaleRestoreKey(terminalId)) ?? '{}').sale;
  } catch {
    return undefined;
  }
}

export const clearPosSaleRestore = (terminalId: string) => store(posSaleRestoreKey(terminalId), null);

/** A sale has one account: opened again, it takes the place of what was there. */
export function applyPosSaleRestore({ tabs }: PosTabsState, sale: PosSale): PosTabsState {
  const known = tabs.find(tab => tab.restoreMovement?.sale_id === sale.sale_id);
  // Nobody knows yet what became of a charge whose answer was lost.
  if (known?.attempt) return { tabs, activeTabId: known.id };
  const opened = saleToPosTab(sale, tabs);
  if (!known) return { tabs: [...tabs, opened], activeTabId: opened.id };
  const next = { ...opened, id: known.id };
  return { tabs: tabs.map(tab => (tab === known ? next : tab)), activeTabId: known.id };
}
