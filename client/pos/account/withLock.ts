import { awaitDatabaseRequest } from '../../shell/durableStorage.ts';
import { readStored, store } from '../../shell/storage.ts';

/** Cross-tab lock: runs `work` while no other window of the device runs something under the same name. */
export const withLock = async <Result>(name: string, work: () => Result): Promise<Result> =>
  'locks' in navigator ? navigator.locks.request(name, work) : withTransactionLock(name, work);

/**
 * After this time, the work runs without the lock: the browser may have frozen the page that holds it. A shorter time
 * would overwrite what another window writes, since a slow device needs a second for a series of quick presses.
 */
const LOCK_TIMEOUT_MS = 5000;
let timeoutMs = LOCK_TIMEOUT_MS;
/** Work that waits for its lock, the oldest first, with the name of the lock. */
const waiting = new Map<() => void, string>();

/** Replaces Web Locks, which browsers lack over plain HTTP: IndexedDB runs one writing transaction at a time. */
const withTransactionLock = <Result>(name: string, work: () => Result) =>
  new Promise<Result>(resolve => {
    const runOnce = () => {
      if (waiting.delete(runOnce)) resolve((async () => work())());
    };
    waiting.set(runOnce, name);
    setTimeout(() => {
      if (!waiting.has(runOnce)) return;
      // Until the lock is available again, later work does not wait for it.
      timeoutMs = 0;
      // In order: a charge must not overtake the products that were added before it.
      for (const [run, lock] of waiting) if (lock === name) run();
    }, timeoutMs);
    const runLocked = () => {
      timeoutMs = LOCK_TIMEOUT_MS;
      runOnce();
    };
    // Runs at once if the browser refuses to open the database.
    lockDatabase(name, runLocked).catch(runOnce);
  });

/** Time until `localStorage` shows what another window has written. */
const MAX_STORAGE_DELAY_MS = 500;

async function lockDatabase(name: string, runLocked: () => void) {
  const opening = indexedDB.open(name);
  opening.onupgradeneeded = () => opening.result.createObjectStore('turns');
  const database = await awaitDatabaseRequest(opening);
  const transaction = database.transaction('turns', 'readwrite');
  const counters = transaction.objectStore('turns');
  const counterKey = `turn:${name}`;
  let startedAt = 0;
  const runWhenVisible = () => {
    const last = counters.get('last');
    last.onsuccess = () => {
      const number = last.result ?? 0;
      startedAt ||= performance.now();
      const hasWaited = performance.now() - startedAt >= MAX_STORAGE_DELAY_MS;
      // The last lock may have been released before its changes are visible here. After a power cut they never are.
      if (Number(readStored(counterKey)) < number && !hasWaited) return runWhenVisible();
      runLocked();
      if (store(counterKey, `${number + 1}`)) counters.put(number + 1, 'last');
    };
  };
  runWhenVisible();
  transaction.oncomplete = () => database.close();
}
