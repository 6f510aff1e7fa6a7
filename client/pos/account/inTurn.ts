import { resultOf } from '../../shell/disk.ts';
import { readStored, store } from '../../shell/storage.ts';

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

/** How long what another window has written may be on its way here, in milliseconds. */
const LATE = 500;

async function takeTurn(name: string, goOn: () => void) {
  const opening = indexedDB.open(name);
  opening.onupgradeneeded = () => opening.result.createObjectStore('turns');
  const database = await resultOf(opening);
  const transaction = database.transaction('turns', 'readwrite');
  const turns = transaction.objectStore('turns');
  const mark = `turn:${name}`;
  let begun = 0;
  const look = () => {
    const last = turns.get('last');
    last.onsuccess = () => {
      const number = last.result ?? 0;
      begun ||= performance.now();
      // A turn may be over before its entries are here. After a power cut they never come.
      if (Number(readStored(mark)) < number && performance.now() - begun < LATE) return look();
      goOn();
      if (store(mark, `${number + 1}`)) turns.put(number + 1, 'last');
    };
  };
  look();
  transaction.oncomplete = () => database.close();
}
