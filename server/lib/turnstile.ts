import { AsyncLocalStorage } from 'node:async_hooks';
import { BusyError } from './errors.ts';

/** How long a change waits for those before it, in milliseconds. */
export const PATIENCE = 10_000;

/** Some milliseconds, or until a signal tells that nobody waits any more. */
type Patience = number | AbortSignal;

/** A caller, or the connection of a stranger. Nobody in particular is the server itself, for instance. */
export type CallerName = number | string | null | undefined;

const callers = new AsyncLocalStorage<CallerName>();

/** Does the work in the name of a caller: wherever it has to wait, callers take turns. */
export const inNameOf = <Result>(caller: CallerName, work: () => Result): Result => callers.run(caller, work);

/** In whose name this is done. */
export const currentCaller = (): CallerName => callers.getStore();

/** From so many milliseconds on, others notice that somebody was inside. */
const LONG = 1000;

/**
 * Lets one in at a time, or a few. Callers take turns, however many wait in the name of one. The last free place beside
 * others is for somebody who has none and was not long inside the last time: so two callers, or more, who ask for what
 * takes long share what is left, and everybody else finds that place. Who waits too long, or comes when too many of the
 * same caller wait, fails as busy instead of hanging.
 */
export class Turnstile {
  #places: number;
  readonly #mostWaiting: number;
  readonly #inside = new Map<CallerName, number>();
  /** The companies that were long inside the last time. */
  readonly #slow = new Set<CallerName>();
  /** The caller whose turn comes next stands first. */
  readonly #waiting = new Map<CallerName, Set<() => void>>();

  constructor(places = 1, mostWaiting = Number.POSITIVE_INFINITY) {
    this.#places = places;
    this.#mostWaiting = mostWaiting;
  }

  /** Gives what must be called to leave again. */
  async enter(patience: Patience = PATIENCE): Promise<() => void> {
    const caller = currentCaller();
    if (this.#hasPlaceFor(caller)) this.#admit(caller);
    else await this.#wait(caller, patience);
    const since = performance.now();
    let isInside = true;
    return () => {
      if (!isInside) return;
      isInside = false;
      const isSlow = typeof caller === 'number' && performance.now() - since > LONG;
      this.#slow[isSlow ? 'add' : 'delete'](caller);
      this.#leave(caller);
    };
  }

  /** Does the work inside. */
  async pass<Result>(work: () => Result | Promise<Result>, patience?: Patience): Promise<Result> {
    const leave = await this.enter(patience);
    try {
      return await work();
    } finally {
      leave();
    }
  }

  /** Begins something that calls `leave` when it ends. What fails to begin leaves at once. */
  async begin<Result>(work: (leave: () => void) => Promise<Result>): Promise<Result> {
    const leave = await this.enter();
    try {
      return await work(leave);
    } catch (error) {
      leave();
      throw error;
    }
  }

  #hasPlaceFor(caller: CallerName): boolean {
    const isLast = this.#places === 1 && this.#inside.size > 0;
    return this.#places > 0 && !(isLast && caller && (this.#inside.has(caller) || this.#slow.has(caller)));
  }

  #admit(caller: CallerName) {
    this.#places -= 1;
    this.#inside.set(caller, (this.#inside.get(caller) ?? 0) + 1);
  }

  #wait(caller: CallerName, patience: Patience): Promise<void> {
    const queue = this.#waiting.get(caller) ?? new Set();
    if (queue.size >= this.#mostWaiting) throw new BusyError();
    this.#waiting.set(caller, queue);
    const gone = typeof patience === 'number' ? undefined : patience;
    return new Promise((resolve, reject) => {
      const stopWaiting = (settle: () => void) => {
        clearTimeout(timer);
        gone?.removeEventListener('abort', giveUp);
        queue.delete(enter);
        if (queue.size === 0) this.#waiting.delete(caller);
        settle();
      };
      const enter = () => stopWaiting(resolve);
      const giveUp = () => stopWaiting(() => reject(gone?.reason ?? new BusyError()));
      const timer = Number.isFinite(patience) ? setTimeout(giveUp, Number(patience)) : undefined;
      gone?.addEventListener('abort', giveUp);
      queue.add(enter);
    });
  }

  #leave(caller: CallerName) {
    this.#places += 1;
    const others = (this.#inside.get(caller) ?? 0) - 1;
    if (others > 0) this.#inside.set(caller, others);
    else this.#inside.delete(caller);
    this.#putLast(caller);
    for (const [next, [enter]] of this.#waiting) {
      if (!enter || !this.#hasPlaceFor(next)) continue;
      this.#admit(next);
      enter();
    }
  }

  #putLast(caller: CallerName) {
    const queue = this.#waiting.get(caller);
    if (!queue) return;
    this.#waiting.delete(caller);
    this.#waiting.set(caller, queue);
  }
}
