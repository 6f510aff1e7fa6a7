import type { NavigateFunction } from 'react-router';
import { getDesktopBridge } from '../shell/start/desktopBridge.ts';
import type { Terminal } from './terminalTypes.ts';

type NamedTerminal = Pick<Terminal, 'terminal_id' | 'terminal_name'>;

export const nameOfTerminal = ({ terminal_id, terminal_name }: NamedTerminal) =>
  terminal_name || `Terminal ${terminal_id}`;

export const saleScreenAddress = (terminal: NamedTerminal) =>
  `/pos-sale/${terminal.terminal_id}?${new URLSearchParams({ terminalName: nameOfTerminal(terminal) })}`;

/**
 * Options for `navigate`: the sale screen is opened for this account only, not for the next customers. It mentions
 * changes that the account already had (`hasOldChanges`).
 */
export const forAccount = (accountId: string, hasOldChanges = false) => ({
  state: { accountId, hasOldChanges },
});

/** Goes to a path that leads to the sale screen. The desktop shell shows each terminal in its own window. */
export function goToSaleScreen(path: string, navigate: NavigateFunction) {
  if (getDesktopBridge()) window.open(path, '_blank');
  else navigate(path);
}

/** Opens the sale screen of a terminal in a new window, or in this one if the browser blocks it. */
export function openSaleScreen(terminal: Terminal) {
  const address = saleScreenAddress(terminal);
  if (!window.open(address, '_blank') && !getDesktopBridge()) location.assign(address);
}
