import { createStore } from '../../shell/createStore.ts';
import { toastService } from '../../shell/notifications.ts';
import { currentTexts } from '../../shell/texts/useTexts.ts';
import { createPosTab, hasData } from '../bill/posTab.ts';
import { keyOfAccounts, loadAccounts, type PosTabsState, saveAccounts } from './accountsStorage.ts';
import { withLock } from './withLock.ts';

/** Update as a function of the current accounts. Returns the same object if nothing changes. */
export type AccountsUpdate = (state: PosTabsState) => PosTabsState;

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

function createAccountsStore(key: string) {
  /** Accounts as stored on the device, with the account selected in this window. */
  let kept = withSelection(loadAccounts(key));
  /** Optimistic updates: already displayed, but not stored yet. */
  let pending: readonly AccountsUpdate[] = [];
  const shown = createStore(kept);
  const withPending = (state: PosTabsState) => pending.reduce((before, change) => change(before), state);
  const show = () => shown.set(withPending(kept));
  /** Falls back to the accounts of this window, for devices that refuse to store any. */
  const read = () => {
    const { tabs } = loadAccounts(key);
    return tabs.length > 0 ? withSelection({ tabs, activeTabId: kept.activeTabId }) : kept;
  };

  window.addEventListener('storage', event => {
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
  async function change(updater: AccountsUpdate): Promise<PosTabsState | undefined> {
    // Created once, because the update runs several times and must give the same result.
    const fallback = createPosTab();
    const update: AccountsUpdate = state => {
      const next = updater(state);
      return next === state ? state : withSelection(next, fallback);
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

  /** Runs `work` with the current accounts while no window can change them. */
  const runLocked = <Result>(work: (state: PosTabsState) => Result) => withLock(key, () => work(read()));
  return { get: shown.get, use: shown.use, change, runLocked };
}

/** Ensures that there is an account to sell on, and that one is selected. */
function withSelection({ tabs, activeTabId }: PosTabsState, fallback = createPosTab()): PosTabsState {
  const open = tabs.length > 0 ? tabs : [fallback];
  const selected = open.find(({ id }) => id === activeTabId) ?? open[0];
  return { tabs: open, activeTabId: selected?.id ?? '' };
}
