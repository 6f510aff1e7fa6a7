import { storeDurably } from '../../shell/durableStorage.ts';
import { currentCompanyKey } from '../../shell/session/session.ts';
import { readStored, store } from '../../shell/storage.ts';
import { billOf } from '../bill/bill.ts';
import { createPosTab, hasData, nextTableName, type PosTab } from '../bill/posTab.ts';

/** Accounts of a terminal. Each window has its own selection; the stored `activeTabId` is only for new windows. */
export interface PosTabsState {
  activeTabId: string;
  tabs: readonly PosTab[];
}

/** Storage key of a terminal's accounts. Includes the company, since others use the same ids for other products. */
export const keyOfAccounts = (terminalId: string) => `accounts:${currentCompanyKey()}:${terminalId}`;

const NONE: PosTabsState = { activeTabId: '', tabs: [] };

/** Reads stored accounts. Damaged ones are dropped, and the others kept. */
export function loadAccounts(key: string): PosTabsState {
  try {
    const { activeTabId, tabs }: PosTabsState = { ...NONE, ...JSON.parse(readStored(key) ?? '{}') };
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

/** True for the only account of a terminal if it was never used. It stands for none (`saveAccounts`). */
export const isPlaceholder = (tab: PosTab, { length }: readonly PosTab[]) =>
  length === 1 && !hasData(tab) && tab.name === nextTableName([]);

const serializeAccounts = ({ tabs, activeTabId }: PosTabsState) =>
  JSON.stringify({ tabs: tabs.length > 0 ? tabs : [createPosTab()], activeTabId });

/**
 * Returns false if the device's storage is full. Never stores an empty list, after which windows of earlier versions
 * would still show the accounts that were charged.
 */
export const saveAccounts = (key: string, accounts: PosTabsState) =>
  storeDurably(key, serializeAccounts(accounts));

/**
 * Stores the accounts of this page again if the user has cleared the browser's data: guests may have paid for them. Not
 * as a change, because the durable copy may still exist, and has to count as newer.
 */
export function restoreClearedAccounts(key: string, accounts: PosTabsState) {
  if (readStored(key) === null && accounts.tabs.some(hasData)) store(key, serializeAccounts(accounts));
}
