import { findAccountEntry } from '../../shell/outbox/outboxEntries.ts';
import { createPosTab, hasData, nextTableName, type PosTab } from '../bill/posTab.ts';
import type { PosTabsState } from './accountsStorage.ts';
import { isUnchangedSale } from './restoredSale.ts';

// Account that a window shows. The cashier selects it. When it is closed, the next customer gets an empty one, because
// the others hold the goods, the money or the saved sale of another customer. But an account that she has interrupted,
// to look at a saved sale or at the result of an earlier charge, is in front of her again afterwards.

/** Open accounts of a terminal, with the selection of one window. */
export interface WindowAccounts extends PosTabsState {
  /** Accounts that were selected in this window, the present one last. */
  selectedIds: readonly string[];
  /** Accounts that were interrupted for the present one. The window returns to the last of them. */
  interruptedIds: readonly string[];
  /** New account of this window, shown while no other is selected. Other windows see it after its first change. */
  draft: PosTab;
}

/** The accounts that the window shows. */
export const shownTabs = ({ tabs, activeTabId, draft }: WindowAccounts) =>
  activeTabId === draft.id ? [...tabs, draft] : tabs;

/**
 * Selects the account with `activeTabId`. If it is not open, returns to the one that was interrupted last. Without one,
 * selects an empty account that this window has used before, or a new one: another window may be using the others.
 */
export function withSelection(
  before: WindowAccounts,
  { tabs, activeTabId }: PosTabsState,
  nextDraft = createPosTab(),
): WindowAccounts {
  const { selectedIds, interruptedIds, draft } = before;
  const isOpen = (id: string) => tabs.some(tab => tab.id === id);
  const isEmpty = (id: string) => tabs.some(tab => tab.id === id && !hasData(tab));
  const unused = { ...(isOpen(draft.id) ? nextDraft : draft), name: nextTableName(tabs) };
  const isShown = isOpen(activeTabId) || activeTabId === unused.id;
  const selectedId = isShown
    ? activeTabId
    : (interruptedIds.findLast(isOpen) ?? selectedIds.findLast(isEmpty) ?? unused.id);
  return {
    tabs,
    activeTabId: selectedId,
    selectedIds: [...selectedIds.filter(id => id !== selectedId && isOpen(id)), selectedId],
    interruptedIds: interruptedBy(tabs.find(({ id }) => id === selectedId) ?? unused, before),
    draft: unused,
  };
}

/** Accounts that are interrupted when this one is selected. */
function interruptedBy(selected: PosTab, before: WindowAccounts) {
  const { activeTabId, interruptedIds } = before;
  if (selected.id === activeTabId) return interruptedIds;
  if (interruptedIds.includes(selected.id))
    return interruptedIds.slice(0, interruptedIds.indexOf(selected.id));
  if (!isOfSavedSale(selected) && !isChargeUnread(selected)) return [];
  return isOnlyLookedAt(before) ? interruptedIds : [...interruptedIds, activeTabId];
}

/** True if the selected account is a saved sale without changes, or was opened for the result of its charge. */
function isOnlyLookedAt({ tabs, activeTabId, interruptedIds }: WindowAccounts) {
  const selected = tabs.find(({ id }) => id === activeTabId);
  if (!selected) return false;
  return isUnchangedSale(selected) || (interruptedIds.length > 0 && isChargeUnread(selected));
}

/**
 * Account for a page that has just been loaded: the one that its window showed before. A window that remembers none
 * continues the order that was selected last on the device, since a phone or a power cut may have interrupted it.
 */
export function firstSelection({ tabs, activeTabId }: PosTabsState, remembered: string | undefined): string {
  const isOrder = tabs.some(tab => tab.id === activeTabId && hasData(tab));
  return remembered ?? (isOrder ? activeTabId : '');
}

/** True for the account of a saved sale, also if the sale was cancelled and is sold again. */
const isOfSavedSale = ({ restoreMovement, cancelledSale }: PosTab) =>
  restoreMovement !== undefined || cancelledSale !== undefined;

/** True for a charge whose result arrived, or got lost, while the cashier was elsewhere. */
const isChargeUnread = ({ id }: PosTab) => (findAccountEntry(id)?.fate.state ?? 'onItsWay') !== 'onItsWay';

/**
 * Selection when the user opens the sale screen, perhaps for a certain account. One that she has only looked at is not
 * selected any more: the goods of the next customer would be added to a saved sale.
 */
export function selectForVisit(state: WindowAccounts, accountId: string): PosTabsState {
  if (state.tabs.some(({ id }) => id === accountId)) return { ...state, activeTabId: accountId };
  return isOnlyLookedAt(state) ? { ...state, activeTabId: '' } : state;
}

/** Closes an account. If it was opened by mistake, the window returns to the one before. */
export function closeAccount(state: WindowAccounts, id: string): PosTabsState {
  const tabs = state.tabs.filter(tab => tab.id !== id);
  if (id !== state.activeTabId) return { ...state, tabs };
  const hadData = state.tabs.some(tab => tab.id === id && hasData(tab));
  const mayReturnTo = (earlierId: string) => tabs.some(tab => tab.id === earlierId && !isUnchangedSale(tab));
  return { tabs, activeTabId: (!hadData && state.selectedIds.findLast(mayReturnTo)) || '' };
}
