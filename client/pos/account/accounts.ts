import { toastService } from '../../shell/notifications.ts';
import { createStore } from '../../shell/store.ts';
import { currentTexts } from '../../shell/texts/useTexts.ts';
import { createPosTab, hasData } from '../bill/posTab.ts';
import { keyOfAccounts, loadAccounts, type PosTabsState, saveAccounts } from './accountsStorage.ts';
import { inTurn } from './inTurn.ts';

/** What somebody does, as a function of the accounts at that moment. Without effect it gives back the very same. */
export type Change = (state: PosTabsState) => PosTabsState;

export type Accounts = ReturnType<typeof openAccounts>;

const opened = new Map<string, Accounts>();

/** The accounts that are open at a terminal, the same for all windows of the device. */
export function accountsAt(terminalId: string): Accounts {
  // Somebody of another company may sign in on the same page.
  const key = keyOfAccounts(terminalId);
  const accounts = opened.get(key) ?? openAccounts(key);
  opened.set(key, accounts);
  return accounts;
}

function openAccounts(key: string) {
  /** As the device keeps them, with the account that is in front in this window. */
  let kept = withFront(loadAccounts(key));
  /** What shows already while the device is still writing it down. */
  let pending: readonly Change[] = [];
  const shown = createStore(kept);
  const withPending = (state: PosTabsState) => pending.reduce((before, change) => change(before), state);
  const show = () => shown.set(withPending(kept));
  /** Where the device refuses to keep them, this window alone knows them. */
  const read = () => {
    const { tabs } = loadAccounts(key);
    return tabs.length > 0 ? withFront({ tabs, activeTabId: kept.activeTabId }) : kept;
  };

  window.addEventListener('storage', event => {
    if (event.key !== key) return;
    const front = kept.tabs.find(({ id }) => id === kept.activeTabId);
    kept = read();
    show();
    if (!front || !hasData(front) || front.id === kept.activeTabId) return;
    // Whoever stands here would go on with another table.
    const { t } = currentTexts();
    toastService.error(t('sale.goneTab', { name: front.name }), t('sale.goneTabNote'));
  });

  // Whoever closes the window right after a press has still pressed, and the turn to write it down comes no more.
  window.addEventListener('pagehide', () => {
    if (pending.length === 0) return;
    kept = withPending(read());
    pending = [];
    saveAccounts(key, kept);
  });

  /** Gives the accounts after the change; none when the device could not keep it, for then it has not happened. */
  async function change(wanted: Change): Promise<PosTabsState | undefined> {
    // The same one whenever it is carried out.
    const spare = createPosTab();
    const carryOut: Change = state => {
      const next = wanted(state);
      return next === state ? state : withFront(next, spare);
    };
    pending = [...pending, carryOut];
    show();
    const after = await inTurn(key, () => {
      const before = read();
      const next = pending.includes(carryOut) ? carryOut(before) : before;
      const isKept = next === before || saveAccounts(key, next);
      kept = isKept ? next : before;
      pending = pending.filter(each => each !== carryOut);
      show();
      return isKept ? next : undefined;
    });
    const { t } = currentTexts();
    if (!after) toastService.error(t('sale.notKept'), t('sale.notKeptNote'));
    return after;
  }

  /** Decides something by the accounts as they are, while no window changes them. */
  const decide = <Decision>(by: (state: PosTabsState) => Decision) => inTurn(key, () => by(read()));
  return { get: shown.get, use: shown.use, change, decide };
}

/** There is always an account to sell on, and one of them is in front. */
function withFront({ tabs, activeTabId }: PosTabsState, spare = createPosTab()): PosTabsState {
  const open = tabs.length > 0 ? tabs : [spare];
  const front = open.find(({ id }) => id === activeTabId) ?? open[0];
  return { tabs: open, activeTabId: front?.id ?? '' };
}
