import type { AccountsStore } from './accounts.ts';

/** Asks the other windows whether they show this account, or answers that this one does. */
interface Message {
  accountId: string;
  isShown: boolean;
}

/**
 * Tells the other windows of the device which account the sale screen shows. If the screen has just been opened and
 * another window shows the same account, selects a new one: two users would fill the same order. Returns a function
 * that ends it. Uses messages, because browsers have no Web Locks over plain HTTP.
 */
export function avoidSharedAccount({ key, get, leaveAccount }: AccountsStore, isJustOpened: boolean) {
  const channel = openChannel(key);
  if (!channel) return undefined;
  const send = (message: Message) => channel.postMessage(message);
  let mayLeave = isJustOpened;
  // From the first press on, the user works with the account. A window that was frozen may answer much later.
  for (const press of ['pointerdown', 'keydown'])
    window.addEventListener(press, () => (mayLeave = false), { once: true, capture: true });
  channel.onmessage = ({ data: { accountId, isShown } }: MessageEvent<Message>) => {
    if (accountId !== get().activeTabId) return;
    if (!isShown) send({ accountId, isShown: true });
    else if (mayLeave) leaveAccount();
  };
  if (isJustOpened) send({ accountId: get().activeTabId, isShown: false });
  return () => channel.close();
}

/** Undefined if the browser refuses to store anything. Then its windows share no accounts. */
function openChannel(key: string) {
  try {
    return new BroadcastChannel(key);
  } catch {
    return undefined;
  }
}
