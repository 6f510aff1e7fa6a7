import { resultOf } from '../../shell/disk.ts';

/** Does what no other window of the device may do at the same time under this name. */
export const inTurn = async <Result>(name: string, work: () => Result): Promise<Result> =>
  'locks' in navigator ? navigator.locks.request(name, work) : inTransaction(name, work);

/**
 * How long anybody waits for the turn, in milliseconds. A browser may have frozen the page that has it, but whoever goes
 * on too soon undoes what another window writes: a slow device needs a second for a row of quick presses.
 */
const MOMENT = 5000;
let patience = MOMENT;

/** Over plain http a browser has no locks, but of the transactions that may write it carries out one at a time. */
const inTransaction = <Result>(name: string, work: () => Result) =>
  new Promise<Result>(resolve => {
    let isDone = false;
    const goOn = () => {
      if (!isDone) resolve(work());
      isDone = true;
    };
    setTimeout(() => {
      // Nobody waits a second time before a turn has come.
      if (!isDone) patience = 0;
      goOn();
    }, patience);
    const comes = () => {
      patience = MOMENT;
      goOn();
    };
    // Where the browser refuses it, nobody waits at all.
    takeTurn(name, comes).catch(goOn);
  });

async function takeTurn(name: string, goOn: () => void) {
  const opening = indexedDB.open(name);
  opening.onupgradeneeded = () => opening.result.createObjectStore('turns');
  const database = await resultOf(opening);
  const turn = database.transaction('turns', 'readwrite');
  turn.objectStore('turns').count().onsuccess = goOn;
  turn.oncomplete = () => database.close();
}
