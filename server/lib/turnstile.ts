import { DatabaseError } from './errors.ts';

/** How long a change waits for those before it, in milliseconds. */
export const PATIENCE = 10_000;

/** Lets one in at a time, or a few, in the order of arrival. Who waits too long fails as busy instead of hanging. */
export class Turnstile {
  #places: number;
  readonly #waiting = new Set<() => void>();

  constructor(places = 1) {
    this.#places = places;
  }

  async enter(patience = PATIENCE): Promise<void> {
    if (this.#places > 0) {
      this.#places -= 1;
      return;
    }
    await new Promise<void>((resolve, reject) => {
      const giveUp = () => {
        this.#waiting.delete(admit);
        reject(new DatabaseError('The database is busy', 'SQLITE_BUSY'));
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
