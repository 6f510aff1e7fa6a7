import { useCallback, useEffect, useRef, useState } from 'react';
import { readStored } from '../../shell/storage.ts';
import { createPosTab, nextTableName, type PosTab } from './posTab.ts';
import {
  applyPosSaleRestore,
  clearPosSaleRestore,
  completeTabs,
  loadPosTabs,
  type PosTabsState,
  posSaleRestoreKey,
  posTabsKey,
  readPosSaleRestore,
  readPosTabs,
  savePosTabs,
} from './posTabsStorage.ts';

export type SaleTabs = ReturnType<typeof useSaleTabs>;

const frontOf = ({ tabs, activeTabId }: PosTabsState) => tabs.find(tab => tab.id === activeTabId) as PosTab;

/** The open accounts of a terminal, shared by all windows of the device that show it. */
export function useSaleTabs(terminalId: string) {
  const [state, setState] = useState(() => loadPosTabs(terminalId));
  // Two presses may come before the screen is drawn again.
  const latest = useRef(state);
  const show = useCallback((next: PosTabsState) => {
    latest.current = next;
    setState(next);
  }, []);
  const keep = useCallback(
    (next: PosTabsState) => {
      savePosTabs(terminalId, next);
      show(next);
    },
    [terminalId, show],
  );

  /** Opens the saved sale that another screen has asked for. It is stored before the wish is forgotten. */
  const restore = useCallback(() => {
    const sale = readPosSaleRestore(terminalId);
    if (!sale?.sale_id) return;
    keep(applyPosSaleRestore(loadPosTabs(terminalId), sale));
    clearPosSaleRestore(terminalId);
  }, [terminalId, keep]);

  useEffect(() => {
    restore();
    const follow = ({ key, newValue }: StorageEvent) => {
      if (!newValue) return;
      if (key === posSaleRestoreKey(terminalId)) restore();
      // Each window keeps its own account in front.
      if (key === posTabsKey(terminalId))
        show(completeTabs(readPosTabs(newValue).tabs, latest.current.activeTabId));
    };
    window.addEventListener('storage', follow);
    return () => window.removeEventListener('storage', follow);
  }, [terminalId, restore, show]);

  /** Changes what is stored, which another window may have changed a moment ago. */
  const change = (next: (tabs: PosTab[]) => PosTab[], front = latest.current.activeTabId) => {
    const stored = readStored(posTabsKey(terminalId));
    keep(completeTabs(next(stored ? readPosTabs(stored).tabs : latest.current.tabs), front));
  };

  return {
    tabs: state.tabs,
    active: frontOf(state),
    /** The account in front as it is at this moment. */
    readActive: () => frontOf(latest.current),
    update: (id: string, values: Partial<PosTab>) =>
      change(tabs =>
        tabs.map(tab => (tab.id === id ? { ...tab, ...values, updatedAt: new Date().toISOString() } : tab)),
      ),
    add: () => {
      const tab = createPosTab(nextTableName(latest.current.tabs));
      change(tabs => [...tabs, tab], tab.id);
    },
    show: (id: string) => change(tabs => tabs, id),
    close: (id: string) => change(tabs => tabs.filter(tab => tab.id !== id)),
  };
}
