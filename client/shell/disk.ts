import { laidOver } from './lateCopy.ts';
import { readStored, store, storedKeys } from './storage.ts';

/**
 * `localStorage` is what all windows of a device read at once, but it reaches the disk up to a minute late. What a power
 * cut must not take is copied to a database that has it on the disk when it says so. Every change goes there under its
 * number, deletions too: what the copy does not know is no reason to delete anything.
 */
const LASTING = ['accounts:', 'sent:', 'pos-tabs:', 'credit-payment:', 'token', 'user'];
const NUMBER = 'lasting';

/** How long anybody waits for the copy, in milliseconds. A browser may refuse it, close it, or never open it. */
const MOMENT = 2000;
/** So many deletions later, `localStorage` has long had on the disk that something was deleted. */
const MARKS_KEPT = 1000;
/** The most marks that go with one change: nobody waits for those of years. */
const MARKS_AT_ONCE = 100;

interface Change {
  number: number;
  /** Null for what was deleted, and none once nobody has to know that any more. */
  value?: string | null;
}

const lastingKeys = () => LASTING.flatMap(storedKeys);
const numberHere = () => Number(readStored(NUMBER));

/** What this page has found on the device, for the copy may come late. */
const found = { number: numberHere(), values: new Map(lastingKeys().map(key => [key, readStored(key)])) };

/** The last change that this page knows of. */
let counted = found.number;

function count(): number {
  counted = numberHere() + 1;
  store(NUMBER, `${counted}`);
  return counted;
}

/** What the copy does not hold yet. */
const due = new Map<string, Change>();
/** The deletions that the copy still knows, the oldest first. */
const marks: [key: string, mark: Change][] = [];
let copied: Promise<unknown> = Promise.resolve();
let patience = MOMENT;

function copyLater() {
  copied = copied.then(copyDue);
}

function copy(key: string, change: Change) {
  due.set(key, change);
  if (change.value === null) marks.push([key, { number: change.number }]);
  copyLater();
}

/** Like `store`, for what a power cut must not take. */
export function storeLasting(key: string, value: string | null): boolean {
  const number = count();
  if (!store(key, value)) return false;
  copy(key, { number, value });
  return true;
}

/** When all that this page has stored so far lies on the disk. The shop also sells without the copy. */
export async function isOnDisk() {
  const isThere = copied.then(() => true);
  // Nobody waits for it a second time before it has come back.
  if (!(await Promise.race([isThere, new Promise(resolve => setTimeout(resolve, patience))]))) patience = 0;
}

/** What a power cut had taken; unknown until the copy was read. */
let returned: ReadonlyMap<string, unknown> | undefined;

async function copyDue() {
  try {
    returned ??= await compare();
    const changes = [...due];
    const old = marks.slice(0, -MARKS_KEPT).slice(0, MARKS_AT_ONCE);
    if (changes.length > 0) {
      await onCopy(entries => [...old, ...changes].map(change => write(entries, ...change)));
      marks.splice(0, old.length);
    }
    for (const [key, change] of changes) if (due.get(key) === change) due.delete(key);
    patience = MOMENT;
  } catch {
    // It goes along with the next change. What a power cut has taken does not wait for one.
    if (!returned) setTimeout(copyLater, MOMENT);
  }
}

/** Before anything is read: brings back what a power cut has taken, and tells whether it has taken anything. */
export async function recoverLasting(): Promise<boolean> {
  window.addEventListener('storage', ({ key, isTrusted }) => {
    if (!key || !isTrusted || !LASTING.some(begin => key.startsWith(begin))) return;
    // A window that was opened before the update may neither copy nor count what it writes. What it tells comes late:
    // this one may have changed the same since.
    if (numberHere() === counted) copy(key, { number: count(), value: readStored(key) });
    counted = numberHere();
  });
  copied = copyDue();
  await isOnDisk();
  return returned !== undefined && returned.size > 0;
}

async function compare() {
  const kept = await readCopy();
  store(NUMBER, `${[...kept.values()].reduce((most, { number }) => Math.max(most, number), numberHere())}`);
  const behind = new Map<string, string | null>();
  for (const key of new Set([...lastingKeys(), ...kept.keys()])) {
    const here = readStored(key);
    const { number, value = null } = kept.get(key) ?? { number: 0 };
    const next = number > found.number ? laidOver(value, here, found.values.get(key) ?? null) : here;
    if (next !== here) behind.set(key, next);
    if (next !== value) due.set(key, { number: count(), value: next });
    // What this page has written already is older then.
    else due.delete(key);
    if (next === null) marks.push([key, { number: due.get(key)?.number ?? number }]);
  }
  marks.sort(([, one], [, other]) => one.number - other.number);
  for (const [key, value] of behind) store(key, value);
  // Whoever has read it already hears of it as of a change in another window.
  for (const [key, newValue] of behind) window.dispatchEvent(new StorageEvent('storage', { key, newValue }));
  return behind;
}

function write(entries: IDBObjectStore, key: string, { number, value }: Change) {
  // A window that was slower may bring an older change after this one.
  entries.delete(IDBKeyRange.bound([key], [key, number]));
  if (value !== undefined) entries.put(value, [key, number]);
  entries.delete(key);
}

/**
 * The last change of each entry. The version before keeps them by their names alone, with one number for all, and a
 * window of it may still be open: what it has written is newer than what stands beside it.
 */
async function readCopy() {
  const [keys, values] = await onCopy(entries =>
    Promise.all([resultOf(entries.getAllKeys()), resultOf(entries.getAll())]),
  );
  const changes = new Map<string, Change>();
  const numberThere = values[keys.indexOf(NUMBER)] ?? 0;
  // The names come first, and then the numbers in their order.
  for (const [index, key] of [...keys.entries()].reverse()) {
    const [name, number] = Array.isArray(key) ? (key as [string, number]) : [String(key), numberThere];
    const isNewest = !Array.isArray(key) || !changes.has(name);
    if (name !== NUMBER && isNewest) changes.set(name, { number, value: values[index] });
  }
  return changes;
}

let opened: Promise<IDBDatabase> | undefined;

async function openDatabase() {
  const asked = indexedDB.open('lasting');
  asked.onupgradeneeded = () => asked.result.createObjectStore('entries');
  const database = await resultOf(asked);
  database.onversionchange = () => database.close();
  return database;
}

export function resultOf<Result>(asked: IDBRequest<Result>): Promise<Result> {
  return new Promise((resolve, reject) => {
    asked.onsuccess = () => resolve(asked.result);
    asked.onerror = () => reject(asked.error);
  });
}

/** Works on the copy. A browser may have closed it meanwhile, so it is opened once more. */
const onCopy = <Result>(work: (entries: IDBObjectStore) => Result) =>
  inTransaction(work).catch(() => inTransaction(work));

async function inTransaction<Result>(work: (entries: IDBObjectStore) => Result) {
  try {
    opened ??= openDatabase();
    const transaction = (await opened).transaction('entries', 'readwrite', { durability: 'strict' });
    const isOver = new Promise((resolve, reject) => {
      transaction.oncomplete = resolve;
      transaction.onabort = () => reject(transaction.error);
    });
    const result = work(transaction.objectStore('entries'));
    // Nothing more comes from here: a page that the browser freezes now keeps no other one waiting.
    transaction.commit();
    await isOver;
    return await result;
  } catch (error) {
    opened = undefined;
    throw error;
  }
}
