/** Does what no other window of the device may do at the same time under this name. */
export const inTurn = async <Result>(name: string, work: () => Result): Promise<Result> =>
  'locks' in navigator ? navigator.locks.request(name, work) : inTransaction(name, work);

/** How long anybody waits for the turn, in milliseconds. A browser may refuse it, or have frozen the page that has it. */
const MOMENT = 1000;

/** Over plain http a browser has no locks, but of the transactions that may write it carries out one at a time. */
const inTransaction = <Result>(name: string, work: () => Result) =>
  new Promise<Result>(resolve => {
    let isDone = false;
    const goOn = () => {
      if (!isDone) resolve(work());
      isDone = true;
    };
    setTimeout(goOn, MOMENT);
    const opening = indexedDB.open(name);
    opening.onupgradeneeded = () => opening.result.createObjectStore('turns');
    opening.onsuccess = () => {
      const turn = opening.result.transaction('turns', 'readwrite');
      turn.objectStore('turns').count().onsuccess = goOn;
      turn.oncomplete = () => opening.result.close();
    };
  });
