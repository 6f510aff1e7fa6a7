import { useEffect, useState } from 'react';
import { readStored } from '../shell/storage.ts';
import type { CartLine } from './cart.ts';
import { newId } from './newId.ts';

/** One try to charge. After a lost answer it can only be sent again as it is. */
export interface Attempt {
  request_id: string;
  body: object;
}

/** A customer's account at the counter. It lives on the device until it is paid. */
export interface PosTab {
  id: string;
  name: string;
  cartItems: CartLine[];
  selectedClientId: string;
  updatedAt: string;
  attempt?: Attempt | undefined;
}

interface PosTabsState {
  activeTabId: string;
  tabs: PosTab[];
}

export const posTabsKey = (terminalId: string) => `pos-tabs:${terminalId}`;

export function createPosTab(name: string): PosTab {
  return { id: newId(), name, cartItems: [], selectedClientId: '', updatedAt: new Date().toISOString() };
}

export function nextTableName(tabs: readonly PosTab[]): string {
  const taken = new Set(tabs.map(tab => tab.name.trim().toLowerCase()));
  let number = 1;
  while (taken.has(`mesa ${number}`)) number += 1;
  return `Mesa ${number}`;
}

/** There is always a tab to sell on. */
function complete(tabs: PosTab[], activeTabId: string): PosTabsState {
  const open = tabs.length > 0 ? tabs : [createPosTab('Mesa 1')];
  const active = open.find(tab => tab.id === activeTabId) ?? open[0];
  return { tabs: open, activeTabId: active?.id ?? '' };
}

function readTabs(text: string | null): PosTabsState {
  try {
    const { tabs, activeTabId } = JSON.parse(text ?? '{}');
    return complete(Array.isArray(tabs) ? tabs.filter(tab => tab?.id && !tab.closed) : [], activeTabId);
  } catch {
    return complete([], '');
  }
}

/** The open accounts of a terminal, shared by all windows of the device that show it. */
export function useTabs(terminalId: string) {
  const key = posTabsKey(terminalId);
  const [state, setState] = useState(() => readTabs(readStored(key)));

  useEffect(() => {
    const follow = (event: StorageEvent) => {
      if (event.key !== key || !event.newValue) return;
      const next = readTabs(event.newValue);
      // Each window keeps its own tab in front.
      setState(({ activeTabId }) => complete(next.tabs, activeTabId));
    };
    window.addEventListener('storage', follow);
    return () => window.removeEventListener('storage', follow);
  }, [key]);

  /** Changes what is stored, which another window may have changed a moment ago. */
  const change = (next: (tabs: PosTab[]) => PosTab[], activeTabId = state.activeTabId) => {
    const stored = readStored(key);
    const changed = complete(next(stored ? readTabs(stored).tabs : state.tabs), activeTabId);
    // A sale must not be sent whose account could not be kept.
    localStorage.setItem(key, JSON.stringify(changed));
    setState(changed);
  };

  return {
    tabs: state.tabs,
    active: state.tabs.find(tab => tab.id === state.activeTabId) as PosTab,
    update: (id: string, values: Partial<PosTab>) =>
      change(tabs =>
        tabs.map(tab => (tab.id === id ? { ...tab, ...values, updatedAt: new Date().toISOString() } : tab)),
      ),
    add: () => {
      const tab = createPosTab(nextTableName(state.tabs));
      change(tabs => [...tabs, tab], tab.id);
    },
    show: (id: string) => change(tabs => tabs, id),
    close: (id: string) => change(tabs => tabs.filter(tab => tab.id !== id)),
  };
}
