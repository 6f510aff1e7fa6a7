import { mergeStoredEntry } from './mergeStoredEntry.ts';
import { readStored, store, storedKeys } from './storage.ts';

/**
 * Durable storage: all windows of a device read `localStorage` synchronously, but browsers write it to the disk up to a
 * minute late. What must survive a power cut is therefore copied to IndexedDB, which confirms the write. The number of
 * each change shows after a restart whether the copy is newer. Deletions are copied as tombstones, because an entry
 * that is missing in the copy may just not have been copied yet.
 */
const DURABLE_PREFIXES = ['accounts:', 'sent:', 'pos-tabs:', 'credit-payment:', 'token', 'user'];
const COUNTER_KEY = 'lasting';

/** Time to wait for the copy, and before a retry. A browser may refuse the database, close it, or never open it. */
const COPY_TIMEOUT_MS = 2000;
/** Number of deletions that the copy remembers. By then, `localStorage` has written the oldest to the disk. */
const MAX_TOMBSTONES = 1000;
/** Limit for one write, so that no change waits for the removal of tombstones from years. */
const MAX_TOMBSTONES_REMOVED_AT_ONCE = 100;

interface Change {
  number: number;
  /** Null for a deletion (tombstone); undefined removes the tombstone from the copy. */
  value?: string | null;
}

const durableKeys = () => DURABLE_PREFIXES.flatMap(storedKeys);
const readCounter = () => Number(readStored(COUNTER_KEY));

/** Content of `localStorage` when the page was loaded, because the copy may be read later. */
const atStart = { number: readCounter(), values: new Map(durableKeys().map(key => [key, readStored(key)])) };

/** Number of the last change that this page knows. */
let lastNumber = atStart.number;

function nextNumber(): number {
  lastNumber = readCounter() + 1;
  store(COUNTER_KEY, `${lastNumber}`);
  return lastNumber;
}

/** Changes that are not in the copy yet. */
const pending = new Map<string, Change>();
/** Deletions that the copy still contains, the oldest first. */
const tombstones: [key: string, mark: Change][] = [];
let copying: Promise<unknown> = Promise.resolve();
let timeout = COPY_TIMEOUT_MS;

function scheduleCopy() {
  copying = copying.then(copyPending);
}

function queueChange(key: string, change: Change) {
  pending.set(key, change);
  if (change.value === null) tombstones.push([key, { number: change.number }]);
  scheduleCopy();
}

/** Like `store()`, but also survives a power cut. */
export function storeDurably(key: string, value: string | null): boolean {
  const number = nextNumber();
  if (!store(key, value)) return false;
  queueChange(key, { number, value });
  return true;
}

/** Resolves when all changes are on the disk, or after a timeout: the shop also sells without the copy. */
export async function waitUntilDurable() {
  const isCopied = copying.then(() => true);
  // After one timeout, later calls do not wait until the copy works again.
  if (!(await Promise.race([isCopied, new Promise(resolve => setTimeout(resolve, timeout))]))) timeout = 0;
}

/** Entries that were restored after a power cut; undefined until the copy was read. */
let recovered: ReadonlyMap<string, unknown> | undefined;

async function copyPending() {
  try {
    recovered ??= await reconcile();
    const changes = [...pending];
    const expired = tombstones.slice(0, -MAX_TOMBSTONES).slice(0, MAX_TOMBSTONES_REMOVED_AT_ONCE);
    if (changes.length > 0) {
      await withCopy(entries => [...expired, ...changes].map(change => writeChange(entries, ...change)));
      tombstones.splice(0, expired.length);
    }
    for (const [key, change] of changes) if (pending.get(key) === change) pending.delete(key);
    timeout = COPY_TIMEOUT_MS;
  } catch {
    // Pending changes are copied together with the next one. Restoring lost entries does not wait for that.
    if (!recovered) setTimeout(scheduleCopy, COPY_TIMEOUT_MS);
  }
}

/** Restores entries that were lost in a power cut; true if there were any. Has to run before anything is read. */
export async function recoverAfterPowerCut(): Promise<boolean> {
  window.addEventListener('storage', ({ key, isTrusted }) => {
    if (!key || !isTrusted || !DURABLE_PREFIXES.some(prefix => key.startsWith(prefix))) return;
    // Windows of an older version neither copy nor number their changes. The event arrives late: this window may have
    // changed the same entry since, so the stored value is read.
    if (readCounter() === lastNumber) queueChange(key, { number: nextNumber(), value: readStored(key) });
    lastNumber = readCounter();
  });
  copying = copyPending();
  await waitUntilDurable();
  return recovered !== undefined && recovered.size > 0;
}

async function reconcile() {
  const copied = await readCopy();
  store(
    COUNTER_KEY,
    `${[...copied.values()].reduce((most, { number }) => Math.max(most, number), readCounter())}`,
  );
  const outdated = new Map<string, string | null>();
  for (const key of new Set([...durableKeys(), ...copied.keys()])) {
    const current = readStored(key);
    const { number, value = null } = copied.get(key) ?? { number: 0 };
    const next =
      number > atStart.number ? mergeStoredEntry(value, current, atStart.values.get(key) ?? null) : current;
    if (next !== current) outdated.set(key, next);
    if (next !== value) pending.set(key, { number: nextNumber(), value: next });
    // The copy already has this value, so an older pending change is obsolete.
    else pending.delete(key);
    if (next === null) tombstones.push([key, { number: pending.get(key)?.number ?? number }]);
  }
  tombstones.sort(([, one], [, other]) => one.number - other.number);
  for (const [key, value] of outdated) store(key, value);
  // Code that has already read an old value gets the new one like a change made in another window.
  for (const [key, newValue] of outdated)
    window.dispatchEvent(new StorageEvent('storage', { key, newValue }));
  return outdated;
}

function writeChange(entries: IDBObjectStore, key: string, { number, value }: Change) {
  // A slower window may write an older change after this one.
  entries.delete(IDBKeyRange.bound([key], [key, number]));
  if (value !== undefined) entries.put(value, [key, number]);
  entries.delete(key);
}

/**
 * The last change of each entry. The previous version of the client used the entry's name alone as its key, with one
 * number for all. A window of that version may still be open, so its entries count as newer.
 */
async function readCopy() {
  const [keys, values] = await withCopy(entries =>
    Promise.all([awaitDatabaseRequest(entries.getAllKeys()), awaitDatabaseRequest(entries.getAll())]),
  );
  const changes = new Map<string, Change>();
  const legacyNumber = values[keys.indexOf(COUNTER_KEY)] ?? 0;
  // IndexedDB sorts names without a number first, and the others by name and number.
  for (const [index, key] of [...keys.entries()].reverse()) {
    const [name, number] = Array.isArray(key) ? (key as [string, number]) : [String(key), legacyNumber];
    const isNewest = !Array.isArray(key) || !changes.has(name);
    if (name !== COUNTER_KEY && isNewest) changes.set(name, { number, value: values[index] });
  }
  return changes;
}

let connection: Promise<IDBDatabase> | undefined;

async function openDatabase() {
  const request = indexedDB.open('lasting');
  request.onupgradeneeded = () => request.result.createObjectStore('entries');
  const database = await awaitDatabaseRequest(request);
  database.onversionchange = () => database.close();
  return database;
}

export function awaitDatabaseRequest<Result>(request: IDBRequest<Result>): Promise<Result> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}

/** Runs a function on the copy. The browser may have closed the database meanwhile, so a failure is retried once. */
const withCopy = <Result>(work: (entries: IDBObjectStore) => Result) =>
  inTransaction(work).catch(() => inTransaction(work));

async function inTransaction<Result>(work: (entries: IDBObjectStore) => Result) {
  try {
    connection ??= openDatabase();
    const transaction = (await connection).transaction('entries', 'readwrite', { durability: 'strict' });
    const isOver = new Promise((resolve, reject) => {
      transaction.oncomplete = resolve;
      transaction.onabort = () => reject(transaction.error);
    });
    const result = work(transaction.objectStore('entries'));
    // Commits at once: if the browser freezes this page, an open transaction would block the other windows.
    transaction.commit();
    await isOver;
    return await result;
  } catch (error) {
    connection = undefined;
    throw error;
  }
}
