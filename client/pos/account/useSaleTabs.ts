import { findAccountEntry, type OutboxEntry, useAccountEntry } from '../../shell/outbox/outboxEntries.ts';
import { useSettings } from '../../shell/session/companySettings.ts';
import { billOf } from '../bill/bill.ts';
import { createPosTab, nextTableName, type PosTab } from '../bill/posTab.ts';
import { accountsStoreOf } from './accounts.ts';
import { closeAccount, shownTabs } from './selection.ts';

export type SaleTabs = ReturnType<typeof useSaleTabs>;

/** Open accounts of a terminal, with the bill of the selected one. */
export function useSaleTabs(terminalId: string) {
  const accounts = accountsStoreOf(terminalId);
  const { currency } = useSettings();
  const state = accounts.use();
  const tabs = shownTabs(state);
  const active = tabs.find(({ id }) => id === state.activeTabId) as PosTab;

  /** Changes the current state of an account. Does nothing if it is closed by now, or has a request in the outbox. */
  const edit = (change: (tab: PosTab) => PosTab, id = active.id) =>
    accounts.change(state => {
      const tab = shownTabs(state).find(each => each.id === id);
      const next = tab && !findAccountEntry(id) && change(tab);
      if (!next || next === tab) return state;
      const isNew = tab === state.draft;
      return {
        ...state,
        tabs: isNew ? [...state.tabs, next] : state.tabs.map(each => (each === tab ? next : each)),
      };
    });

  return {
    accounts,
    all: tabs,
    active: billOf(active, currency),
    /** Request that charges the selected account, until its result was read. */
    sent: useAccountEntry(active.id),
    edit,
    add() {
      const tab = createPosTab();
      accounts.change(state => {
        const before = shownTabs(state);
        return { tabs: [...before, { ...tab, name: nextTableName(before) }], activeTabId: tab.id };
      });
    },
    // Stored for new windows, which continue the order that was selected last.
    show: (activeTabId: string) => accounts.change(state => ({ ...state, activeTabId })),
    /** Closes an account. If a request charges it, only that request (`sent`) can close it. */
    close: (id: string, sent?: OutboxEntry) =>
      accounts.change(state => (findAccountEntry(id)?.id === sent?.id ? closeAccount(state, id) : state)),
  };
}
