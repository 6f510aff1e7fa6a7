import { storeLasting } from '../../shell/disk.ts';
import { currentCompany } from '../../shell/session/session.ts';
import { readStored } from '../../shell/storage.ts';
import { billOf } from '../bill/bill.ts';
import type { PosTab } from '../bill/posTab.ts';

/** The accounts of a terminal. Which of them is in front, each window knows for itself. */
export interface PosTabsState {
  activeTabId: string;
  tabs: readonly PosTab[];
}

/** Where the device keeps the accounts of a terminal. In another company the same number means other goods. */
export const keyOfAccounts = (terminalId: string) => `accounts:${currentCompany()}:${terminalId}`;

const NONE: PosTabsState = { activeTabId: '', tabs: [] };

/** What is damaged costs that account, and takes no others with it. */
export function readAccounts(text: string | null): PosTabsState {
  try {
    const { activeTabId, tabs }: PosTabsState = { ...NONE, ...JSON.parse(text ?? '{}') };
    return { activeTabId, tabs: tabs.filter(isWhole) };
  } catch {
    return NONE;
  }
}

export function isWhole(tab: PosTab): boolean {
  try {
    return Boolean(tab.id) && billOf(tab, 'COP').lines.every(({ product }) => product.name !== undefined);
  } catch {
    return false;
  }
}

export const loadAccounts = (key: string) => readAccounts(readStored(key));

/** False when the device has no room. */
export const saveAccounts = (key: string, state: PosTabsState) => storeLasting(key, JSON.stringify(state));
