import { hasJoinedAnotherServer } from '../../shell/start/device.ts';
import { readStored, store } from '../../shell/storage.ts';
import type { CartLine } from '../bill/cart.ts';
import { besideSale } from '../bill/changes.ts';
import { emptyAccount, type PosTab, type SavedSale } from '../bill/posTab.ts';

/** The accounts of a terminal. Which of them is in front, each window knows for itself. */
export interface PosTabsState {
  activeTabId: string;
  tabs: readonly PosTab[];
}

export const posTabsKey = (terminalId: string) => `pos-tabs:${terminalId}`;

/**
 * The accounts that the device keeps for a terminal. It can join another server and leave it again, and there the same
 * keys mean other terminals and other goods: what was opened on one of the two waits until the device comes back.
 */
export function loadPosTabs(terminalId: string): PosTabsState {
  const key = posTabsKey(terminalId);
  const text = readStored(key);
  const { isGuest = hasJoinedAnotherServer(), ...state } = readPosTabs(text);
  if (isGuest === hasJoinedAnotherServer()) return state;
  const waiting = readStored(`${key}:waiting`);
  if (store(`${key}:waiting`, text)) store(key, waiting);
  return readPosTabs(waiting);
}

/** False when the device has no room: a sale must not be sent whose account could not be kept. */
export const savePosTabs = (terminalId: string, state: PosTabsState) =>
  store(posTabsKey(terminalId), JSON.stringify({ ...state, isGuest: hasJoinedAnotherServer() }));

/** The accounts as a text of the device's storage tells them; none where it cannot be read. */
export function readPosTabs(text: string | null): PosTabsState & { isGuest?: boolean } {
  try {
    const { tabs = [], ...state } = JSON.parse(text ?? '{}');
    return { ...state, tabs: tabs.filter((tab?: PosTab) => tab?.id).map(fromEarlier) };
  } catch {
    return { activeTabId: '', tabs: [] };
  }
}

/** Earlier versions kept the lines of a saved sale among those of its account, and the change beside it. */
function fromEarlier({ changeDue, ...tab }: PosTab & { changeDue?: number }): PosTab {
  const { restoreMovement: sale, attempt } = tab;
  return {
    ...emptyAccount(),
    ...tab,
    cartItems: withKeys(tab.cartItems ?? []).map(besideSale),
    // What was given on the sale itself goes with it.
    ...(sale && {
      orderLevelDiscount: 0,
      orderLevelTax: 0,
      restoreMovement: { ...(UNREAD as Partial<SavedSale>), ...sale },
    }),
    ...(attempt && { attempt: { ...(changeDue && { changeDue }), ...attempt } }),
  };
}

/** What such an account knows of its sale, until the server tells it. */
const UNREAD = { discount: 0, tax: 0, total_amount: 0, saleItems: [], payments: [], readAt: 0 };

/** Lines that an earlier version left here have no key, and persons who share one know it by its product. */
function withKeys(lines: readonly CartLine[]): CartLine[] {
  const keys = lines.map(
    ({ key, product_id, presentation }) => key ?? `${product_id}:${presentation?.presentation_id ?? 'base'}`,
  );
  return lines.map((line, index) => {
    const key = keys[index] as string;
    return { ...line, key: keys.indexOf(key) === index ? key : `${key}:${index}` };
  });
}
