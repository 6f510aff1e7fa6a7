import { AsyncLocalStorage } from 'node:async_hooks';
import { BusyError } from './errors.ts';

/** How long a change waits for those before it, in milliseconds. */
export const PATIENCE = 10_000;

/** Some milliseconds, or until a signal tells that nobody waits any more. */
type Patience = number | AbortSignal;

/** Nobody in particular is a stranger, a user without a company, or the server itself. */
type Company = number | null | undefined;

const companies = new AsyncLocalStorage<Company>();

/** Does the work in the name of a company: wherever it has to wait, companies take turns. */
export const inNameOf = <Result>(company: Company, work: () => Result): Result =>
  companies.run(company, work);

/**
 * Lets one in at a time, or a few. Companies take turns, however many of one wait, and no company takes the last free
 * place while it has another one: what it does there may take long. Who waits too long, or comes when too many of the
 * same company wait, fails as busy instead of hanging.
 */
export class Turnstile {
  #places: number;
  readonly #mostWaiting: number;
  readonly #inside = new Map<Company, number>();
  /** The company whose turn comes next stands first. */
  readonly #waiting = new Map<Company, Set<() => void>>();

  constructor(places = 1, mostWaiting = Number.POSITIVE_INFINITY) {
    this.#places = places;
    this.#mostWaiting = mostWaiting;
  }

  /** Gives what must be called once to leave again. */
  async enter(patience: Patience = PATIENCE): Promise<() => void> {
    const company = companies.getStore();
    if (this.#hasPlaceFor(company)) this.#admit(company);
    else await this.#wait(company, patience);
    return () => this.#leave(company);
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

  #hasPlaceFor(company: Company): boolean {
    return this.#places > 1 || (this.#places === 1 && !(company && this.#inside.has(company)));
  }

  #admit(company: Company) {
    this.#places -= 1;
    this.#inside.set(company, (this.#inside.get(company) ?? 0) + 1);
  }

  #wait(company: Company, patience: Patience): Promise<void> {
    const queue = this.#waiting.get(company) ?? new Set();
    if (queue.size >= this.#mostWaiting) throw new BusyError();
    this.#waiting.set(company, queue);
    const gone = typeof patience === 'number' ? undefined : patience;
    return new Promise((resolve, reject) => {
      const stopWaiting = (settle: () => void) => {
        clearTimeout(timer);
        gone?.removeEventListener('abort', giveUp);
        queue.delete(enter);
        if (queue.size === 0) this.#waiting.delete(company);
        settle();
      };
      const enter = () => stopWaiting(resolve);
      const giveUp = () => stopWaiting(() => reject(gone?.reason ?? new BusyError()));
      const timer = Number.isFinite(patience) ? setTimeout(giveUp, Number(patience)) : undefined;
      gone?.addEventListener('abort', giveUp);
      queue.add(enter);
    });
  }

  #leave(company: Company) {
    this.#places += 1;
    const others = (this.#inside.get(company) ?? 0) - 1;
    if (others > 0) this.#inside.set(company, others);
    else this.#inside.delete(company);
    this.#putLast(company);
    for (const [next, [enter]] of this.#waiting) {
      if (!enter || !this.#hasPlaceFor(next)) continue;
      this.#admit(next);
      enter();
    }
  }

  #putLast(company: Company) {
    const queue = this.#waiting.get(company);
    if (!queue) return;
    this.#waiting.delete(company);
    this.#waiting.set(company, queue);
  }
}
