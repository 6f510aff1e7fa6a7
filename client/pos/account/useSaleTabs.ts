import { type Sent, sentFor, useSentFor } from '../../shell/sending/sent.ts';
import { useSettings } from '../../shell/session/companySettings.ts';
import { billOf } from '../bill/bill.ts';
import { createPosTab, nextTableName, type PosTab } from '../bill/posTab.ts';
import { accountsAt } from './accounts.ts';

export type SaleTabs = ReturnType<typeof useSaleTabs>;

/** The open accounts of a terminal, with the bill of the one that is in front. */
export function useSaleTabs(terminalId: string) {
  const accounts = accountsAt(terminalId);
  const { currency } = useSettings();
  const { tabs, activeTabId } = accounts.use();
  const active = tabs.find(({ id }) => id === activeTabId) as PosTab;

  /** Changes an account as it is by then, if it is still there. What was sent stays as it was sent. */
  const edit = (change: (tab: PosTab) => PosTab, id = active.id) =>
    accounts.change(state => {
      const tab = state.tabs.find(each => each.id === id);
      const next = tab && !sentFor(id) && change(tab);
      if (!next || next === tab) return state;
      return { ...state, tabs: state.tabs.map(each => (each === tab ? next : each)) };
    });

  return {
    accounts,
    tabs,
    active: billOf(active, currency),
    /** What was sent to charge that one, until somebody has read what became of it. */
    sent: useSentFor(active.id),
    edit,
    add() {
      const tab = createPosTab();
      accounts.change(state => ({
        tabs: [...state.tabs, { ...tab, name: nextTableName(state.tabs) }],
        activeTabId: tab.id,
      }));
    },
    // Written down, so that a page that is loaded anew shows the same account.
    show: (activeTabId: string) => accounts.change(state => ({ ...state, activeTabId })),
    /** What was sent ends its account itself, whatever somebody in another window may be about to do. */
    close: (id: string, sent?: Sent) =>
      accounts.change(state =>
        sentFor(id)?.id === sent?.id ? { ...state, tabs: state.tabs.filter(tab => tab.id !== id) } : state,
      ),
  };
}
