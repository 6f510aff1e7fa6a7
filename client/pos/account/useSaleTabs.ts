import { useCallback, useEffect, useRef, useState } from 'react';
import { toastService } from '../../shell/notifications.ts';
import { readStored } from '../../shell/storage.ts';
import { currentTexts } from '../../shell/texts/useTexts.ts';
import { createPosTab, nextTableName, type PosTab } from '../bill/posTab.ts';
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
  /** What the device cannot keep does not happen, and whoever did it is told. */
  const keep = useCallback(
    (next: PosTabsState) => {
      const isKept = savePosTabs(terminalId, next);
      const { t } = currentTexts();
      if (isKept) show(next);
      else toastService.error(t('sale.notKept'), t('sale.notKeptNote'));
      return isKept;
    },
    [terminalId, show],
  );

  /** Opens the saved sale that another screen has asked for. It is stored before the wish is forgotten. */
  const restore = useCallback(() => {
    const sale = readPosSaleRestore(terminalId);
    if (!sale?.sale_id) return;
    if (keep(applyPosSaleRestore(loadPosTabs(terminalId), sale))) clearPosSaleRestore(terminalId);
  }, [terminalId, keep]);

  useEffect(() => {
    keep(latest.current);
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
  }, [terminalId, restore, keep, show]);

  /** What is stored counts: another window may have changed it a moment ago. */
  const readTabs = () => {
    const stored = readStored(posTabsKey(terminalId));
    return stored ? readPosTabs(stored).tabs : latest.current.tabs;
  };
  const change = (tabs: PosTab[], front = latest.current.activeTabId) => keep(completeTabs(tabs, front));
  const active = frontOf(state);

  return {
    tabs: state.tabs,
    active,
    /** The account that is in front now, as it is at the moment of the call. */
    readActive: () => readTabs().find(({ id }) => id === active.id) ?? active,
    /** False when the account has gone, or could not be kept. */
    update(id: string, values: Partial<PosTab>) {
      const tabs = readTabs();
      const isThere = tabs.some(tab => tab.id === id);
      return isThere && change(tabs.map(tab => (tab.id === id ? { ...tab, ...values } : tab)));
    },
    add() {
      const tabs = readTabs();
      const tab = createPosTab(nextTableName(tabs));
      change([...tabs, tab], tab.id);
    },
    show: (id: string) => change(readTabs(), id),
    close: (id: string) => change(readTabs().filter(tab => tab.id !== id)),
  };
}
