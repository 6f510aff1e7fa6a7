import { queryClient } from '../queryClient.ts';
import { type RequestError, request } from '../session/api.ts';
import { allSent, followSent, forget, isOurs, keep, newSent, type Outcome, type Sent } from './sent.ts';

/** What this page has sent and still waits for. */
const awaited = new Map<string, Sent>();

/** Carries it out once, and asks for as long as nobody can tell what became of it. */
export async function carryOut(sent: Sent): Promise<Outcome> {
  awaited.set(sent.id, sent);
  try {
    return { stored: (await request<object>(sent.path, sent)).data };
  } catch (error) {
    const { status, message } = error as RequestError;
    // A browser may have sent it twice by itself, and only the second one was turned away at the door.
    const isAnswer = status !== undefined && status <= 500 && status !== 401 && status !== 403;
    return isAnswer ? { refused: message, status } : await findOut(sent, status ? message : null);
  } finally {
    awaited.delete(sent.id);
  }
}

/** What the server does not know by now, it does not carry out any more. */
async function findOut(sent: Sent, refused: string | null = null): Promise<Outcome> {
  const waitLonger = (wait: number) => {
    const lost = { ...sent, isLost: true, awaitedUntil: Date.now() + wait + 30_000 };
    awaited.set(sent.id, lost);
    keep(lost);
  };
  if (!refused) waitLonger(0);
  for (let wait = 1000; ; wait = Math.min(2 * wait, 30_000)) {
    const stored = await ask(sent);
    if (stored) return { stored };
    if (stored === null) return { refused, wasLost: !refused };
    waitLonger(wait);
    await pause(wait);
  }
}

/** Null when nothing is stored, and undefined while nobody can tell. */
async function ask(sent: Sent): Promise<object | null | undefined> {
  if (!isOurs(sent)) return undefined;
  try {
    return (await request<object | null>(`/pos-cash/sent-sales/${sent.id}`, { method: 'POST' })).data;
  } catch {
    return undefined;
  }
}

/** Until the time is over, or the network has come back. */
const pause = (time: number) =>
  new Promise(resolve => {
    setTimeout(resolve, time);
    window.addEventListener('online', resolve, { once: true });
  });

/** Keeps what became of it for whoever looks next, where nobody has waited for it. */
export function leave(sent: Sent, outcome: Outcome) {
  keep({ ...sent, outcome });
  queryClient.invalidateQueries();
}

/** Sends anew what was not stored. */
export async function sendAgain(sent: Sent) {
  const next = newSent(sent);
  keep(next);
  forget(sent);
  leave(next, await carryOut(next));
}

const takenOver = new Set<string>();

/** Asks for what was sent by pages that are gone. */
export function askForSent() {
  for (const { id, outcome } of allSent()) {
    if (outcome || awaited.has(id) || takenOver.has(id)) continue;
    takenOver.add(id);
    takeOver(id).finally(() => {
      takenOver.delete(id);
      awaited.delete(id);
    });
  }
}

async function takeOver(id: string) {
  const find = () => allSent().find(sent => sent.id === id && !sent.outcome);
  for (let sent = find(); sent; sent = find()) {
    const left = sent.awaitedUntil - Date.now();
    if (left > 0) await pause(left);
    else leave(sent, await findOut(sent));
  }
}

/** From the first moment of a page to its last one, what was sent has somebody who asks for it. */
export function watchSent() {
  askForSent();
  followSent(askForSent);
  window.addEventListener('pagehide', () => {
    for (const sent of awaited.values()) keep({ ...sent, awaitedUntil: 0 });
  });
}
