import { DatabaseError } from './errors.ts';

/** How long a change waits for those before it, in milliseconds. */
export const PATIENCE = 10_000;

/** Lets one in at a time, in the order of arrival. Who waits too long fails as busy instead of hanging. */
export class Turnstile {
  #taken = false;
  readonly #waiting = new Set<() => void>();

  async enter(patience = PATIENCE): Promise<void> {
    if (!this.#taken) {
      this.#taken = true;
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
      this.#taken = false;
      return;
    }
    this.#waiting.delete(next);
    next();
  }
}
