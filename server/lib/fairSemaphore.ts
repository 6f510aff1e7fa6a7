import { AsyncLocalStorage } from 'node:async_hooks';
import { BusyError } from './errors.ts';

/** How long a change waits for those before it, in milliseconds. */
export const PATIENCE = 10_000;

/** Some milliseconds, or a signal that is aborted when the client has left. */
type Patience = number | AbortSignal;

/** A company, or the connection of a client that has not signed in. The server's own work has no name. */
export type CallerName = number | string | null | undefined;

const callers = new AsyncLocalStorage<CallerName>();

/** Does the work in the name of a caller, to whom every `FairSemaphore` counts the time that it takes. */
export const inNameOf = <Result>(caller: CallerName, work: () => Result): Result => callers.run(caller, work);

/** In whose name this is done. */
export const currentCaller = (): CallerName => callers.getStore();

/** After this time, in milliseconds, what a caller has used counts half as much. */
const HALF_LIFE = 10_000;
/** What is left of a use that no longer matters, in milliseconds. */
const NOTHING = 1;

/** What a caller holds, waits for and has used of a semaphore. */
class Use {
  /** Functions that start what waits, the oldest first. */
  readonly waiting = new Set<() => void>();
  slots = 0;
  #time = 0;
  #since = performance.now();

  /** How long the caller has held slots recently, in milliseconds. Those that it still holds count as well. */
  get time(): number {
    const elapsed = performance.now() - this.#since;
    return this.#time * 0.5 ** (elapsed / HALF_LIFE) + this.slots * elapsed;
  }

  get isOver(): boolean {
    return this.slots + this.waiting.size === 0 && this.time < NOTHING;
  }

  hold(change: 1 | -1) {
    this.#time = this.time;
    this.#since = performance.now();
    this.slots += change;
  }
}

/**
 * Fair semaphore: the next free slot goes to the caller that has used the least time recently, and no caller holds all
 * slots. A caller that waits too long, or has too many others waiting, is refused as busy.
 */
export class FairSemaphore {
  readonly #mostOfOne: number;
  readonly #mostWaiting: number;
  readonly #uses = new Map<CallerName, Use>();
  #free: number;

  constructor(slots = 1, mostWaiting = Number.POSITIVE_INFINITY) {
    this.#free = slots;
    this.#mostOfOne = Math.max(slots - 1, 1);
    this.#mostWaiting = mostWaiting;
  }

  /** Waits for a slot and gives what releases it. */
  async acquire(patience: Patience = PATIENCE): Promise<() => void> {
    const use = this.#findUse(currentCaller());
    if (this.#isOpenTo(use)) this.#hold(use, 1);
    else await this.#wait(use, patience);
    let isHeld = true;
    return () => {
      if (!isHeld) return;
      isHeld = false;
      this.#hold(use, -1);
      this.#startNext();
    };
  }

  /** Does the work in a slot. */
  async run<Result>(work: () => Result | Promise<Result>, patience?: Patience): Promise<Result> {
    const release = await this.acquire(patience);
    try {
      return await work();
    } finally {
      release();
    }
  }

  /** Begins something that calls `release` when it ends. What fails to begin releases its slot at once. */
  async begin<Result>(work: (release: () => void) => Promise<Result>): Promise<Result> {
    const release = await this.acquire();
    try {
      return await work(release);
    } catch (error) {
      release();
      throw error;
    }
  }

  #findUse(caller: CallerName): Use {
    const known = this.#uses.get(caller);
    if (known) return known;
    for (const [other, use] of this.#uses) if (use.isOver) this.#uses.delete(other);
    const use = new Use();
    this.#uses.set(caller, use);
    return use;
  }

  #isOpenTo({ slots }: Use): boolean {
    return this.#free > 0 && slots < this.#mostOfOne;
  }

  #hold(use: Use, change: 1 | -1) {
    use.hold(change);
    this.#free -= change;
  }

  #wait(use: Use, patience: Patience): Promise<void> {
    if (use.waiting.size >= this.#mostWaiting) throw new BusyError();
    const gone = typeof patience === 'number' ? undefined : patience;
    gone?.throwIfAborted();
    return new Promise((resolve, reject) => {
      const stopWaiting = (settle: () => void) => {
        clearTimeout(timer);
        gone?.removeEventListener('abort', giveUp);
        use.waiting.delete(start);
        settle();
      };
      const start = () => stopWaiting(resolve);
      const giveUp = () => stopWaiting(() => reject(gone?.reason ?? new BusyError()));
      const timer = Number.isFinite(patience) ? setTimeout(giveUp, Number(patience)) : undefined;
      gone?.addEventListener('abort', giveUp);
      use.waiting.add(start);
    });
  }

  #startNext() {
    let next: Use | undefined;
    for (const use of this.#uses.values()) {
      if (use.waiting.size > 0 && this.#isOpenTo(use) && !(next && next.time <= use.time)) next = use;
    }
    const [start] = next?.waiting ?? [];
    if (!next || !start) return;
    this.#hold(next, 1);
    start();
  }
}
