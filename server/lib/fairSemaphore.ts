import { AsyncLocalStorage } from 'node:async_hooks';
import { BusyError } from './errors.ts';

/** Default time limit for waiting in a queue or for a lock. */
export const WAIT_TIMEOUT_MS = 10_000;

/** Milliseconds, or a signal that is aborted when the client disconnects. */
type Timeout = number | AbortSignal;

/** A company, or the connection of a client that is not signed in. Undefined for the server's own work. */
export type CallerName = number | string | null | undefined;

const callers = new AsyncLocalStorage<CallerName>();

/** Runs work on behalf of a caller. Every `FairSemaphore` adds its time to the usage of this caller. */
export const runAsCaller = <Result>(caller: CallerName, work: () => Result): Result =>
  callers.run(caller, work);

/** The caller of the current async context. */
export const currentCaller = (): CallerName => callers.getStore();

/** Half-life of a caller's usage: older usage counts less. */
const HALF_LIFE_MS = 10_000;
/** Work that has just started counts in advance. Otherwise a caller with many requests would get several slots at once. */
const EXPECTED_MS = 1000;
/** Usage below this limit is removed. A caller can be a single request, and there are thousands. */
const NEGLIGIBLE_MS = 100;

/** Slots, queue and recent usage of one caller. */
class Usage {
  /** Callbacks that start the waiting work, the oldest first. */
  readonly waiting = new Set<() => void>();
  slots = 0;
  #time = 0;
  #since = performance.now();

  /** Recent usage in milliseconds, with exponential decay. Includes the slots that are still held. */
  get time(): number {
    const elapsed = performance.now() - this.#since;
    return this.#time * 0.5 ** (elapsed / HALF_LIFE_MS) + this.slots * elapsed;
  }

  /** The waiting caller for whom this is lowest gets the next slot. */
  get expectedTime(): number {
    return this.time + this.slots * EXPECTED_MS;
  }

  get isNegligible(): boolean {
    return this.slots + this.waiting.size === 0 && this.time < NEGLIGIBLE_MS;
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
  readonly #maxWaiting: number;
  /** So many callers can hold a slot at the same time, because the last slots are only for callers without one. */
  readonly #minHolders: number;
  readonly #usages = new Map<CallerName, Usage>();
  #free: number;
  #holders = 0;

  constructor(slots = 1, maxWaiting = Number.POSITIVE_INFINITY, minHolders = 2) {
    this.#free = slots;
    this.#maxWaiting = maxWaiting;
    this.#minHolders = Math.min(slots, minHolders);
  }

  /** Waits for a slot and returns the function that releases it. */
  async acquire(timeout: Timeout = WAIT_TIMEOUT_MS): Promise<() => void> {
    const usage = this.#usageOf(currentCaller());
    if (this.#hasSlotFor(usage)) this.#hold(usage, 1);
    else await this.#wait(usage, timeout);
    let isHeld = true;
    return () => {
      if (!isHeld) return;
      isHeld = false;
      this.#hold(usage, -1);
      this.#startNext();
    };
  }

  /** Runs work in a slot. */
  async run<Result>(work: () => Result | Promise<Result>, timeout?: Timeout): Promise<Result> {
    const release = await this.acquire(timeout);
    try {
      return await work();
    } finally {
      release();
    }
  }

  /** Starts work that calls `release` itself when it ends. Releases the slot at once if the start fails. */
  async begin<Result>(work: (release: () => void) => Promise<Result>): Promise<Result> {
    const release = await this.acquire();
    try {
      return await work(release);
    } catch (error) {
      release();
      throw error;
    }
  }

  #usageOf(caller: CallerName): Usage {
    const existing = this.#usages.get(caller);
    if (existing) return existing;
    for (const [other, usage] of this.#usages) if (usage.isNegligible) this.#usages.delete(other);
    const usage = new Usage();
    this.#usages.set(caller, usage);
    return usage;
  }

  #hasSlotFor({ slots }: Usage): boolean {
    const holders = this.#holders + (slots === 0 ? 1 : 0);
    return this.#free > Math.max(this.#minHolders - holders, 0);
  }

  #hold(usage: Usage, change: 1 | -1) {
    if (usage.slots === 0) this.#holders += 1;
    usage.hold(change);
    if (usage.slots === 0) this.#holders -= 1;
    this.#free -= change;
  }

  #wait(usage: Usage, timeout: Timeout): Promise<void> {
    if (usage.waiting.size >= this.#maxWaiting) throw new BusyError();
    const signal = typeof timeout === 'number' ? undefined : timeout;
    signal?.throwIfAborted();
    return new Promise((resolve, reject) => {
      const stopWaiting = (settle: () => void) => {
        clearTimeout(timer);
        signal?.removeEventListener('abort', cancel);
        usage.waiting.delete(start);
        settle();
      };
      const start = () => stopWaiting(resolve);
      const cancel = () => stopWaiting(() => reject(signal?.reason ?? new BusyError()));
      const timer = Number.isFinite(timeout) ? setTimeout(cancel, Number(timeout)) : undefined;
      signal?.addEventListener('abort', cancel);
      usage.waiting.add(start);
    });
  }

  #startNext() {
    let next: Usage | undefined;
    for (const usage of this.#usages.values()) {
      if (usage.waiting.size === 0 || !this.#hasSlotFor(usage)) continue;
      if (!next || usage.expectedTime < next.expectedTime) next = usage;
    }
    const [start] = next?.waiting ?? [];
    if (!next || !start) return;
    this.#hold(next, 1);
    start();
  }
}
