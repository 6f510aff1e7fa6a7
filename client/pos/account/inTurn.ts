/** Does what no other window of the device may do at the same time under this name. */
export const inTurn = async <Result>(name: string, work: () => Result): Promise<Result> =>
  'locks' in navigator ? navigator.locks.request(name, work) : inTransaction(name, work);

/** Over plain http a browser has no locks, but of the transactions that may write it carries out one at a time. */
const inTransaction = <Result>(name: string, work: () => Result) =>
  new Promise<Result>((resolve, reject) => {
    const opening = indexedDB.open(name);
    opening.onupgradeneeded = () => opening.result.createObjectStore('turns');
    opening.onerror = reject;
    opening.onsuccess = () => {
      const turn = opening.result.transaction('turns', 'readwrite');
      turn.objectStore('turns').count().onsuccess = () => resolve(work());
      turn.oncomplete = () => opening.result.close();
      turn.onabort = reject;
    };
    // Where a browser refuses even these, nobody waits.
  }).catch(work);
