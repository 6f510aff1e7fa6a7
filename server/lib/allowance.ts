const MOST_KEYS = 10_000;

/** Lets something happen a few times under each key. It is counted in memory, for a bounded number of keys. */
export class Allowance {
  readonly most: number;
  readonly #window: number;
  readonly #uses = new Map<string, { count: number; until: number }>();

  /** The window begins with the first use, and after it the count begins anew. */
  constructor(most: number, window = Number.POSITIVE_INFINITY) {
    this.most = most;
    this.#window = window;
  }

  /** Counts one use more and tells how many there are now; none when all were used before. */
  use(key: string): number | undefined {
    this.#forget();
    const { count, until } = this.#uses.get(key) ?? { count: 0, until: Date.now() + this.#window };
    if (count >= this.most) return undefined;
    this.#uses.set(key, { count: count + 1, until });
    return count + 1;
  }

  #forget() {
    for (const [key, { until }] of this.#uses) if (until <= Date.now()) this.#uses.delete(key);
    const [oldest] = this.#uses.keys();
    if (oldest !== undefined && this.#uses.size >= MOST_KEYS) this.#uses.delete(oldest);
  }
}
