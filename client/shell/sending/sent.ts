import { storeLasting } from '../disk.ts';
import { newId } from '../records/newId.ts';
import type { RequestError } from '../session/api.ts';
import { currentSession } from '../session/session.ts';
import { hasJoinedAnotherServer } from '../start/device.ts';
import { parseStored, readStored, storedKeys } from '../storage.ts';
import { createStore } from '../store.ts';

/** What the server is asked to change. */
export interface Wish {
  method: 'POST' | 'PUT' | 'PATCH' | 'DELETE';
  path: string;
  /** A form with a picture is not kept on the device. */
  body?: object | undefined;
  /** It holds a password or a key, which nobody shall read on the device. */
  isSecret?: boolean;
}

/** Why the server has turned a request away. */
export type Refusal = Pick<RequestError, 'message' | 'status' | 'data'>;

/** What became of a request: what the server has stored, or why it has stored nothing. */
export interface Outcome {
  stored?: object;
  /** Without one, and with nothing stored, the request never arrived: the money may lie in the drawer. */
  refusal?: Refusal | undefined;
}

/** A change, from the moment when it is sent until somebody has read what became of it. */
export interface Sent extends Wish {
  /** The server carries it out once under this `request_id`. */
  id: string;
  /** What it is about. */
  title: string;
  /** What it charges at a counter. */
  account?: { id: string; terminalId: string; changeDue: number } | undefined;
  company_id: number | null;
  isGuest: boolean;
  /** By the device's clock, so it is only told. */
  sentAt: number;
  /** Whether the answer was lost, so that nobody can tell yet. */
  isLost?: boolean;
  /** Why the server has turned it away, unless it had stored it before. */
  refusal?: Refusal | undefined;
  outcome?: Outcome;
}

const PREFIX = 'sent:';

// Each has a place of its own on the device, so that two windows never write the same one.
const all = createStore<readonly Sent[]>([]);

const read = () =>
  storedKeys(PREFIX)
    .flatMap(key => readSent(readStored(key)))
    .toSorted(byTime);
const byTime = (one: Sent, other: Sent) => one.sentAt - other.sentAt;

/** None where the entry is damaged, which takes no others with it. */
function readSent(text: string | null): Sent[] {
  const sent = parseStored(text);
  const isWhole = [sent?.id, sent?.path, sent?.title].every(part => typeof part === 'string');
  return isWhole ? [sent] : [];
}

/** Reads what the device has kept, and hears of what other windows send and find out. */
export function followSent(onNews: (sent: Sent) => void) {
  const damaged = storedKeys(PREFIX).filter(key => readSent(readStored(key)).length === 0);
  for (const key of damaged) storeLasting(key, null);
  all.set(read());
  window.addEventListener('storage', ({ key, newValue }) => {
    if (key !== null && !key.startsWith(PREFIX)) return;
    all.set(read());
    for (const sent of readSent(newValue)) onNews(sent);
  });
}

/** Whether this page works with the server and the company that it was sent to. Others know nothing of it. */
export const isOurs = ({ company_id, isGuest }: Sent) =>
  company_id === (currentSession()?.user.company_id ?? null) && isGuest === hasJoinedAnotherServer();

export const allSent = all.get;
export const useSent = () => all.use().filter(isOurs);

/** What was sent to charge an account, until somebody has read what became of it. */
export const useSentFor = (accountId: string) => useSent().find(({ account }) => account?.id === accountId);

/** What is on its way for an account, or was not read yet. Until then the account stays as it was sent. */
export const sentFor = (accountId: string) =>
  // Another window may have sent it a moment ago, and this one has not heard of it yet.
  read().find(sent => sent.account?.id === accountId && isOurs(sent));

/** Whether nobody knows yet what became of it, in this window or another one. */
export const isOpen = ({ id }: Sent) => read().some(sent => sent.id === id && !sent.outcome);

export function newSent({ body, ...wish }: Wish & Pick<Sent, 'title' | 'account'>): Sent {
  const id = newId();
  const marks = { request_id: id, ...(wish.account && { tab_id: wish.account.id }) };
  if (body instanceof FormData) body.set('request_id', id);
  return {
    ...wish,
    id,
    body: body instanceof FormData ? body : { ...body, ...marks },
    company_id: currentSession()?.user.company_id ?? null,
    isGuest: hasJoinedAnotherServer(),
    sentAt: Date.now(),
  };
}

const without = (id: string) => all.get().filter(sent => sent.id !== id);

/** False when the device has no room, and would forget with the page what was sent. */
export function keep(sent: Sent): boolean {
  all.set([...without(sent.id), sent]);
  const body = sent.isSecret || sent.body instanceof FormData ? undefined : sent.body;
  return storeLasting(PREFIX + sent.id, JSON.stringify({ ...sent, body }));
}

export function forget({ id }: Sent) {
  all.set(without(id));
  storeLasting(PREFIX + id, null);
}
