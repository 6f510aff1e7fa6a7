import { createStore } from '../createStore.ts';
import { storeDurably } from '../durableStorage.ts';
import { newId } from '../records/newId.ts';
import { currentCompanyKey } from '../session/session.ts';
import { parseStored, readStored, store, storedKeys } from '../storage.ts';
import type { RequestStatus } from './requestStatus.ts';

/** A change that is requested from the server. */
export interface ChangeRequest {
  method: 'POST' | 'PUT' | 'PATCH' | 'DELETE';
  path: string;
  /** Undefined if it cannot be stored on the device: a form with a picture, or with a secret. */
  body?: object | undefined;
  /** True if the body contains a password or a key, which must not be stored on the device. */
  isSecret?: boolean | undefined;
  /** Describes the change to the user. */
  title: string;
  /** The account at a counter that it charges. Entries of an earlier version have no name. */
  account?: { id: string; terminalId: string; changeDue: number; name?: string } | undefined;
  /** The record before the change, and its address: a retry checks that it is still the same. */
  before?: { address: string; data: unknown } | undefined;
}

/** A change, from the moment when it is sent until the user has read its result. */
export interface OutboxEntry extends ChangeRequest {
  /** Sent as `request_id`, under which the server carries out the change once. */
  id: string;
  /** Key of the company that the change belongs to. */
  company: string;
  /** By the device's clock. It is shown to the user and sorts the entries. */
  sentAt: number;
  fate: RequestStatus;
}

const KEY_PREFIX = 'sent:';

// Outbox: changes that were sent, and whose result the user has not read yet. Each entry has its own key in
// `localStorage`, so that two windows never overwrite each other's.
const entries = createStore<readonly OutboxEntry[]>([]);

/** Oldest first. An entry keeps its place when its status changes, because the notices are numbered. */
const sortByTime = (unsorted: readonly OutboxEntry[]) =>
  unsorted.toSorted((one, other) => one.sentAt - other.sentAt);

const readEntries = () => sortByTime(storedKeys(KEY_PREFIX).flatMap(key => parseEntry(readStored(key))));

/** Returns an empty list for a damaged entry, so that the others are still read. */
function parseEntry(json: string | null): OutboxEntry[] {
  // Entries of an earlier version have no status: the server is asked for it.
  const { fate = { state: 'onItsWay' }, ...entry } = parseStored(json) ?? {};
  if (![entry.id, entry.path, entry.title].every(part => typeof part === 'string')) return [];
  // The stored entry may lack its body, which the page that sent it still has.
  const { body } = entries.get().find(({ id }) => id === entry.id) ?? entry;
  return [{ ...entry, body, fate }];
}

/** Loads the stored entries, and follows the changes that other windows make to them. */
export function loadAndSyncOutbox(onChange: (entry: OutboxEntry) => void, onRemove: (id: string) => void) {
  const damaged = storedKeys(KEY_PREFIX).filter(key => parseEntry(readStored(key)).length === 0);
  for (const key of damaged) storeDurably(key, null);
  entries.set(readEntries());
  window.addEventListener('storage', ({ key, newValue }) => {
    if (key === null) return restoreClearedEntries();
    if (!key.startsWith(KEY_PREFIX)) return;
    // All other entries stay: some may exist on this page only, because the storage was full.
    entries.set(sortByTime([...entriesExcept(key.slice(KEY_PREFIX.length)), ...parseEntry(readStored(key))]));
    if (newValue === null) onRemove(key.slice(KEY_PREFIX.length));
    for (const entry of parseEntry(newValue)) onChange(entry);
  });
}

/**
 * Stores the entries again after the user has cleared the browser's data: an account would be charged twice. Not as a
 * change, because the durable copy may still exist, and has to count as newer.
 */
function restoreClearedEntries() {
  for (const entry of entries.get()) if (!findEntry(entry.id)) store(KEY_PREFIX + entry.id, serialize(entry));
}

/** True if the entry belongs to the company of this page. The server finds no requests of other companies. */
export const isOfCurrentCompany = ({ company }: OutboxEntry) => company === currentCompanyKey();

export const outboxEntries = entries.get;
export const useOutboxEntries = () => entries.use().filter(isOfCurrentCompany);

/** The entry that charges an account, until the user has read its result. */
export const useAccountEntry = (accountId: string) =>
  useOutboxEntries().find(({ account }) => account?.id === accountId);

/** The entry that charges an account, until the user has read its result. Until then, the account must not change. */
export const findAccountEntry = (accountId: string) =>
  // Reads the storage, because this window may not have received the latest change of another one yet.
  readEntries().find(entry => entry.account?.id === accountId && isOfCurrentCompany(entry));

/** Ids of entries that did not fit into the storage and exist on this page only. */
const unstoredIds = new Set<string>();

/** The entry as it is stored; undefined after it was removed in any window. */
export const findEntry = (id: string): OutboxEntry | undefined =>
  unstoredIds.has(id)
    ? entries.get().find(entry => entry.id === id)
    : parseEntry(readStored(KEY_PREFIX + id))[0];

export const createEntry = (change: ChangeRequest, id = newId()): OutboxEntry => {
  const { method, path, body = {}, isSecret, title, account, before } = change;
  return {
    ...{ method, path, body, isSecret, title, account, before, id },
    company: currentCompanyKey(),
    sentAt: Date.now(),
    fate: { state: 'onItsWay' },
  };
};

const entriesExcept = (id: string) => entries.get().filter(entry => entry.id !== id);

/** Stores an entry. False if the storage is full, so that the entry would be lost with the page. */
export function storeEntry(entry: OutboxEntry): boolean {
  entries.set(sortByTime([...entriesExcept(entry.id), entry]));
  const isStored = storeDurably(KEY_PREFIX + entry.id, serialize(entry));
  if (readStored(KEY_PREFIX + entry.id) === null) unstoredIds.add(entry.id);
  else unstoredIds.delete(entry.id);
  return isStored;
}

const serialize = (entry: OutboxEntry) => JSON.stringify(withoutSecrets(entry));

/** The entry as it may be stored: without secrets, and without pictures, which are too large. */
function withoutSecrets(entry: OutboxEntry): OutboxEntry {
  const { body, fate, isSecret } = entry;
  if (!isSecret) return body instanceof FormData ? { ...entry, body: undefined } : entry;
  return { ...entry, body: undefined, fate: fate.state === 'stored' ? { ...fate, stored: {} } : fate };
}

export function removeEntry({ id }: OutboxEntry) {
  entries.set(entriesExcept(id));
  storeDurably(KEY_PREFIX + id, null);
}
