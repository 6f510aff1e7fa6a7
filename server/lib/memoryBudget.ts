import type { CallerName } from './fairSemaphore.ts';

/** Granted to every request, so that a till can sell even if its company has used up its share. */
const GUARANTEED_BYTES = 100 * 1024;

/** Memory budget shared by all companies. A company can hold at most as much as it leaves free for the others. */
export class MemoryBudget {
  readonly #size: number;
  readonly #bytesOf = new Map<CallerName, number>();
  #total = 0;

  constructor(size: number) {
    this.#size = size;
  }

  /** Starts counting the memory of one request or response, until `release` frees all of it. */
  reserveFor(caller: CallerName) {
    let size = 0;
    const count = (bytes: number) => {
      const own = (this.#bytesOf.get(caller) ?? 0) + bytes;
      if (own > 0) this.#bytesOf.set(caller, own);
      else this.#bytesOf.delete(caller);
      this.#total += bytes;
      size += bytes;
      return own;
    };
    return {
      /** Adds bytes. Returns false if the caller exceeds its share; they are counted nevertheless. */
      take: (bytes: number) => count(bytes) <= this.#size - this.#total || size <= GUARANTEED_BYTES,
      release: () => count(-size),
    };
  }
}
