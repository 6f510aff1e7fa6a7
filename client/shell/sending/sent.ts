import { storeLasting } from '../disk.ts';
import { newId } from '../records/newId.ts';
import { currentCompany } from '../session/session.ts';
import { parseStored, readStored, storedKeys } from '../storage.ts';
import { createStore } from '../store.ts';
import type { Fate } from './fate.ts';

/** What the server is asked to change. */
export interface Wish {
  method: 'POST' | 'PUT' | 'PATCH' | 'DELETE';
  path: string;
  /** Missing where the device could not keep it: a form with a picture, or with a secret. */
  body?: object | undefined;
  /** It holds a password or a key, which nobody shall read on the device. */
  isSecret?: boolean | undefined;
  /** What it is about. */
  title: string;
  /** What it charges at a counter. */
  account?: { id: string; terminalId: string; changeDue: number } | undefined;
  /** What it changes, as the server told it at this address when somebody typed. */
  before?: { address: string; data: unknown } | undefined;
}

/** A change, from the moment when it is sent until somebody has read what became of it. */
export interface Sent extends Wish {
  /** The server carries it out once under this `request_id`. */
  id: string;
  /** Whose books know of it. */
  company: string;
  /** By the device's clock, so it is only told. */
  sentAt: number;
  fate: Fate;
}

const PREFIX = 'sent:';

// Each has a place of its own on the device, so that two windows never write the same one.
const all = createStore<readonly Sent[]>([]);

const read = () =>
  storedKeys(PREFIX)
    .flatMap(key => readSent(readStored(key)))
    .toSorted((one, other) => one.sentAt - other.sentAt);

/** None where the entry is damaged, which takes no others with it. */
function readSent(text: string | null): Sent[] {
  // A window that was opened before the last update tells no fate: the server is asked for it.
  const { fate = { state: 'onItsWay' }, ...sent } = parseStored(text) ?? {};
  if (![sent.id, sent.path, sent.title].every(part => typeof part === 'string')) return [];
  // What this page has sent it still knows whole.
  const { body } = all.get().find(({ id }) => id === sent.id) ?? sent;
  return [{ ...sent, body, fate }];
}

/** Reads what the device has kept, and hears of what other windows send and find out. */
export function followSent(onNews: (sent: Sent) => void, onGone: (id: string) => void) {
  const damaged = storedKeys(PREFIX).filter(key => readSent(readStored(key)).length === 0);
  for (const key of damaged) storeLasting(key, null);
  all.set(read());
  window.addEventListener('storage', ({ key, newValue }) => {
    if (key === null) return all.set(read());
    if (!key.startsWith(PREFIX)) return;
    // All others stay: the device may have had no room for what this page has sent.
    all.set([...without(key.slice(PREFIX.length)), ...readSent(readStored(key))]);
    if (newValue === null) onGone(key.slice(PREFIX.length));
    for (const sent of readSent(newValue)) onNews(sent);
  });
}

/** Whether this page works for the company that it was sent to. Others know nothing of it. */
export const isOurs = ({ company }: Sent) => company === currentCompany();

export const allSent = all.get;
export const useSent = () => all.use().filter(isOurs);

/** What was sent to charge an account, until somebody has read what became of it. */
export const useSentFor = (accountId: string) => useSent().find(({ account }) => account?.id === accountId);

/** What is on its way for an account, or was not read yet. Until then the account stays as it was sent. */
export const sentFor = (accountId: string) =>
  // Another window may have sent it a moment ago, and this one has not heard of it yet.
  read().find(sent => sent.account?.id === accountId && isOurs(sent));

/** What the device had no room for, so that this page alone knows of it. */
const withoutRoom = new Set<string>();

/** As the device keeps it. Nothing once somebody has read in any window what became of it. */
export const findSent = (id: string): Sent | undefined =>
  withoutRoom.has(id) ? all.get().find(sent => sent.id === id) : readSent(readStored(PREFIX + id))[0];

export const newSent = (wish: Wish, id = newId()): Sent => {
  const { method, path, body = {}, isSecret, title, account, before } = wish;
  return {
    ...{ method, path, body, isSecret, title, account, before, id },
    company: currentCompany(),
    sentAt: Date.now(),
    fate: { state: 'onItsWay' },
  };
};

const without = (id: string) => all.get().filter(sent => sent.id !== id);

/** False when the device has no room, and would forget with the page what was sent. */
export function keep(sent: Sent): boolean {
  all.set([...without(sent.id), sent]);
  const isKept = storeLasting(PREFIX + sent.id, JSON.stringify(withoutSecrets(sent)));
  if (readStored(PREFIX + sent.id) === null) withoutRoom.add(sent.id);
  else withoutRoom.delete(sent.id);
  return isKept;
}

/** What may lie on the device. It has no room for a picture either. */
function withoutSecrets(sent: Sent): Sent {
  const { body, fate, isSecret } = sent;
  if (!isSecret) return body instanceof FormData ? { ...sent, body: undefined } : sent;
  return { ...sent, body: undefined, fate: fate.state === 'stored' ? { ...fate, stored: {} } : fate };
}

export function forget({ id }: Sent) {
  all.set(without(id));
  storeLasting(PREFIX + id, null);
}
