import { desktop } from '../shell/desktop.ts';
import type { Terminal } from '../shell/records.ts';

export const saleScreenAddress = ({ terminal_id, terminal_name }: Terminal) =>
  `/pos-sale/${terminal_id}?${new URLSearchParams({ terminalName: terminal_name || `Terminal ${terminal_id}` })}`;

/** Each counter has a window of its own, unless the browser refuses one. */
export function openSaleScreen(terminal: Terminal) {
  const address = saleScreenAddress(terminal);
  if (!window.open(address, '_blank') && !desktop()) location.assign(address);
}
