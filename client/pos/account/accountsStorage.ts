import { storeDurably } from '../../shell/durableStorage.ts';
import { currentCompanyKey } from '../../shell/session/session.ts';
import { readStored } from '../../shell/storage.ts';
import { billOf } from '../bill/bill.ts';
import type { PosTab } from '../bill/posTab.ts';

/** Accounts of a terminal. Each window has its own selection; `activeTabId` is only that of a new window. */
export interface PosTabsState {
  activeTabId: string;
  tabs: readonly PosTab[];
}

/** Storage key of a terminal's accounts. Includes the company, since others use the same ids for other products. */
export const keyOfAccounts = (terminalId: string) => `accounts:${currentCompanyKey()}:${terminalId}`;

const NONE: PosTabsState = { activeTabId: '', tabs: [] };

/** Parses stored accounts. Damaged ones are dropped, and the others kept. */
export function parseAccounts(text: string | null): PosTabsState {
  try {
    const { activeTabId, tabs }: PosTabsState = { ...NONE, ...JSON.parse(text ?? '{}') };
    return { activeTabId, tabs: tabs.filter(isIntactAccount) };
  } catch {
    return NONE;
  }
}

export function isIntactAccount(tab: PosTab): boolean {
  try {
    return Boolean(tab.id) && billOf(tab, 'COP').lines.every(({ product }) => product.name !== undefined);
  } catch {
    return false;
  }
}

export const loadAccounts = (key: string) => parseAccounts(readStored(key));

/** Returns false if the device's storage is full. */
export const saveAccounts = (key: string, state: PosTabsState) => storeDurably(key, JSON.stringify(state));
