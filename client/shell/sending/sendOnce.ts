import { isOnDisk } from '../disk.ts';
import { readAgain } from '../queryClient.ts';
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
  // After a power cut nobody sends it a second time.
  await isOnDisk();
  try {
    return { stored: (await request<object | undefined>(sent.path, sent)).data ?? {} };
  } catch (error) {
    const { message, status, data } = error as RequestError;
    const refused = { ...sent, refusal: status === undefined ? undefined : { message, status, data } };
    // Something on the way may have refused it, or a browser have sent it twice by itself: only the server knows.
    const outcome = refused.refusal && (await ask(refused));
    if (outcome) return outcome;
    keep({ ...refused, isLost: true });
    return new Promise(resolve => {
      waiting.set(sent.id, resolve);
      askForLost();
    });
  }
}

/** What became of a request; undefined while the server does not tell. What it does not know by now, it never stores. */
async function ask({ id, refusal }: Sent): Promise<Outcome | undefined> {
  try {
    const { data } = await request<object | null>(`/pos-cash/sent-sales/${id}`, { method: 'POST' });
    return data ? { stored: data } : { refusal };
  } catch {
    return undefined;
  }
}

/** Longer than any page waits for an answer; the longest for a form with a picture, which is not kept. */
const patienceFor = ({ body }: Sent) => (body ? 30_000 : 70_000);
/** When this page has heard of a request. The device's clock may be wrong, and be set meanwhile. */
const heardAt = new Map<string, number>();

function isForsaken(sent: Sent) {
  const since = heardAt.get(sent.id) ?? performance.now();
  heardAt.set(sent.id, since);
  return performance.now() - since > patienceFor(sent);
}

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
    const outcome = await ask(sent);
    // Several ask at the same time, and somebody may have read the answer to another one.
    if ((outcome && tell(sent, outcome)) || !isOpen(sent)) continue;
    if (outcome) leave(sent, outcome);
    else if (!sent.isLost) keep({ ...sent, isLost: true });
  }
}

/** Keeps what became of it for whoever looks next, unless somebody has read it in another window. */
export function leave(sent: Sent, outcome: Outcome) {
  if (allSent().some(({ id }) => id === sent.id)) keep({ ...sent, outcome });
  readAgain();
}

/** Sends anew what was not stored. What the server has told since goes along, for somebody has read it. */
export async function sendAgain(sent: Sent) {
  const { now = {} } = (sent.outcome?.refusal?.data ?? {}) as { now?: object };
  const next = newSent({ ...sent, body: { ...sent.body, ...now } });
  keep(next);
  forget(sent);
  leave(next, await carryOut(next));
}

/**
 * As long as a page is open, it asks every few seconds, and at once when the network is back. After a power cut nobody
 * waits for an answer any more.
 */
export async function watchSent(afterPowerCut: boolean) {
  followSent(sent => sent.outcome && tell(sent, sent.outcome));
  if (afterPowerCut) for (const sent of allSent()) if (!sent.outcome) keep({ ...sent, isLost: true });
  // Whoever closes the page has not read the answer, even if it was there already.
  window.addEventListener('pagehide', () => {
    for (const sent of allSent()) if (sentHere.has(sent.id)) keep({ ...sent, isLost: true });
  });
  window.addEventListener('online', askForLost);
  for (;;) {
    await askForLost();
    await new Promise(resolve => setTimeout(resolve, 3000));
  }
}
