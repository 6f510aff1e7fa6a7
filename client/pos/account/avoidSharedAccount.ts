import type { AccountsStore } from './accounts.ts';

/** Asks the other windows whether they show this account, or answers that this one does. */
interface Message {
  accountId: string;
  isShown: boolean;
}

/**
 * Tells the other windows of the device which account the sale screen shows. If another window shows the account that
 * this one has selected by itself, when the screen was opened or after an interruption, selects a new one and calls
 * `onLeave` with the account: two users would fill the same order. Returns a function that ends it. Uses messages,
 * because browsers have no Web Locks over plain HTTP.
 */
export function avoidSharedAccount(
  { key, get, subscribe, leaveAccount }: AccountsStore,
  isJustOpened: boolean,
  onLeave: (accountId: string) => void,
) {
  const channel = openChannel(key);
  if (!channel) return undefined;
  const send = (message: Message) => channel.postMessage(message);
  let mayLeave = false;
  const askOthers = () => {
    mayLeave = true;
    // From the next press on, the user works with the account. A window that was frozen may answer much later.
    for (const press of ['pointerdown', 'keydown'])
      window.addEventListener(press, () => (mayLeave = false), { once: true, capture: true });
    send({ accountId: get().activeTabId, isShown: false });
  };
  channel.onmessage = ({ data: { accountId, isShown } }: MessageEvent<Message>) => {
    if (accountId !== get().activeTabId) return;
    if (!isShown) return send({ accountId, isShown: true });
    if (!mayLeave) return;
    leaveAccount();
    onLeave(accountId);
  };
  let before = get();
  const unsubscribe = subscribe(() => {
    const { interruptedIds, activeTabId: lastId } = before;
    before = get();
    const isClosed = !before.tabs.some(({ id }) => id === lastId);
    if (isClosed && interruptedIds.includes(before.activeTabId)) askOthers();
  });
  if (isJustOpened) askOthers();
  return () => {
    unsubscribe();
    channel.close();
  };
}

/** Undefined if the browser refuses to store anything. Then its windows share no accounts. */
function openChannel(key: string) {
  try {
    return new BroadcastChannel(key);
  } catch {
    return undefined;
  }
}
