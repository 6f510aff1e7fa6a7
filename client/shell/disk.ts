import { readStored, store, storedKeys } from './storage.ts';

/**
 * `localStorage` is what all windows of a device read at once, but it reaches the disk up to a minute late. What a power
 * cut must not take is copied to a database that has it on the disk when it says so, with the number of the change.
 */
const LASTING = ['accounts:', 'sent:'];
const NUMBER = 'lasting';

const opening = openDatabase().catch(() => undefined);
let copied: Promise<unknown> = Promise.resolve();

async function openDatabase() {
  const asked = indexedDB.open('lasting');
  asked.onupgradeneeded = () => asked.result.createObjectStore('entries');
  return resultOf(asked);
}

function resultOf<Result>(asked: IDBRequest<Result>): Promise<Result> {
  return new Promise((resolve, reject) => {
    asked.onsuccess = () => resolve(asked.result);
    asked.onerror = () => reject(asked.error);
  });
}

/** Works on the copy. Where a browser refuses it, the device forgets with a power cut, and works. */
async function onCopy(work: (entries: IDBObjectStore) => unknown): Promise<void> {
  const database = await opening;
  if (!database) return;
  const transaction = database.transaction('entries', 'readwrite', { durability: 'strict' });
  const isOver = new Promise((resolve, reject) => {
    transaction.oncomplete = resolve;
    transaction.onabort = () => reject(transaction.error);
  });
  work(transaction.objectStore('entries'));
  await isOver.catch(console.error);
}

const numberHere = () => Number(readStored(NUMBER));

/** What stands there when its turn comes: another window may have written it since. */
function copy(entries: IDBObjectStore, keys: readonly string[]) {
  entries.count().onsuccess = () => {
    for (const key of keys) {
      const value = readStored(key);
      if (value === null) entries.delete(key);
      else entries.put(value, key);
    }
    entries.put(numberHere(), NUMBER);
  };
}

/** Like `store`, for what a power cut must not take. */
export function storeLasting(key: string, value: string | null): boolean {
  if (!store(key, value)) return false;
  store(NUMBER, `${numberHere() + 1}`);
  copied = Promise.all([copied, onCopy(entries => copy(entries, [key]))]);
  return true;
}

/** When all that this page has stored so far lies on the disk. */
export const isOnDisk = () => copied;

const lastingKeys = () => LASTING.flatMap(storedKeys);

/** Before anything is read: brings back what a power cut has taken, and tells whether it has taken anything. */
export async function recoverLasting(): Promise<boolean> {
  let isBehind = false;
  await onCopy(async entries => {
    const [keys, values] = await Promise.all([resultOf(entries.getAllKeys()), resultOf(entries.getAll())]);
    const kept = new Map(keys.map((key, index) => [String(key), values[index]]));
    const number = kept.get(NUMBER) ?? 0;
    isBehind = number > numberHere();
    if (number === numberHere()) return;
    if (!isBehind) {
      entries.clear();
      return copy(entries, lastingKeys());
    }
    for (const key of lastingKeys()) if (!kept.has(key)) store(key, null);
    for (const [key, value] of kept) store(key, String(value));
  });
  return isBehind;
}
