import { newId } from '../records/newId.ts';
import { currentSession } from '../session/session.ts';
import { hasJoinedAnotherServer } from '../start/device.ts';
import { readStored, store, storedKeys } from '../storage.ts';
import { createStore } from '../store.ts';

/** What became of a request: what the server has stored, or why it has stored nothing. */
export type Outcome =
  | { stored: object }
  /** `wasLost` when people may have gone on without an answer: the money can lie in the drawer. */
  | { stored?: undefined; refused: string | null; status?: number | undefined; wasLost?: boolean };

/** Something that must not happen twice, from the moment when it is sent until somebody has read what became of it. */
export interface Sent {
  /** The server carries it out once under this `request_id`. */
  id: string;
  path: string;
  method: 'POST' | 'PUT';
  /** A form with a picture is not kept on the device. */
  body?: object | undefined;
  /** What somebody calls it. */
  title: string;
  /** What it charges at a counter. */
  account?: { id: string; terminalId: string; changeDue: number } | undefined;
  company_id: number | null;
  isGuest: boolean;
  sentAt: number;
  /** Whether the answer was lost, so that nobody can tell yet. */
  isLost?: boolean;
  /** Why the server has turned it away, unless it had stored it before. */
  reason?: string;
  outcome?: Outcome;
}

/** For so long the server knows a request. By then the books tell what was stored. */
const MEMORY = 30 * 86_400_000;
export const isRemembered = ({ sentAt }: Sent) => Date.now() - sentAt < MEMORY;

const PREFIX = 'sent:';

// Each has a place of its own on the device, so that two windows never write the same one.
const all = createStore(read());

function read(): readonly Sent[] {
  return storedKeys(PREFIX)
    .map((key): Sent => JSON.parse(readStored(key) ?? '{}'))
    .filter(isRemembered)
    .toSorted((one, other) => one.sentAt - other.sentAt);
}

/** Hears of what other windows send, and of what they find out. */
export function followSent(onNews: (sent: Sent) => void) {
  window.addEventListener('storage', ({ key, newValue }) => {
    if (key !== null && !key.startsWith(PREFIX)) return;
    all.set(read());
    if (newValue) onNews(JSON.parse(newValue));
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

export function newSent(wish: Pick<Sent, 'path' | 'method' | 'body' | 'title' | 'account'>): Sent {
  const { path, method, title, account, body } = wish;
  const id = newId();
  if (body instanceof FormData) body.set('request_id', id);
  return {
    ...{ id, path, method, title, account },
    body: body instanceof FormData ? body : { ...body, request_id: id },
    company_id: currentSession()?.user.company_id ?? null,
    isGuest: hasJoinedAnotherServer(),
    sentAt: Date.now(),
  };
}

const without = (id: string) => all.get().filter(sent => sent.id !== id);

/** False when the device has no room, and would forget with the page what was sent. */
export function keep(sent: Sent): boolean {
  all.set([...without(sent.id), sent]);
  const body = sent.body instanceof FormData ? undefined : sent.body;
  return store(PREFIX + sent.id, JSON.stringify({ ...sent, body }));
}

export function forget({ id }: Sent) {
  all.set(without(id));
  store(PREFIX + id, null);
}
