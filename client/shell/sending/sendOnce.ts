import { isOnDisk } from '../disk.ts';
import { toastService } from '../notifications.ts';
import { readAgain } from '../queryClient.ts';
import { type RequestError, request } from '../session/api.ts';
import { currentSession } from '../session/session.ts';
import { currentTexts } from '../texts/useTexts.ts';
import { follow, isOver, type News, type Outcome, type Refusal } from './fate.ts';
import { allSent, findSent, followSent, forget, isOurs, keep, newSent, type Sent } from './sent.ts';

/** Who waits on this page to hear what became of a request. */
const waiting = new Map<string, (outcome?: Outcome) => void>();

/**
 * Sends what is kept, and gives what became of it as soon as anybody can tell; nothing when somebody has sent it again or
 * dropped it in another window while this one slept.
 */
export async function send(sent: Sent): Promise<Outcome | undefined> {
  const outcome = new Promise<Outcome | undefined>(resolve => waiting.set(sent.id, resolve));
  // After a power cut nobody sends it a second time.
  await isOnDisk();
  const news = await deliver(sent);
  hear(sent, news);
  if (news.news === 'lost') askForLost();
  return outcome;
}

async function deliver(sent: Sent): Promise<News> {
  try {
    const { data } = await request<object | undefined>(sent.path, { ...sent, body: bodyOf(sent) });
    return { news: 'stored', stored: data ?? {} };
  } catch (error) {
    const { message, status, data } = error as RequestError;
    if (status === undefined) return { news: 'lost' };
    // An answer without a reason does not tell the user that nothing is stored, so it is no refusal. Neither is a 401: the
    // session is over, and the request can be sent again after the next sign-in.
    const isReason = status !== 401 && message !== currentTexts().t('requests.failed');
    // Something on the way may have refused it, or a browser have sent it twice by itself: only the server knows.
    return ask(sent, isReason ? { message, data } : undefined);
  }
}

function bodyOf({ body, id, account }: Sent) {
  if (!(body instanceof FormData)) return { ...body, request_id: id, ...(account && { tab_id: account.id }) };
  body.set('request_id', id);
  return body;
}

/** What the server's books say. What they do not know by now, they never will. */
async function ask(sent: Sent, refusal?: Refusal): Promise<News> {
  // Somebody of another company may have signed in since, whose books know nothing of it.
  if (!isOurs(sent)) return { news: 'lost', refusal };
  try {
    const { data } = await request<object | null>(`/pos-cash/sent-sales/${sent.id}`, { method: 'POST' });
    return data ? { news: 'stored', stored: data } : { news: 'notStored', refusal };
  } catch {
    return { news: 'lost', refusal };
  }
}

/** The only way to another fate. Whoever waits for it here goes on from there; all others read it where it is kept. */
function hear(sent: Sent, news: News) {
  const known = findSent(sent.id);
  // Somebody has read it in the meantime, and decided what to do.
  if (!known) return leave(sent.id);
  const next = { ...known, fate: follow(known.fate, news) };
  const isNew = next.fate.state !== known.fate.state;
  if (isNew) keep(next);
  if (!tell(next) && isNew && isOver(next.fate)) readAgain();
}

/** False when nobody waits for it here. Whoever has to sign in again hears of it when she is back. */
function tell({ id, fate }: Sent): boolean {
  const goOn = waiting.get(id);
  if (!goOn || !isOver(fate) || !currentSession()) return false;
  waiting.delete(id);
  goOn(fate);
  return true;
}

/** Whoever waits here for what was decided elsewhere. */
function leave(id: string) {
  waiting.get(id)?.();
  waiting.delete(id);
}

/** Asks for all whose answer was lost, also by pages that are gone. */
export async function askForLost() {
  for (const sent of allSent()) {
    if (sent.fate.state === 'unknown') hear(sent, await ask(sent));
    else tell(sent);
  }
}

/**
 * The same wish once more. Two windows that send it anew at the same time name it alike, so that it is carried out once.
 */
export function wishAgain(sent: Sent): Sent {
  const [first, tries = 1] = sent.id.split('.');
  return newSent(sent, `${first}.${Number(tries) + 1}`);
}

/** What would undo a newer change unseen is done anew in its form instead. */
export const canBeRepeated = ({ method, body, before }: Sent) =>
  body !== undefined && (method === 'POST' || before !== undefined);

/** Whether what was to be changed is still as it was when somebody typed. */
async function isAsBefore({ before }: Sent): Promise<boolean> {
  if (!before) return true;
  const { data } = await request(before.address);
  return JSON.stringify(data) === JSON.stringify(before.data);
}

/** Sends anew what was not stored, unless a newer change has ended that wish. */
export async function sendAgain(sent: Sent) {
  const say = ({ message }: Error) => toastService.error(sent.title, message);
  const isNewest = await isAsBefore(sent).catch(say);
  // A hand may be quicker than the screen.
  if (isNewest === undefined || !allSent().some(({ id }) => id === sent.id)) return;
  if (isNewest) return repeat(sent);
  const refusal = { message: currentTexts().t('sent.outdated'), data: undefined };
  keep({ ...sent, body: undefined, fate: { state: 'refused', refusal } });
}

/** What the server has told since goes along, for somebody has read it. */
async function repeat(sent: Sent) {
  const refusal = sent.fate.state === 'refused' ? sent.fate.refusal : undefined;
  const { now } = (refusal?.data ?? {}) as { now?: object };
  const next = wishAgain(now ? { ...sent, body: { ...sent.body, ...now } } : sent);
  keep(next);
  forget(sent);
  await send(next);
  readAgain();
}

/** Longer than any page waits for an answer; the longest for a form with a picture, which is not kept. */
const patienceFor = ({ body }: Sent) => (body ? 30_000 : 70_000);

/** As long as a page is open, it asks every few seconds, and at once when the network is back. */
export async function watchSent(afterPowerCut: boolean) {
  const lose = (sent: Sent) => hear(sent, { news: 'lost' });
  // Another window waits for it, or did until it crashed. After a power cut nobody does.
  followSent(sent => tell(sent) || setTimeout(lose, patienceFor(sent), sent), leave);
  for (const sent of allSent()) setTimeout(lose, afterPowerCut ? 0 : patienceFor(sent), sent);
  // Whoever closes the page has not read the answer, even if it was there already.
  window.addEventListener('pagehide', () => {
    for (const sent of allSent()) if (waiting.has(sent.id)) lose(sent);
  });
  window.addEventListener('online', askForLost);
  for (;;) {
    await askForLost();
    await new Promise(resolve => setTimeout(resolve, 3000));
  }
}
