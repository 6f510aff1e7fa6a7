import type { CallerName } from './fairSemaphore.ts';

/** Whatever else its company holds, a till can sell. */
const SMALL = 100 * 1024;

/** Memory that all share. Nobody gets more of it than he leaves to the others. */
export class Room {
  readonly #size: number;
  readonly #held = new Map<CallerName, number>();
  #all = 0;

  constructor(size: number) {
    this.#size = size;
  }

  /** Counts what one request or answer of the caller takes, until it gives all of it back. */
  enter(caller: CallerName) {
    let size = 0;
    const count = (bytes: number) => {
      const own = (this.#held.get(caller) ?? 0) + bytes;
      if (own > 0) this.#held.set(caller, own);
      else this.#held.delete(caller);
      this.#all += bytes;
      size += bytes;
      return own;
    };
    return {
      /** Tells whether there is room for so many bytes more. */
      take: (bytes: number) => count(bytes) <= this.#size - this.#all || size <= SMALL,
      leave: () => count(-size),
    };
  }
}
