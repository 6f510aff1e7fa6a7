import { BusyError } from './errors.ts';

/** How long a change waits for those before it, in milliseconds. */
export const PATIENCE = 10_000;

/**
 * Lets one in at a time, or a few, in the order of arrival. Who waits too long, or comes when too many wait, fails as
 * busy instead of hanging.
 */
export class Turnstile {
  #places: number;
  readonly #mostWaiting: number;
  readonly #waiting = new Set<() => void>();

  constructor(places = 1, mostWaiting = Number.POSITIVE_INFINITY) {
    this.#places = places;
    this.#mostWaiting = mostWaiting;
  }

  async enter(patience = PATIENCE): Promise<void> {
    if (this.#places > 0) {
      this.#places -= 1;
      return;
    }
    if (this.#waiting.size >= this.#mostWaiting) throw new BusyError();
    await new Promise<void>((resolve, reject) => {
      const giveUp = () => {
        this.#waiting.delete(admit);
        reject(new BusyError());
      };
      const timer = Number.isFinite(patience) ? setTimeout(giveUp, patience) : undefined;
      const admit = () => {
        clearTimeout(timer);
        resolve();
      };
      this.#waiting.add(admit);
    });
  }

  leave(): void {
    const [next] = this.#waiting;
    if (!next) {
      this.#places += 1;
      return;
    }
    this.#waiting.delete(next);
    next();
  }

  /** Does the work inside. */
  async pass<Result>(work: () => Result | Promise<Result>, patience?: number): Promise<Result> {
    await this.enter(patience);
    try {
      return await work();
    } finally {
      this.leave();
    }
  }
}
