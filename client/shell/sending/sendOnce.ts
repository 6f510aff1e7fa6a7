import { queryClient } from '../queryClient.ts';
import { type RequestError, request } from '../session/api.ts';
import { allSent, followSent, forget, isOurs, keep, newSent, type Outcome, type Sent } from './sent.ts';

/** What this page has sent, and the server has not answered yet. */
const underWay = new Set<Sent>();
/** Who waits on this page to hear what became of a request whose answer was lost. */
const waiting = new Map<string, (outcome: Outcome) => void>();

/** Carries it out once, and tells what became of it as soon as somebody can tell. */
export async function carryOut(sent: Sent): Promise<Outcome> {
  underWay.add(sent);
  try {
    return { stored: (await request<object>(sent.path, sent)).data };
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
  } finally {
    underWay.delete(sent);
  }
}

/** Longer than any page waits for an answer; the longest for a form with a picture, which is not kept. */
const isForsaken = ({ sentAt, body }: Sent) => Date.now() - sentAt > (body ? 30_000 : 70_000);

/** Asks for all whose answer was lost, also by pages that are gone. */
export async function askForLost() {
  for (const sent of allSent()) {
    if (sent.outcome || !isOurs(sent) || !(sent.isLost || isForsaken(sent))) continue;
    const { id, reason = null } = sent;
    const answer = request<object | null>(`/pos-cash/sent-sales/${id}`, { method: 'POST' });
    const stored = await answer.then(({ data }) => data).catch(() => undefined);
    if (stored === undefined) {
      if (!sent.isLost) keep({ ...sent, isLost: true });
    } else {
      // What the server does not know by now, it does not carry out any more.
      const outcome = stored ? { stored } : { refused: reason, wasLost: !reason };
      const tell = waiting.get(id) ?? (told => leave(sent, told));
      waiting.delete(id);
      tell(outcome);
    }
  }
}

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

/** As long as a page is open, it asks every few seconds, and at once when the network is back. */
export async function watchSent() {
  followSent();
  window.addEventListener('pagehide', () => {
    for (const sent of underWay) keep({ ...sent, isLost: true });
  });
  for (;;) {
    await askForLost();
    await new Promise(resolve => {
      setTimeout(resolve, 3000);
      window.addEventListener('online', resolve, { once: true });
    });
  }
}
