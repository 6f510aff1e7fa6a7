import { TooSlowError } from '../errors.ts';

/** Short, because a statement can also be too slow when the machine is busy. */
const MEMORY_MS = 30_000;

/**
 * Remembers statements that have just exceeded their time limit, and lets them fail at once when they are repeated.
 * Otherwise each of many slow searches would hold a slot until that limit, and cost the process that has to be killed.
 */
export class SlowStatements {
  readonly #names = new Set<string>();

  /** Runs a statement, unless one with this name was too slow. */
  async run<Result>(name: string, work: () => Promise<Result>): Promise<Result> {
    if (this.#names.has(name)) throw new TooSlowError();
    try {
      return await work();
    } catch (error) {
      if (error instanceof TooSlowError) this.#remember(name);
      throw error;
    }
  }

  #remember(name: string) {
    this.#names.add(name);
    setTimeout(() => this.#names.delete(name), MEMORY_MS).unref();
  }
}
