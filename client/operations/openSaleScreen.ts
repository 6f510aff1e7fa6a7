import { desktop } from '../shell/start/desktop.ts';
import type { Terminal } from './terminals.ts';

type Named = Pick<Terminal, 'terminal_id' | 'terminal_name'>;

export const nameOfTerminal = ({ terminal_id, terminal_name }: Named) =>
  terminal_name || `Terminal ${terminal_id}`;

export const saleScreenAddress = (terminal: Named) =>
  `/pos-sale/${terminal.terminal_id}?${new URLSearchParams({ terminalName: nameOfTerminal(terminal) })}`;

/** Each counter has a window of its own, unless the browser refuses one. */
export function openSaleScreen(terminal: Terminal) {
  const address = saleScreenAddress(terminal);
  if (!window.open(address, '_blank') && !desktop()) location.assign(address);
}
