import { queryClient } from '../queryClient.ts';
import { type RequestError, request } from '../session/api.ts';
import {
  allSent,
  followSent,
  forget,
  isOpen,
  isOurs,
  keep,
  newSent,
  type Outcome,
  type Sent,
} from './sent.ts';

/** What this page has sent, by id. */
const sentHere = new Set<string>();
/** Who waits on this page to hear what became of a request whose answer was lost. */
const waiting = new Map<string, (outcome: Outcome) => void>();

/** Carries it out once, and tells what became of it as soon as somebody can tell. */
export async function carryOut(sent: Sent): Promise<Outcome> {
  sentHere.add(sent.id);
  try {
    return { stored: (await request<object | undefined>(sent.path, sent)).data ?? {} };
  } catch (error) {
    const { status, message } = error as RequestError;
    const isAnswer = status !== undefined && status <= 500 && status !== 401 && status !== 403;
    if (isAnswer) return { refused: message, status };
    // A browser may have sent it twice by itself, and only the second one was turned away at the door.
    keep({ ...sent, isLost: true, ...(status && { reason: message }) });
    return new Promise(resolve => {
      waiting.set(sent.id, resolve);
      askForLost();
    });
  }
}

/** Longer than any page waits for an answer; the longest for a form with a picture, which is not kept. */
const isForsaken = ({ sentAt, body }: Sent) => Date.now() - sentAt > (body ? 30_000 : 70_000);

/** Whoever waits for it here goes on from there. False when there is nobody. */
function tell({ id }: Sent, outcome: Outcome): boolean {
  const hear = waiting.get(id);
  waiting.delete(id);
  hear?.(outcome);
  return hear !== undefined;
}

/** Asks for all whose answer was lost, also by pages that are gone. */
export async function askForLost() {
  for (const sent of allSent()) {
    if (sent.outcome || !isOurs(sent) || !(sent.isLost || isForsaken(sent))) continue;
    const { id, reason = null } = sent;
    const answer = request<object | null>(`/pos-cash/sent-sales/${id}`, { method: 'POST' });
    const stored = await answer.then(({ data }) => data).catch(() => undefined);
    // What the server does not know by now, it does not carry out any more.
    const outcome = stored ? { stored } : { refused: reason, wasLost: !reason };
    const isKnown = stored !== undefined;
    // Several ask at the same time, and somebody may have read the answer to another one.
    if ((isKnown && tell(sent, outcome)) || !isOpen(sent)) continue;
    if (isKnown) leave(sent, outcome);
    else if (!sent.isLost) keep({ ...sent, isLost: true });
  }
}

/** Keeps what became of it for whoever looks next, unless somebody has read it in another window. */
export function leave(sent: Sent, outcome: Outcome) {
  if (allSent().some(({ id }) => id === sent.id)) keep({ ...sent, outcome });
  queryClient.invalidateQueries();
}

/** Sends anew what was not stored. */
export async function sendAgain(sent: Sent) {
  const next = newSent(sent);
  keep(next);
  forget(sent);
  leave(next, await carryOut(next));
}

/** As long as a page is open, it asks every few seconds, and at once when the network is back. */
export async function watchSent() {
  followSent(sent => sent.outcome && tell(sent, sent.outcome));
  // Whoever closes the page has not read the answer, even if it was there already.
  window.addEventListener('pagehide', () => {
    for (const sent of allSent()) if (sentHere.has(sent.id)) keep({ ...sent, isLost: true });
  });
  for (;;) {
    await askForLost();
    await new Promise(resolve => {
      setTimeout(resolve, 3000);
      window.addEventListener('online', resolve, { once: true });
    });
  }
}
