import { hasJoinedAnotherServer } from '../../shell/start/device.ts';
import { readStored, store } from '../../shell/storage.ts';
import type { PosTab } from '../bill/posTab.ts';

/** The accounts of a terminal. Which of them is in front, each window knows for itself. */
export interface PosTabsState {
  activeTabId: string;
  tabs: readonly PosTab[];
}

/**
 * Where the device keeps the accounts of a terminal. It can join another server and leave it again, and there the same
 * keys mean other terminals and other goods.
 */
export const keyOfAccounts = (terminalId: string, isGuest = hasJoinedAnotherServer()) =>
  `accounts:${isGuest ? 'guest' : 'own'}:${terminalId}`;

export const readAccounts = (text: string | null): PosTabsState =>
  text ? JSON.parse(text) : { activeTabId: '', tabs: [] };

export const loadAccounts = (terminalId: string) => readAccounts(readStored(keyOfAccounts(terminalId)));

/** False when the device has no room. */
export const saveAccounts = (terminalId: string, state: PosTabsState) =>
  store(keyOfAccounts(terminalId), JSON.stringify(state));
