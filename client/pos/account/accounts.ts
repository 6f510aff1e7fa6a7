import { toastService } from '../../shell/notifications.ts';
import { readStored } from '../../shell/storage.ts';
import { createStore } from '../../shell/store.ts';
import { currentTexts } from '../../shell/texts/useTexts.ts';
import { createPosTab, hasData, type PosTab } from '../bill/posTab.ts';
import { inTurn } from './inTurn.ts';
import { loadPosTabs, type PosTabsState, posTabsKey, readPosTabs, savePosTabs } from './posTabsStorage.ts';

/** What somebody does, as a function of the accounts at that moment. Without effect it gives back the very same. */
export type Change = (state: PosTabsState) => PosTabsState;

export type Accounts = ReturnType<typeof openAccounts>;

const opened = new Map<string, Accounts>();

/** The accounts that are open at a terminal, the same for all windows of the device. */
export function accountsAt(terminalId: string): Accounts {
  const accounts = opened.get(terminalId) ?? openAccounts(terminalId);
  opened.set(terminalId, accounts);
  return accounts;
}

function openAccounts(terminalId: string) {
  const key = posTabsKey(terminalId);
  /** As the device keeps them, with the account that is in front in this window. */
  let kept = withFront(loadPosTabs(terminalId), createPosTab(FIRST));
  /** What shows already while the device is still writing it down. */
  let pending: readonly Change[] = [];
  const shown = createStore(kept);
  const show = () => shown.set(pending.reduce((state, change) => change(state), kept));
  const read = (text: string, spare: PosTab) =>
    withFront({ tabs: readPosTabs(text).tabs, activeTabId: kept.activeTabId }, spare);
  const readKept = (spare: PosTab) => {
    const stored = readStored(key);
    return stored ? read(stored, spare) : kept;
  };

  window.addEventListener('storage', event => {
    if (event.key !== key || !event.newValue) return;
    const front = kept.tabs.find(({ id }) => id === kept.activeTabId);
    kept = read(event.newValue, createPosTab(FIRST));
    show();
    if (!front || !hasData(front) || front.id === kept.activeTabId) return;
    // Whoever stands here would go on with another table.
    const { t } = currentTexts();
    toastService.error(t('sale.goneTab', { name: front.name }), t('sale.goneTabNote'));
  });

  // Whoever closes the window right after a press has still pressed, and the turn to write it down comes no more.
  window.addEventListener('pagehide', () => {
    if (pending.length === 0) return;
    kept = pending.reduce((state, change) => change(state), readKept(createPosTab(FIRST)));
    pending = [];
    savePosTabs(terminalId, kept);
  });

  /** Gives the accounts after the change; none when the device could not keep it, for then it has not happened. */
  async function change(wanted: Change): Promise<PosTabsState | undefined> {
    const spare = createPosTab(FIRST);
    const carryOut: Change = state => {
      const next = wanted(state);
      return next === state ? state : withFront(next, spare);
    };
    pending = [...pending, carryOut];
    show();
    const after = await inTurn(key, () => {
      const before = readKept(spare);
      const next = pending.includes(carryOut) ? carryOut(before) : before;
      const isKept = next === before || savePosTabs(terminalId, next);
      kept = isKept ? next : before;
      pending = pending.filter(each => each !== carryOut);
      show();
      return isKept ? next : undefined;
    });
    const { t } = currentTexts();
    if (!after) toastService.error(t('sale.notKept'), t('sale.notKeptNote'));
    return after;
  }
  return { get: shown.get, use: shown.use, change };
}

const FIRST = 'Mesa 1';

/** There is always an account to sell on, and one of them is in front. */
function withFront({ tabs, activeTabId }: PosTabsState, spare: PosTab): PosTabsState {
  const open = tabs.length > 0 ? tabs : [spare];
  const front = open.find(({ id }) => id === activeTabId) ?? open[0];
  return { tabs: open, activeTabId: front?.id ?? '' };
}
