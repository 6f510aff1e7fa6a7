import { createStore } from '../../shell/createStore.ts';
import { toastService } from '../../shell/notifications.ts';
import { readOfWindow, storeForWindow } from '../../shell/storage.ts';
import { currentTexts } from '../../shell/texts/useTexts.ts';
import { createPosTab, hasData, type PosTab } from '../bill/posTab.ts';
import {
  isPlaceholder,
  keyOfAccounts,
  loadAccounts,
  type PosTabsState,
  restoreClearedAccounts,
  saveAccounts,
} from './accountsStorage.ts';
import { firstSelection, type WindowAccounts, withSelection } from './selection.ts';
import { withLock } from './withLock.ts';

/** Update as a function of the current accounts. Returns the same object if nothing changes. */
export type AccountsUpdate<State extends PosTabsState = PosTabsState> = (state: State) => PosTabsState;

export type AccountsStore = ReturnType<typeof createAccountsStore>;

const stores = new Map<string, AccountsStore>();

/** Store of the accounts that are open at a terminal, shared by all windows of the device. */
export function accountsStoreOf(terminalId: string): AccountsStore {
  // The key includes the company, because a user of another one may sign in without loading the page again.
  const key = keyOfAccounts(terminalId);
  const accounts = stores.get(key) ?? createAccountsStore(key);
  stores.set(key, accounts);
  return accounts;
}

/** Selects an account as `withSelection` does. Removes the placeholder, whose name the new account takes. */
function selectUsed(before: WindowAccounts, { tabs, activeTabId }: PosTabsState, nextDraft?: PosTab) {
  const isUsed = (tab: PosTab) => tab.id === activeTabId || !isPlaceholder(tab, tabs);
  return withSelection(before, { tabs: tabs.filter(isUsed), activeTabId }, nextDraft);
}

function createAccountsStore(key: string) {
  /** Ids of the interrupted accounts and of the selected one, which a reload keeps. */
  const remembered = readOfWindow(key)?.split(' ');
  /** Accounts as stored on the device, with the account selected in this window. */
  let kept: WindowAccounts = {
    tabs: [],
    activeTabId: firstSelection(loadAccounts(key), remembered?.at(-1)),
    selectedIds: [],
    interruptedIds: remembered?.slice(0, -1) ?? [],
    draft: createPosTab(),
  };
  const read = () => {
    const { tabs } = loadAccounts(key);
    // Falls back to the accounts of this window, for devices that refuse to store any.
    return selectUsed(kept, { ...kept, tabs: tabs.length > 0 ? tabs : kept.tabs });
  };
  kept = read();
  /** Optimistic updates: already displayed, but not stored yet. */
  let pending: readonly ((state: WindowAccounts) => WindowAccounts)[] = [];
  const shown = createStore(kept);
  const withPending = (state: WindowAccounts) => pending.reduce((before, change) => change(before), state);
  const show = () => {
    shown.set(withPending(kept));
    const { interruptedIds, activeTabId } = shown.get();
    storeForWindow(key, [...interruptedIds, activeTabId].join(' '));
  };
  show();

  window.addEventListener('storage', event => {
    if (event.key === null) restoreClearedAccounts(key, kept);
    if (event.key !== key) return;
    const selected = kept.tabs.find(({ id }) => id === kept.activeTabId);
    kept = read();
    show();
    if (!selected || !hasData(selected) || selected.id === kept.activeTabId) return;
    // Otherwise the cashier would continue with another account without noticing.
    const { t } = currentTexts();
    toastService.error(t('sale.goneTab', { name: selected.name }), t('sale.goneTabNote'));
  });

  // Stores the updates made just before the window closes. It would no longer get the lock.
  window.addEventListener('pagehide', () => {
    if (pending.length === 0) return;
    kept = withPending(read());
    pending = [];
    saveAccounts(key, kept);
  });

  /** Resolves to the accounts after the change; undefined if they could not be stored, which undoes the change. */
  async function change(updater: AccountsUpdate<WindowAccounts>) {
    // Created once, because the update runs several times and must give the same result.
    const nextDraft = createPosTab();
    const update = (state: WindowAccounts) => {
      const next = updater(state);
      return next === state ? state : selectUsed(state, next, nextDraft);
    };
    pending = [...pending, update];
    show();
    const after = await withLock(key, () => {
      const before = read();
      const next = pending.includes(update) ? update(before) : before;
      const isKept = next === before || saveAccounts(key, next);
      kept = isKept ? next : before;
      pending = pending.filter(each => each !== update);
      show();
      return isKept ? next : undefined;
    });
    const { t } = currentTexts();
    if (!after) toastService.error(t('sale.notKept'), t('sale.notKeptNote'));
    return after;
  }

  /** Selects a new account in this window. Does not store that: the next window continues the last order. */
  const leaveAccount = () => {
    kept = selectUsed({ ...kept, interruptedIds: [] }, { ...kept, activeTabId: '' });
    show();
  };

  /** Runs `work` with the current accounts while no window can change them. */
  const runLocked = <Result>(work: (state: PosTabsState) => Result) => withLock(key, () => work(read()));
  return { key, get: shown.get, subscribe: shown.subscribe, use: shown.use, change, leaveAccount, runLocked };
}
